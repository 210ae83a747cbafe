import { closeBrackets, closeBracketsKeymap, completionKeymap } from '@codemirror/autocomplete';
import { defaultKeymap, history, historyKeymap, indentWithTab } from '@codemirror/commands';
import {
  bracketMatching,
  foldGutter,
  foldKeymap,
  indentOnInput,
  indentUnit,
} from '@codemirror/language';
import {
  closeSearchPanel,
  findNext,
  findPrevious,
  gotoLine,
  highlightSelectionMatches,
  openSearchPanel,
  selectNextOccurrence,
  selectSelectionMatches,
} from '@codemirror/search';
import { EditorState, type Extension } from '@codemirror/state';
import {
  EditorView,
  type KeyBinding,
  drawSelection,
  dropCursor,
  highlightActiveLine,
  highlightActiveLineGutter,
  highlightSpecialChars,
  keymap,
  lineNumbers,
  rectangularSelection,
} from '@codemirror/view';

import { theme } from './theme';

/** Keys of the screens around the editor: those never end here. */
const LEFT_ALONE = ['Mod-i'];

const searchKeys: readonly KeyBinding[] = [
  { key: 'Mod-f', run: openSearchPanel, scope: 'editor search-panel' },
  { key: 'F3', run: findNext, shift: findPrevious, scope: 'editor search-panel' },
  { key: 'Escape', run: closeSearchPanel, scope: 'editor search-panel' },
  { key: 'Mod-g', run: gotoLine },
  { key: 'Mod-d', run: selectNextOccurrence, preventDefault: true },
  { key: 'Mod-Shift-l', run: selectSelectionMatches },
];

/** What every view of code has, whether it can be changed or not. */
export const readingSetup: Extension = [
  lineNumbers(),
  foldGutter({ markerDOM: drawFoldMark }),
  highlightSpecialChars(),
  drawSelection(),
  bracketMatching(),
  // What stands around the cursor is in view with it. The line numbers count too.
  EditorView.scrollMargins.of(() => ({ left: 200, right: 24 })),
  highlightSelectionMatches(),
  EditorState.allowMultipleSelections.of(true),
  // Mod-click follows a name to its definition.
  EditorView.clickAddsSelectionRange.of((event) => event.altKey && !event.shiftKey),
  rectangularSelection({
    eventFilter: (event) => event.altKey && event.shiftKey && event.button === 0,
  }),
  keymap.of([
    ...searchKeys,
    ...defaultKeymap.filter(({ key }) => !LEFT_ALONE.includes(key ?? '')),
    ...foldKeymap,
  ]),
  theme,
];

/** What helps with writing. */
export const editingSetup: Extension = [
  history(),
  dropCursor(),
  indentOnInput(),
  closeBrackets(),
  highlightActiveLine(),
  highlightActiveLineGutter(),
  keymap.of([...closeBracketsKeymap, ...historyKeymap, ...completionKeymap, indentWithTab]),
];

function drawFoldMark(open: boolean): HTMLElement {
  const mark = document.createElement('span');
  mark.textContent = open ? '⌄' : '›';
  mark.classList.toggle('cm-folded', !open);
  return mark;
}

/** Indents as the text already does: by tabs, or by as many blanks. */
export function indentationOf(text: string): Extension {
  const indents: readonly string[] =
    text.slice(0, 50_000).match(/^(?:\t| {2,8})(?=[^\s*])/gm) ?? [];
  const tabs = indents.filter((indent) => indent === '\t').length;
  if (tabs > indents.length / 2) return indentUnit.of('\t');
  const width = [2, 4, 8].find((size) => indents.includes(' '.repeat(size))) ?? 4;
  return indentUnit.of(' '.repeat(width));
}
