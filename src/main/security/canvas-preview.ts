import { randomBytes } from 'node:crypto';

import {
  CANVAS_PREVIEW_CSP,
  CANVAS_PREVIEW_HOST,
  CANVAS_PREVIEW_MAX_CHARS,
  CANVAS_PREVIEW_SCHEME,
  CLOSED_PREVIEW_CSP,
} from '#shared/canvas-preview';

import { desktop } from '../../desktop/desktop';

/** Documents kept; publishing another one drops the one that waited longest. */
const CANVAS_PREVIEW_MAX_ENTRIES = 12;

/** By id, from the least to the most recently published. */
const previews = new Map<string, { html: string; version: number; policy: string }>();

/**
 * Keeps an HTML document in memory and answers where a sandboxed frame can show it. Publishing
 * again under the same id replaces the document and changes the address. A closed one loads nothing
 * from the web.
 */
export function publishCanvasPreview(
  html: string,
  id?: string,
  isClosed = false,
): { id: string; url: string } {
  if (html.length > CANVAS_PREVIEW_MAX_CHARS) {
    throw new Error(
      `Preview document is too large (${html.length} characters, limit ${CANVAS_PREVIEW_MAX_CHARS}).`,
    );
  }
  // One that was dropped gets another id: under its old one, it would have its first address again.
  const key = id !== undefined && previews.has(id) ? id : randomBytes(16).toString('hex');
  const version = (previews.get(key)?.version ?? 0) + 1;
  previews.delete(key);
  const policy = isClosed ? CLOSED_PREVIEW_CSP : CANVAS_PREVIEW_CSP;
  previews.set(key, { html, version, policy });
  const [oldest = key] = previews.keys();
  if (previews.size > CANVAS_PREVIEW_MAX_ENTRIES) previews.delete(oldest);
  return {
    id: key,
    url: `${CANVAS_PREVIEW_SCHEME}://${CANVAS_PREVIEW_HOST}/${key}?v=${version}`,
  };
}

/** Serves the published documents. */
export function registerCanvasPreviewProtocol(): void {
  desktop().pages.serveScheme(CANVAS_PREVIEW_SCHEME, async ({ url }) => {
    const id = URL.canParse(url) ? new URL(url).pathname.replace(/^\/+/, '') : '';
    const preview = previews.get(id);
    return preview
      ? new Response(preview.html, {
          headers: previewHeaders('text/html; charset=utf-8', preview.policy),
        })
      : new Response('This preview is no longer available.', {
          status: 404,
          headers: previewHeaders('text/plain; charset=utf-8'),
        });
  });
}

function previewHeaders(contentType: string, policy = CANVAS_PREVIEW_CSP): Record<string, string> {
  return {
    'Content-Type': contentType,
    'Content-Security-Policy': policy,
    'Cache-Control': 'no-store',
    'X-Content-Type-Options': 'nosniff',
    'Referrer-Policy': 'no-referrer',
  };
}
