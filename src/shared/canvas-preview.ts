export const CANVAS_PREVIEW_SCHEME = 'orvane-canvas';
export const CANVAS_PREVIEW_HOST = 'preview';

/** Longest document, in UTF-16 code units. */
export const CANVAS_PREVIEW_MAX_CHARS = 4_000_000;
