export const CANVAS_PREVIEW_SCHEME = 'orvane-canvas';
export const CANVAS_PREVIEW_HOST = 'preview';

/** Longest document, in UTF-16 code units. */
export const CANVAS_PREVIEW_MAX_CHARS = 4_000_000;

/** Passive content only: nothing in a preview runs or reports back. */
export const CANVAS_PREVIEW_CSP = [
  "default-src 'none'",
  "script-src 'none'",
  "style-src 'unsafe-inline' https:",
  'img-src https: data: blob:',
  'media-src https: data: blob:',
  'font-src https: data:',
  "connect-src 'none'",
  "frame-src 'none'",
  "child-src 'none'",
  "object-src 'none'",
  "form-action 'none'",
  "base-uri 'none'",
].join('; ');

/**
 * For pages that a model has drawn: even the address of a picture can carry away what it was told. The
 * page shows only what it brings with it.
 */
export const CLOSED_PREVIEW_CSP = CANVAS_PREVIEW_CSP.replaceAll(' https:', '');
