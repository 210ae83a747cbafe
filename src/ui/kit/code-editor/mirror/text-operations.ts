import {
  type ChangeSpec,
  EditorSelection,
  type EditorState,
  type Text,
  type TransactionSpec,
} from '@codemirror/state';

// What a formatting toolbar does with the main selection.

export function wrapSelection(state: EditorState, before: string, after = before): TransactionSpec {
  const { from, to } = state.selection.main;
  const begin = from + before.length;
  return {
    changes: [
      { from, insert: before },
      { from: to, insert: after },
    ],
    selection: EditorSelection.range(begin, begin + to - from),
  };
}

/** Puts a text in place of what is selected. */
export const insertText = (state: EditorState, text: string): TransactionSpec =>
  state.replaceSelection(text);

/** Takes the prefix from the selected lines when all have it, or else gives it to each of them. */
export function toggleLinePrefix(state: EditorState, prefix: string): TransactionSpec {
  const { from, to } = state.selection.main;
  const first = state.doc.lineAt(from).number;
  const last = state.doc.lineAt(to).number;
  const lines = Array.from({ length: last - first + 1 }, (_, index) =>
    state.doc.line(first + index),
  );
  const allHaveIt = lines.every(({ text }) => text.startsWith(prefix));
  return changeLines(
    state,
    lines.map(({ from: start }) =>
      allHaveIt ? { from: start, to: start + prefix.length } : { from: start, insert: prefix },
    ),
  );
}

/** Makes the cursor's line a heading, or with level 0 an ordinary line. */
export function setHeading(state: EditorState, level: number): TransactionSpec {
  const { from, text } = state.doc.lineAt(state.selection.main.head);
  const old = /^#{1,6}\s*/.exec(text)?.[0] ?? '';
  const insert = level > 0 ? `${'#'.repeat(level)} ` : '';
  return changeLines(state, { from, to: from + old.length, insert });
}

/** A cursor at the start of a line goes on after what is put there. */
function changeLines(state: EditorState, specs: ChangeSpec): TransactionSpec {
  const changes = state.changes(specs);
  return { changes, selection: state.selection.map(changes, 1) };
}

/** Where a block goes: in place of what is selected, or after it. */
export type BlockPlace = 'selection' | 'after';

/** The block begins a line. */
export function insertBlock(
  state: EditorState,
  text: string,
  place: BlockPlace = 'selection',
): TransactionSpec {
  const { main } = state.selection;
  const from = place === 'after' ? main.to : main.from;
  const insert = state.doc.lineAt(from).from === from ? text : `\n${text}`;
  return {
    changes: { from, to: main.to, insert },
    selection: EditorSelection.cursor(from + insert.length),
  };
}

/** `insert` in place of what stands between two offsets. */
interface Replacement {
  readonly from: number;
  readonly to: number;
  readonly insert: string;
}

/** The smallest change that makes the text: cursors, marks and what is in view stay where they are. */
export function changeTo(doc: Text, text: string): Replacement {
  const old = doc.toString();
  const shorter = Math.min(old.length, text.length);
  let begin = 0;
  while (begin < shorter && old[begin] === text[begin]) begin++;
  let end = 0;
  while (end < shorter - begin && old.at(-1 - end) === text.at(-1 - end)) end++;
  return { from: begin, to: old.length - end, insert: text.slice(begin, text.length - end) };
}
