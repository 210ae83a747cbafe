/*
 * Describes the toolbar and the standard sections as data. Four small helpers build the tools, and
 * each tool's `run` passes its signs or text to one method of the editor it is given. No tool
 * keeps an editor, so the same lists serve every Markdown editor on a page.
 */
import type { IconName } from '../icon/icons';
import type { CodeEditorComponent } from '../code-editor/code-editor';

export interface MarkdownTool {
  readonly icon: IconName;
  readonly tooltip: string;
  /**
   * Does not ask whether the text may be changed; `runTool` in the Markdown editor does so first.
   */
  readonly run: (editor: CodeEditorComponent) => void;
}

const TABLE = '| Column A | Column B |\n| --- | --- |\n| Cell | Cell |\n';

/**
 * The narrow type of `level` lets the compiler check the composed icon name against `IconName`.
 */
const heading = (level: 1 | 2 | 3): MarkdownTool => ({
  icon: `heading-${level}`,
  tooltip: `Heading ${level}`,
  run: (editor) => editor.setHeading(level),
});
const wrap = (icon: IconName, tooltip: string, before: string, after?: string): MarkdownTool => ({
  icon,
  tooltip,
  run: (editor) => editor.wrapSelection(before, after),
});
const prefix = (icon: IconName, tooltip: string, text: string): MarkdownTool => ({
  icon,
  tooltip,
  run: (editor) => editor.toggleLinePrefix(text),
});
const block = (icon: IconName, tooltip: string, text: string): MarkdownTool => ({
  icon,
  tooltip,
  run: (editor) => editor.insertBlock(text),
});

/**
 * Each inner list is one group, and the order here is the order of the tools.
 */
export const toolbarGroups: readonly (readonly MarkdownTool[])[] = [
  [heading(1), heading(2), heading(3)],
  [
    wrap('bold', 'Bold (Ctrl+B)', '**'),
    wrap('italic', 'Italic (Ctrl+I)', '*'),
    wrap('strikethrough', 'Strikethrough', '~~'),
    wrap('code', 'Inline code', '`'),
  ],
  [
    prefix('list', 'Bullet list', '- '),
    prefix('list-ordered', 'Numbered list', '1. '),
    prefix('check-square', 'Checklist', '- [ ] '),
    prefix('quote', 'Quote', '> '),
  ],
  [
    wrap('link', 'Link', '[', '](https://)'),
    block('code-block', 'Code block', '```\n\n```\n'),
    block('table', 'Table', TABLE),
    block('minus', 'Divider', '\n---\n'),
  ],
];

export interface StandardSection {
  /**
   * Has to be unique, as the outline tracks its section buttons by it.
   */
  readonly label: string;
  readonly template: string;
}

/**
 * The line breaks at both ends keep a section off its neighbours: Goal becomes a break, `## Goal`,
 * its sentence and a break.
 */
const section = (label: string, ...lines: readonly string[]): StandardSection => ({
  label,
  template: `\n${lines.join('\n')}\n`,
});

/** What most specifications say. */
export const standardTemplates: readonly StandardSection[] = [
  section('Goal', '## Goal', 'Describe the objective and expected outcome.'),
  section('Files', '## Implementation Files', '- Create or update `src/...`'),
  section('Requirements', '## Requirements', '- The implementation must...'),
  section(
    'Criteria',
    '## Acceptance Criteria',
    '- [ ] The component builds cleanly',
    '- [ ] Verification checks pass',
  ),
  section('Notes', '## Notes', '- Security, dependencies, and architectural considerations.'),
];
