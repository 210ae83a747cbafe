/*
 * Supplies the starter text of new spec and skill files and later recognises whether that text is
 * still there. A title and a kind go in to make a file; a kind and the file's content go in to
 * judge it. Both directions rest on the same sentences, kept once in the templates and once in the
 * list of placeholders.
 */
import type { ProjectSpec } from '#shared/records/project';

type Kind = ProjectSpec['kind'];

const EMPTY_LIST = '- \n- ';

/** What a new file says until somebody writes it. */
export const specTemplate = (title: string, kind: Kind): string => TEMPLATES[kind](title);

const TEMPLATES: Readonly<Record<Kind, (title: string) => string>> = {
  spec: (title) => `# ${title}

> One sentence describing what this part of the project does.

## Goal
Describe the outcome this spec should produce.

## Requirements
${EMPTY_LIST}

## Notes
Libraries, conventions, or constraints the agent should follow.
`,
  skill: (title) => `# ${title}

> **When to use:** describe the situations in which the agent should apply this skill.

## Instructions
${EMPTY_LIST}

## Examples
Optional concrete examples, snippets, or conventions to follow.
`,
};

/**
 * In lower case and without the closing full stop. A sentence reworded in TEMPLATES must be
 * reworded here too, or files that still hold it pass as written.
 */
const PLACEHOLDERS: Readonly<Record<Kind, readonly string[]>> = {
  spec: [
    'one sentence describing what this part of the project does',
    'describe the outcome this spec should produce',
    'libraries, conventions, or constraints the agent should follow',
  ],
  skill: [
    'describe the situations in which the agent should apply this skill',
    'optional concrete examples, snippets, or conventions to follow',
  ],
};

/** Why a document says too little to build from it; undefined when it does not. */
export function requirementReadinessError(
  { kind, fileName }: Pick<ProjectSpec, 'kind' | 'fileName'>,
  content: string,
): string | undefined {
  // White space alone counts as empty. This goes first because a blank text holds no placeholder
  // and would pass below.
  if (!content.trim()) return `The ${kind} file "${fileName}" is missing or empty.`;
  return holdsPlaceholder(kind, content)
    ? `The ${kind} file "${fileName}" still contains starter placeholders.`
    : undefined;
}

/** Whether a text still has a sentence of the starter text. */
export function holdsPlaceholder(kind: Kind, content: string): boolean {
  // One sentence left anywhere is enough, whatever its case: a spec with full requirements but an
  // untouched Goal still counts as a starter.
  const text = content.toLowerCase();
  return PLACEHOLDERS[kind].some((placeholder) => text.includes(placeholder));
}
