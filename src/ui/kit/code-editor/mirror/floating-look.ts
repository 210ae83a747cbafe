/*
 * Styles what CodeMirror lays over the text: panels, small dialogs, tooltips, completion lists and
 * diagnostics. The colours and sizes come from the `--qx-` variables, so these parts follow the
 * rest of the interface. The letters in front of completions are generated from a table that takes
 * its colours from `colors`, and are then spread into the same theme. Panels are positioned
 * absolutely and thus push no text down. With 14px on the right and a width of at most the whole
 * less 28px, a panel in an editor 500px wide is at most 472px wide and keeps 14px free on the left
 * too.
 */
import { EditorView } from '@codemirror/view';

import { colors } from './colors';

/** A letter for each kind of name, in the colour that such names have in the text. */
const LETTERS: readonly (readonly [kind: string, letter: string, color: string])[] = [
  ['function', 'ƒ', colors.call],
  ['method', 'ƒ', colors.call],
  ['class', 'C', colors.type],
  ['interface', 'I', colors.type],
  ['type', 'T', colors.type],
  ['enum', 'E', colors.type],
  ['namespace', 'N', colors.type],
  ['keyword', 'k', colors.keyword],
  ['property', 'p', colors.name],
  ['variable', 'x', colors.value],
  ['constant', 'x', colors.value],
  ['text', 'a', colors.muted],
];
/**
 * Turns each row into one CSS rule. CodeMirror builds the class of an icon from the `type` of a
 * completion, so the first column has to match the types that `toOption` gives out; a type without
 * a row here keeps CodeMirror's own icon. The inner quotes belong to the value, because CSS takes
 * only a quoted string as `content`: the row for `class` becomes `.cm-completionIcon-class::after`
 * with the content `"C"`. The colour is set on the pseudo-element itself and so wins over the
 * faint one that it would inherit from `.cm-completionIcon`.
 */
const completionIcons = Object.fromEntries(
  LETTERS.map(([kind, letter, color]) => [
    `.cm-completionIcon-${kind}::after`,
    { content: `"${letter}"`, color },
  ]),
);

/** What opens over the text: lists, explanations and fields. */
export const floatingLook = EditorView.theme({
  // Over the text, which stays where it is.
  '.cm-panels': {
    position: 'absolute',
    top: '0',
    right: '14px',
    bottom: 'auto',
    left: 'auto',
    maxWidth: 'calc(100% - 28px)',
    border: '0',
    backgroundColor: 'transparent',
    color: 'inherit',
  },
  '.cm-dialog': {
    display: 'flex',
    alignItems: 'center',
    gap: '8px',
    padding: '8px 32px 8px 12px',
    border: '1px solid var(--qx-border-strong)',
    borderRadius: 'var(--qx-radius)',
    backgroundColor: 'var(--qx-surface-2)',
    boxShadow: 'var(--qx-shadow-medium)',
    fontSize: 'var(--qx-type-small)',
  },
  '.cm-dialog label': { fontSize: 'inherit' },
  '.cm-dialog .cm-textfield': {
    width: '6rem',
    marginLeft: '8px',
    padding: '3px 8px',
    border: '1px solid var(--qx-border-strong)',
    borderRadius: 'var(--qx-radius)',
    backgroundColor: 'var(--qx-surface)',
    fontSize: 'inherit',
  },
  '.cm-dialog .cm-button': {
    padding: '3px 8px',
    border: '1px solid var(--qx-border-strong)',
    borderRadius: '6px',
    backgroundColor: 'var(--qx-surface-3)',
    backgroundImage: 'none',
    fontSize: 'inherit',
    textTransform: 'capitalize',
  },
  '.cm-dialog .cm-dialog-close': {
    top: '0',
    right: '8px',
    bottom: '0',
    color: 'var(--qx-text-muted)',
    cursor: 'pointer',
  },

  '.cm-tooltip': {
    border: '1px solid var(--qx-border-strong)',
    borderRadius: 'var(--qx-radius)',
    backgroundColor: 'var(--qx-surface-2)',
    boxShadow: 'var(--qx-shadow-medium)',
    color: 'var(--qx-text)',
    fontSize: 'var(--qx-type-small)',
    overflow: 'hidden',
  },
  '.cm-tooltip-section:not(:first-child)': { borderTop: '1px solid var(--qx-border)' },
  '.cm-tooltip.cm-tooltip-autocomplete > ul': {
    maxHeight: '17rem',
    padding: '4px',
    fontFamily: 'var(--qx-font-mono)',
  },
  '.cm-tooltip.cm-tooltip-autocomplete > ul > li': {
    padding: '3px 10px 3px 4px',
    borderRadius: 'var(--qx-radius-small)',
    lineHeight: '1.5',
  },
  '.cm-tooltip-autocomplete ul li[aria-selected]': {
    backgroundColor: 'var(--qx-selected)',
    color: 'var(--qx-text)',
  },
  '.cm-completionMatchedText': {
    color: 'var(--qx-accent)',
    fontWeight: '600',
    textDecoration: 'none',
  },
  '.cm-completionDetail': { color: 'var(--qx-text-faint)', fontStyle: 'normal' },
  '.cm-completionIcon': {
    width: '1.5em',
    padding: '0',
    fontWeight: '600',
    opacity: '1',
    color: 'var(--qx-text-faint)',
  },
  ...completionIcons,

  '.cm-intel-hover': { maxWidth: '36rem', maxHeight: '20rem', overflow: 'auto' },
  '.cm-intel-signature': {
    padding: '8px 12px',
    fontFamily: 'var(--qx-font-mono)',
    whiteSpace: 'pre-wrap',
    overflowWrap: 'anywhere',
  },
  '.cm-intel-docs': {
    padding: '8px 12px',
    borderTop: '1px solid var(--qx-border)',
    color: 'var(--qx-text-muted)',
    whiteSpace: 'pre-wrap',
  },

  '.cm-diagnostic': { maxWidth: '40rem', padding: '8px 12px', border: '0', marginLeft: '0' },
  '.cm-diagnostic-error': { boxShadow: 'inset 3px 0 var(--qx-danger)' },
  '.cm-diagnostic-warning': { boxShadow: 'inset 3px 0 var(--qx-warning)' },
  '.cm-diagnostic-info': { boxShadow: 'inset 3px 0 var(--qx-info)' },
});
