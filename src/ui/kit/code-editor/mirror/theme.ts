/*
 * Puts together the whole appearance of the code editor as one list of CodeMirror extensions. One
 * part styles the elements that CodeMirror draws, such as gutters, selection, search matches and
 * lint marks; another gives colours to the syntax tags that a language's parser hands out; a third
 * comes from its own module. In the selectors, "&" stands for the outer element of the editor, so
 * "&.cm-focused" without a space matches that element itself while it has the focus. Several
 * colours differ only by this state, so a change to one usually concerns its focused twin too.
 */
import { HighlightStyle, syntaxHighlighting } from '@codemirror/language';
import { EditorView } from '@codemirror/view';
import { tags } from '@lezer/highlight';

import { colors } from './colors';
import { floatingLook } from './floating-look';

/** All colours follow the window's theme by themselves, in light and dark. */
const look = EditorView.theme({
  '&': { height: '100%', backgroundColor: 'var(--qx-surface)', color: 'var(--qx-text)' },
  '&.cm-focused': { outline: 'none' },
  '.cm-scroller': {
    fontFamily: 'var(--qx-font-mono)',
    fontSize: 'var(--qx-type-control)',
    lineHeight: '1.6',
  },
  '.cm-content': { padding: '6px 0 30vh', caretColor: 'var(--qx-text)' },
  '.cm-line': { padding: '0 16px 0 8px' },
  '.cm-cursor, .cm-dropCursor': { borderLeft: '2px solid var(--qx-accent)', marginLeft: '-1px' },
  '.cm-selectionBackground': { backgroundColor: 'var(--qx-press)' },
  '&.cm-focused > .cm-scroller > .cm-selectionLayer .cm-selectionBackground': {
    backgroundColor: 'color-mix(in srgb, var(--qx-info) 28%, transparent)',
  },
  '.cm-activeLine': { backgroundColor: 'transparent' },
  '&.cm-focused .cm-activeLine': {
    backgroundColor: 'color-mix(in srgb, var(--qx-text) 4%, transparent)',
  },

  '.cm-gutters': {
    paddingLeft: '4px',
    border: '0',
    backgroundColor: 'var(--qx-surface)',
    color: 'var(--qx-text-faint)',
  },
  '.cm-lineNumbers .cm-gutterElement': { minWidth: '3ch', padding: '0 4px 0 8px' },
  '.cm-activeLineGutter': { backgroundColor: 'transparent' },
  '&.cm-focused .cm-activeLineGutter': { color: 'var(--qx-text)' },
  '.cm-foldGutter .cm-gutterElement': { width: '14px', opacity: '0', cursor: 'pointer' },
  '.cm-gutters:hover .cm-foldGutter .cm-gutterElement, .cm-foldGutter .cm-folded': { opacity: '1' },
  '.cm-placeholder': { color: 'var(--qx-text-muted)' },
  '.cm-foldPlaceholder': {
    margin: '0 4px',
    padding: '0 6px',
    border: '0',
    borderRadius: '4px',
    backgroundColor: 'var(--qx-surface-3)',
    color: 'var(--qx-text-muted)',
  },

  '&.cm-focused .cm-matchingBracket': {
    backgroundColor: 'transparent',
    outline: '1px solid var(--qx-text-faint)',
    outlineOffset: '-1px',
  },
  '&.cm-focused .cm-nonmatchingBracket': {
    backgroundColor: 'transparent',
    color: 'var(--qx-danger)',
  },
  '.cm-selectionMatch': { backgroundColor: 'var(--qx-press)' },
  '.cm-searchMatch': {
    borderRadius: '2px',
    backgroundColor: 'color-mix(in srgb, var(--qx-warning) 26%, transparent)',
  },
  '.cm-searchMatch.cm-searchMatch-selected': {
    backgroundColor: 'color-mix(in srgb, var(--qx-warning) 55%, transparent)',
  },
  '.cm-searchMatch .cm-selectionMatch': { backgroundColor: 'transparent' },

  '.cm-lintRange': { paddingBottom: '0', backgroundImage: 'none' },
  '.cm-lintRange-error': { textDecoration: 'underline wavy var(--qx-danger) 1px' },
  '.cm-lintRange-warning': { textDecoration: 'underline wavy var(--qx-warning) 1px' },
  '.cm-lintRange-info': { textDecoration: 'underline dotted var(--qx-info) 1px' },
  '.cm-lintRange-active': { backgroundColor: 'var(--qx-hover)' },
  '.cm-gutter-lint': { width: '14px' },
  '.cm-gutter-lint .cm-gutterElement': { padding: '0' },
  '.cm-lint-marker': {
    width: '8px',
    height: '8px',
    margin: '0.5em auto 0',
    borderRadius: '50%',
    content: '""',
  },
  '.cm-lint-marker-error': { backgroundColor: 'var(--qx-danger)' },
  '.cm-lint-marker-warning': { backgroundColor: 'var(--qx-warning)' },
  '.cm-lint-marker-info': { backgroundColor: 'var(--qx-info)' },
});

/**
 * A tag without a rule of its own falls back to the more general tag that it derives from, so a
 * line comment gets the colour of comments. The closest rule wins: null derives from keyword in
 * Lezer, yet is drawn as a value because it is listed there. In the same way a property that is
 * called, as "run" in "a.run()", takes the colour of calls, while "size" in "a.size" takes that of
 * names. Plain variables have no rule and keep the text colour of the editor. Strong, emphasis and
 * strikethrough set no colour.
 */
const syntax = HighlightStyle.define([
  { tag: [tags.comment, tags.meta], color: 'var(--qx-text-faint)' },
  { tag: [tags.keyword, tags.modifier, tags.operatorKeyword, tags.self], color: colors.keyword },
  { tag: [tags.string, tags.inserted], color: colors.text },
  {
    tag: [tags.number, tags.bool, tags.null, tags.atom, tags.unit, tags.color],
    color: colors.value,
  },
  { tag: [tags.regexp, tags.escape, tags.special(tags.string)], color: colors.special },
  {
    tag: [tags.function(tags.variableName), tags.function(tags.propertyName), tags.labelName],
    color: colors.call,
  },
  { tag: [tags.typeName, tags.className, tags.namespace], color: colors.type },
  { tag: [tags.propertyName, tags.definition(tags.propertyName)], color: colors.name },
  { tag: [tags.tagName, tags.deleted], color: colors.special },
  { tag: tags.attributeName, color: colors.value },
  { tag: [tags.operator, tags.punctuation, tags.processingInstruction], color: colors.muted },
  { tag: tags.heading, color: colors.call, fontWeight: '600' },
  { tag: tags.strong, fontWeight: '700' },
  { tag: tags.emphasis, fontStyle: 'italic' },
  { tag: tags.strikethrough, textDecoration: 'line-through' },
  { tag: [tags.link, tags.url], color: colors.type },
  { tag: tags.monospace, color: colors.value },
  { tag: tags.quote, color: colors.muted },
  { tag: tags.invalid, color: 'var(--qx-danger)' },
]);

/**
 * CodeMirror takes a nested array as a single extension, so an editor can be given this as it is.
 * Earlier entries have precedence over later ones, which decides between style rules that are
 * equally specific; keep that in mind before changing the order. The highlight style does nothing
 * until syntaxHighlighting wraps it, and as it is not registered as a fallback, it displaces
 * highlighters that are.
 */
export const theme = [look, floatingLook, syntaxHighlighting(syntax)];
