import { type Signal, computed, effect, inject, signal, untracked } from '@angular/core';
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

export interface PreviewOptions {
  /** The id of the element at which a changed page begins, in place of its top. */
  readonly startAt?: string;
  /** Whether nothing from the web may load with the page, which is so unless somebody says otherwise. */
  readonly isClosed?: () => boolean;
}

/**
 * Keeps a page published while its host lives, and while there is one. Call it while the host is
 * constructed.
 */
export function createIsolatedPreview(
  source: () => string,
  { startAt, isClosed = () => true }: PreviewOptions = {},
): IsolatedPreview {
  const canvas = inject(CanvasPreviewService);
  const sanitizer = inject(DomSanitizer);
  const hasFailed = signal(false);
  const published = signal<{ id: string; url: SafeResourceUrl } | undefined>(undefined);

  const usesIsolatedOrigin = computed(() => canvas.isAvailable && !hasFailed());
  const page = computed(() =>
    buildPreviewDocument(source(), {
      csp: usesIsolatedOrigin() ? 'header' : 'meta',
      isClosed: isClosed(),
    }),
  );

  let id: string | undefined;
  effect((onCleanup) => {
    const html = page();
    const closed = isClosed();
    if (!usesIsolatedOrigin()) return;
    // It may be gone when it is wanted again.
    if (!html) return published.set(undefined);
    let isOver = false;
    const timer = setTimeout(
      async () => {
        const result = await canvas.publish(html, { id, startAt, isClosed: closed });
        id = result?.id;
        if (!result) hasFailed.set(true);
        else if (!isOver) published.set(result);
      },
      untracked(published) ? PAUSE_MS : 0,
    );
    onCleanup(() => {
      isOver = true;
      clearTimeout(timer);
    });
  });

  return {
    usesIsolatedOrigin,
    document: computed(() => sanitizer.bypassSecurityTrustHtml(page())),
    url: computed(() => published()?.url),
  };
}
