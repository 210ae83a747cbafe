/*
 * Lists the commands of the slash menu, each with a function that acts on the editor it is handed.
 * Headings, emphasis and lists go through the editor's own methods, while the table and the
 * divider are inserted as finished text.
 */
import type { SlashCommand } from '../../../../../kit/code-editor/code-editor';

/**
 * Begins and ends with a line break, so that the table does not join the line it is put into.
 */
const TABLE = '\n| Column A | Column B |\n| --- | --- |\n| Cell | Cell |\n';

const command = (label: string, description: string, run: SlashCommand['run']): SlashCommand => ({
  label,
  description,
  run,
});

/** What "/" offers in a document. */
export const slashCommands: readonly SlashCommand[] = [
  command('Heading 1', 'Large title header', (editor) => editor.setHeading(1)),
  command('Heading 2', 'Medium section header', (editor) => editor.setHeading(2)),
  command('Bold Text', 'Strong emphasized text', (editor) => editor.wrapSelection('**')),
  command('Italic Text', 'Slanted styled text', (editor) => editor.wrapSelection('*')),
  command('Code Inline', 'Monospaced inline code', (editor) => editor.wrapSelection('`')),
  command('Bullet List', 'Simple bulleted list', (editor) => editor.toggleLinePrefix('- ')),
  command('Table Grid', 'Generate visual data table', (editor) => editor.insertBlock(TABLE)),
  command('Divider Line', 'Horizontal separation line', (editor) => editor.insertBlock('\n---\n')),
];
