/*
 * Checks the text operations on short strings in which the selection is drawn with brackets or a
 * bar. `run` turns such a string into an editor state, applies the operation and draws the result
 * the same way, so one comparison covers both text and selection.
 */
import { EditorState, Text, type TransactionSpec } from '@codemirror/state';

import {
  changeTo,
  insertBlock,
  setHeading,
  toggleLinePrefix,
  wrapSelection,
} from './text-operations';

/** In both texts "[" and "]" stand around the selection, and "|" for a cursor. */
function run(text: string, operation: (state: EditorState) => TransactionSpec): string {
  const anchor = text.search(/[[|]/);
  // One less, because the opening bracket is taken out as well: in "a [word] b" the selection runs
  // from 2 to 6. Without a closing bracket this is -2, and the larger value, the anchor, makes a
  // cursor.
  const end = text.indexOf(']') - 1;
  const doc = text.replaceAll(/[[\]|]/g, '');
  const selection = { anchor, head: Math.max(anchor, end) };
  const { state } = EditorState.create({ doc, selection }).update(
    operation(EditorState.create({ doc, selection })),
  );
  const { from, to } = state.selection.main;
  const marked = from === to ? '|' : `[${state.sliceDoc(from, to)}]`;
  return state.sliceDoc(0, from) + marked + state.sliceDoc(to);
}

it.each<[string, string, (state: EditorState) => TransactionSpec]>([
  ['a [word] b', 'a **[word]** b', (state) => wrapSelection(state, '**')],
  ['a |', 'a <|>', (state) => wrapSelection(state, '<', '>')],
  ['- a[\nb\n- c]', '- - a[\n- b\n- - c]', (state) => toggleLinePrefix(state, '- ')],
  ['- a[\n- b]', 'a[\nb]', (state) => toggleLinePrefix(state, '- ')],
  ['|', '> |', (state) => toggleLinePrefix(state, '> ')],
  ['### Ti|tle', '## Ti|tle', (state) => setHeading(state, 2)],
  ['### Ti|tle', 'Ti|tle', (state) => setHeading(state, 0)],
  ['mid|dle', 'mid\n---\n|dle', (state) => insertBlock(state, '---\n')],
  ['[old] line', 'old\nnew| line', (state) => insertBlock(state, 'new', 'after')],
  ['[old] line', 'new| line', (state) => insertBlock(state, 'new')],
])('makes %j into %j', (before, after, operation) => {
  expect(run(before, operation)).toBe(after);
});

it.each([
  ['one\n2\nthree', 4],
  ['one\ntwo\ntwo\nthree', 4],
  ['', 13],
  ['one\ntwo\nthree', 0],
])('changes as little as it can to get %j', (text, most) => {
  const { doc } = EditorState.create({ doc: 'one\ntwo\nthree' });
  const { from, to, insert } = changeTo(doc, text);
  expect(doc.replace(from, to, Text.of(insert.split('\n'))).toString()).toBe(text);
  // Counts removed and inserted characters together: turning "two" into "2" takes 3 + 1 = 4.
  expect(to - from + insert.length).toBeLessThanOrEqual(most);
});
