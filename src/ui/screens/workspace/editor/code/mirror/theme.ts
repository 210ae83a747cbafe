/*
 * Gives the code editor its looks in two parts: a theme for the editor's own elements and a
 * highlight style for the code in it. Colours are custom properties or light-dark() pairs, which
 * the browser resolves, so a change of theme needs no new extension. In the theme, "&" stands for
 * the editor's outer element; rules with "&.cm-focused" apply while the editor has the focus, such
 * as the stronger selection and the tinted active line. The cm-intel rules style classes that
 * CodeMirror does not set itself.
 */
import { HighlightStyle, syntaxHighlighting } from '@codemirror/language';
import { EditorView } from '@codemirror/view';
import { tags } from '@lezer/highlight';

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

  '.cm-panels': { border: '0', backgroundColor: 'transparent', color: 'inherit' },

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
    backgroundColor: 'var(--qx-primary-soft)',
    color: 'var(--qx-text)',
  },
  '.cm-completionMatchedText': {
    color: 'var(--qx-accent)',
    fontWeight: '600',
    textDecoration: 'none',
  },
  '.cm-completionDetail': { color: 'var(--qx-text-faint)', fontStyle: 'normal' },
  '.cm-completionIcon': { width: '1.4em', color: 'var(--qx-text-faint)', opacity: '1' },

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
 * The one colour of this group that is a custom property, shared with the rest of the window; the
 * others are pairs that belong to the code alone.
 */
const muted = 'var(--qx-text-muted)';
/**
 * light-dark() takes its first colour under a light color-scheme and its second under a dark one:
 * #7a3ab8 or #c8a6ff here. It goes by the CSS color-scheme property, so an element without one
 * gets the light colour.
 */
const keyword = 'light-dark(#7a3ab8, #c8a6ff)';
/**
 * Serves strings and also inserted text, opposite to special, which marks deleted text.
 */
const text = 'light-dark(#0b6b39, #a5d99a)';
/**
 * Besides numbers and other literals it colours attribute names and monospace text.
 */
const value = 'light-dark(#a14a00, #f3ac75)';
/**
 * Used for functions, called methods and labels, and again for headings, which have bold type to
 * set them apart.
 */
const call = 'light-dark(#0a56b0, #86b9ff)';
/**
 * Links and addresses share this colour with type names.
 */
const type = 'light-dark(#0b6872, #72d3cf)';
/**
 * For plain properties: a property tagged as a function takes the call colour instead, because its
 * more specific tag has a rule.
 */
const name = 'light-dark(#2f5378, #b8cdea)';
/**
 * Sets regular expressions and escapes off from the string colour around them; markup tag names
 * and deleted text use it too.
 */
const special = 'light-dark(#b02a63, #ff9fc2)';

/**
 * A tag without a rule falls back to the broader tag it derives from, so a line comment is
 * coloured as a comment and a first-level heading as a heading. The most specific rule wins,
 * wherever it stands in the list. Text with several tags gets the style of each, so strong
 * emphasis is both bold and italic.
 */
const syntax = HighlightStyle.define([
  { tag: [tags.comment, tags.meta], color: 'var(--qx-text-faint)' },
  { tag: [tags.keyword, tags.modifier, tags.operatorKeyword, tags.self], color: keyword },
  { tag: [tags.string, tags.inserted], color: text },
  { tag: [tags.number, tags.bool, tags.null, tags.atom, tags.unit, tags.color], color: value },
  { tag: [tags.regexp, tags.escape, tags.special(tags.string)], color: special },
  {
    tag: [tags.function(tags.variableName), tags.function(tags.propertyName), tags.labelName],
    color: call,
  },
  { tag: [tags.typeName, tags.className, tags.namespace], color: type },
  { tag: [tags.propertyName, tags.definition(tags.propertyName)], color: name },
  { tag: [tags.tagName, tags.deleted], color: special },
  { tag: tags.attributeName, color: value },
  { tag: [tags.operator, tags.punctuation, tags.processingInstruction], color: muted },
  { tag: tags.heading, color: call, fontWeight: '600' },
  { tag: tags.strong, fontWeight: '700' },
  { tag: tags.emphasis, fontStyle: 'italic' },
  { tag: tags.strikethrough, textDecoration: 'line-through' },
  { tag: [tags.link, tags.url], color: type },
  { tag: tags.monospace, color: value },
  { tag: tags.quote, color: muted },
  { tag: tags.invalid, color: 'var(--qx-danger)' },
]);

/**
 * Both parts are needed: a highlight style has no effect until syntaxHighlighting turns it into an
 * extension, and the theme alone would leave the code in one colour. CodeMirror accepts a nested
 * array as a single extension, so this can be passed on as it is. Since it is not registered as a
 * fallback, it takes the place of highlighters that are.
 */
export const theme = [look, syntaxHighlighting(syntax)];
