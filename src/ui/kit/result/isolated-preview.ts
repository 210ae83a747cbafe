import { type Signal, computed, effect, inject, signal } from '@angular/core';
import { DomSanitizer, type SafeHtml, type SafeResourceUrl } from '@angular/platform-browser';

import { CanvasPreviewService } from './canvas-preview';
import { buildPreviewDocument } from './preview-document';

const PAUSE_MS = 180;

/** What a sandboxed frame binds to: an address, or the page itself where there can't be one. */
export interface IsolatedPreview {
  readonly usesIsolatedOrigin: Signal<boolean>;
  readonly document: Signal<SafeHtml>;
  /** Undefined until the page is published. */
  readonly url: Signal<SafeResourceUrl | undefined>;
}

/**
 * Keeps a page published while its host lives. Call it while the host is constructed. A changed page
 * begins at its top, or else where the element with the id `startAt` stands.
 */
export function createIsolatedPreview(source: () => string, startAt = ''): IsolatedPreview {
  const canvas = inject(CanvasPreviewService);
  const sanitizer = inject(DomSanitizer);
  const hasFailed = signal(false);
  const published = signal<{ id: string; url: SafeResourceUrl } | undefined>(undefined);

  const usesIsolatedOrigin = computed(() => canvas.isAvailable && !hasFailed());
  const page = computed(() =>
    buildPreviewDocument(source(), { csp: usesIsolatedOrigin() ? 'header' : 'meta' }),
  );

  let id: string | undefined;
  effect((onCleanup) => {
    const html = page();
    if (!usesIsolatedOrigin() || !html) return;
    const timer = setTimeout(
      async () => {
        const result = await canvas.publish(html, id, startAt);
        id = result?.id;
        if (result) published.set(result);
        else hasFailed.set(true);
      },
      id === undefined ? 0 : PAUSE_MS,
    );
    onCleanup(() => clearTimeout(timer));
  });

  return {
    usesIsolatedOrigin,
    document: computed(() => sanitizer.bypassSecurityTrustHtml(page())),
    url: computed(() => published()?.url),
  };
}
