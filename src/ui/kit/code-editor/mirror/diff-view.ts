import { getChunks, goToNextChunk, goToPreviousChunk, unifiedMergeView } from '@codemirror/merge';
import { EditorState, type Extension } from '@codemirror/state';
import { Decoration, EditorView, keymap } from '@codemirror/view';

import { readingSetup } from './base-setup';
import { languageOf } from './languages';

/** Beyond this time the changes inside a line are told less exactly. */
const DIFF_LIMIT = { scanLimit: 500, timeout: 300 };

/** What shows above the first change, in pixels. */
const CONTEXT = 80;

const look = EditorView.theme({
  '&.cm-merge-b .cm-changedLine': {
    backgroundColor: 'color-mix(in srgb, var(--qx-success) 10%, transparent)',
  },
  '.cm-deletedChunk': {
    padding: '0 16px 0 8px',
    backgroundColor: 'color-mix(in srgb, var(--qx-danger) 15%, transparent)',
  },
  '&.cm-merge-b .cm-changedText': {
    borderRadius: '2px',
    background: 'color-mix(in srgb, var(--qx-success) 28%, transparent)',
  },
  '&.cm-merge-b .cm-deletedText': {
    borderRadius: '2px',
    background: 'color-mix(in srgb, var(--qx-danger) 28%, transparent)',
  },
  // Comments are too faint for these grounds.
  '.cm-changedText, .cm-deletedText': { '--qx-text-faint': 'var(--qx-text)' },
  // Where a line is new or gone as a whole, no word of it stands out.
  '&.cm-merge-b .cm-newLine .cm-changedText, &.cm-merge-b .cm-deletedChunk:not(:has(+ .cm-changedLine)) .cm-deletedText':
    { background: 'none' },
  '.cm-changeGutter': { width: '4px', paddingLeft: '0' },
  '&.cm-merge-b .cm-changedLineGutter': { background: 'var(--qx-success)' },
  '.cm-deletedLineGutter': { background: 'var(--qx-danger)' },
});

const newLine = Decoration.line({ class: 'cm-newLine' });

const newLines = EditorView.decorations.compute(['doc'], (state) => {
  const chunks = getChunks(state)?.chunks ?? [];
  const marks = chunks
    .filter(({ fromA, toA }) => fromA === toA)
    .flatMap(({ fromB, endB }) => {
      const [first, last] = [state.doc.lineAt(fromB).number, state.doc.lineAt(endB).number];
      return Array.from({ length: last - first + 1 }, (_, index) =>
        newLine.range(state.doc.line(first + index).from),
      );
    });
  return Decoration.set(marks);
});

export interface ComparedTexts {
  readonly path: string;
  readonly original: string;
  readonly modified: string;
  /** Leaves out what has not changed, and the numbers of the lines. */
  readonly isPassage: boolean;
}

/** Long lines break: nothing may stand where only scrolling shows it. */
const passageSetup = [
  EditorView.lineWrapping,
  EditorView.theme({
    '.cm-content': { padding: '6px 0' },
    '.cm-lineNumbers, .cm-foldGutter': { display: 'none !important' },
  }),
];

/** Shows a text with all that has changed in it since the original, beginning at the first change. */
export async function createDiffView(
  { path, original, modified, isPassage }: ComparedTexts,
  extensions: Extension,
): Promise<EditorView> {
  const state = EditorState.create({
    doc: modified,
    extensions: [
      isPassage ? passageSetup : [],
      readingSetup,
      extensions,
      (await languageOf(path)) ?? [],
      unifiedMergeView({
        original,
        gutter: true,
        mergeControls: false,
        diffConfig: DIFF_LIMIT,
        ...(isPassage && { collapseUnchanged: { margin: 3, minSize: 4 } }),
      }),
      newLines,
      look,
      keymap.of([{ key: 'F7', run: goToNextChunk, shift: goToPreviousChunk }]),
      EditorState.readOnly.of(true),
      EditorView.editable.of(false),
      EditorView.contentAttributes.of({ tabindex: '0', 'aria-label': `Changes of ${path}` }),
    ],
  });
  const first = isPassage ? undefined : getChunks(state)?.chunks[0];
  // What was removed stands above the line that follows it, however long it is.
  const scrollTo =
    first && first.fromB > 0
      ? EditorView.scrollIntoView(state.doc.lineAt(first.fromB - 1).from, {
          y: 'start',
          yMargin: CONTEXT,
        })
      : undefined;
  return new EditorView({ state, scrollTo });
}
