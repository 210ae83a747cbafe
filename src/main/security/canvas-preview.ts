import { randomBytes } from 'node:crypto';

import {
  CANVAS_PREVIEW_CSP,
  CANVAS_PREVIEW_HOST,
  CANVAS_PREVIEW_MAX_CHARS,
  CANVAS_PREVIEW_SCHEME,
} from '#shared/canvas-preview';

import { desktop } from '../../desktop/desktop';

/** Documents kept; publishing another one drops the one that waited longest. */
const CANVAS_PREVIEW_MAX_ENTRIES = 12;

/** By id, from the least to the most recently published. */
const previews = new Map<string, { html: string; version: number }>();

/**
 * Keeps an HTML document in memory and answers where a sandboxed frame can show it. Publishing
 * again under the same id replaces the document and changes the address.
 */
export function publishCanvasPreview(html: string, id?: string): { id: string; url: string } {
  if (html.length > CANVAS_PREVIEW_MAX_CHARS) {
    throw new Error(
      `Preview document is too large (${html.length} characters, limit ${CANVAS_PREVIEW_MAX_CHARS}).`,
    );
  }
  const key = id !== undefined && isCanvasPreviewId(id) ? id : randomBytes(16).toString('hex');
  const version = (previews.get(key)?.version ?? 0) + 1;
  previews.delete(key);
  previews.set(key, { html, version });
  const [oldest = key] = previews.keys();
  if (previews.size > CANVAS_PREVIEW_MAX_ENTRIES) previews.delete(oldest);
  return {
    id: key,
    url: `${CANVAS_PREVIEW_SCHEME}://${CANVAS_PREVIEW_HOST}/${key}?v=${version}`,
  };
}

function isCanvasPreviewId(text: string): boolean {
  return /^[0-9a-f]{32}$/.test(text);
}

/** Serves the published documents. */
export function registerCanvasPreviewProtocol(): void {
  desktop().pages.serveScheme(CANVAS_PREVIEW_SCHEME, async ({ url }) => {
    const id = URL.canParse(url) ? new URL(url).pathname.replace(/^\/+/, '') : '';
    const preview = previews.get(id);
    return preview
      ? new Response(preview.html, { headers: previewHeaders('text/html; charset=utf-8') })
      : new Response('This preview is no longer available.', {
          status: 404,
          headers: previewHeaders('text/plain; charset=utf-8'),
        });
  });
}

function previewHeaders(contentType: string): Record<string, string> {
  return {
    'Content-Type': contentType,
    'Content-Security-Policy': CANVAS_PREVIEW_CSP,
    'Cache-Control': 'no-store',
    'X-Content-Type-Options': 'nosniff',
    'Referrer-Policy': 'no-referrer',
  };
}
