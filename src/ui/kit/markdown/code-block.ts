/*
 * Builds the HTML of a code block as text, either bare or in a frame with buttons to wrap and
 * copy. The body is escaped here, but the language goes into class and labels as it is, so it has
 * to have the form that `languageOf` returns: word characters and hyphens.
 */
import { escapeHtml } from './held-markup';

/**
 * An empty `className` leaves the whole attribute out.
 */
const drawing = (shape: string, className = ''): string =>
  `<svg${className && ` class="${className}"`} width="13" height="13" viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width="2" stroke-linecap="round" stroke-linejoin="round" aria-hidden="true">${shape}</svg>`;

const WRAP = drawing('<path d="M3 6h18M3 12h15a3 3 0 1 1 0 6h-4M16 16l-2 2 2 2M3 18h7"/>');
const COPY = drawing(
  '<rect x="8" y="8" width="14" height="14" rx="2"/><path d="M4 16a2 2 0 0 1-2-2V4a2 2 0 0 1 2-2h10a2 2 0 0 1 2 2"/>',
  'qx-copy-icon',
);
const CHECK = drawing('<path d="M20 6 9 17l-5-5"/>', 'qx-check-icon');

/** The language that the line after the opening marks names, or an empty text. */
export const languageOf = (info: string): string =>
  /^[\w-]+/.exec(info.trim())?.[0].toLowerCase() ?? '';

/**
 * A block of code. Interactive ones have a header with buttons, whose clicks the screen hands to
 * `handleCodeBlockClick`.
 */
export function renderCodeBlock(language: string, body: string, interactive: boolean): string {
  // Without a language this is an empty text, and `code` gets no class.
  const className = language && ` class="language-${language}"`;
  // Only the end is trimmed, as spaces at the start may be indentation.
  const code = `<pre><code${className}>${escapeHtml(body.trimEnd())}</code></pre>`;
  if (!interactive) return code;
  const label = language.toUpperCase() || 'CODE';
  // `is-wrapped` and `aria-pressed="true"` both say that wrapping is on at first, so they have to
  // change together.
  return [
    '<div class="qx-code-block is-wrapped"><div class="qx-code-block-header">',
    `<span class="qx-code-block-lang">${label}</span><span class="qx-code-block-actions">`,
    `<button type="button" class="qx-code-block-wrap" aria-pressed="true" title="Turn off line wrapping" aria-label="Toggle line wrapping for this ${label} block">${WRAP}<span class="qx-wrap-text">Wrap</span></button>`,
    `<button type="button" class="qx-code-block-copy" title="Copy code" aria-label="Copy this ${label} block">${COPY}${CHECK}<span class="qx-copy-text">Copy</span></button>`,
    `</span></div><div class="qx-code-block-body">${code}</div></div>`,
  ].join('');
}
