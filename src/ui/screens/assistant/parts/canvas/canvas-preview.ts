/*
 * Draws the current code of the shared CanvasDocument: Markdown as HTML in place, a page in a
 * sandboxed frame. An IntersectionObserver feeds isInSight, which decides whether a page is handed
 * to the isolated preview and whether its frame exists. Diagrams of a Markdown text wait for the
 * first sight too. The frame reports back through previewFailed, which puts a message in its place
 * until the code or the mode changes.
 */
import {
  Component,
  DestroyRef,
  ElementRef,
  computed,
  inject,
  linkedSignal,
  signal,
} from '@angular/core';
import { DomSanitizer } from '@angular/platform-browser';

import { createDiagramPictures } from '../../../../kit/markdown/diagram-pictures';
import { handleCodeBlockClick } from '../../../../kit/markdown/handle-code-block-click';
import { renderMarkdown } from '../../../../kit/markdown/render-markdown';
import { createIsolatedPreview } from '../../../../kit/result/isolated-preview';
import { OutsideNoticeComponent } from '../../../../kit/result/outside-notice';
import { ToastService } from '../../../../services/toast';
import { CanvasDocument } from './canvas-document';

/** What a canvas draws: a page in a frame that can do nothing, or a text. */
@Component({
  selector: 'qx-canvas-preview',
  imports: [OutsideNoticeComponent],
  template: `
    @if (!canvas.hasPreviewContent()) {
      <p class="empty" role="status">
        There is nothing to see yet. Write some {{ canvas.kind() }}.
      </p>
    } @else if (canvas.isMarkdown()) {
      <div
        class="text qx-markdown"
        role="region"
        aria-label="Scrollable Markdown preview"
        tabindex="0"
        [innerHTML]="renderedMarkdown()"
        (click)="onMarkdownPreviewClick($event)"
      ></div>
    } @else if (canvas.previewFailed()) {
      <p class="empty" role="alert">The page could not be drawn. Look at its code.</p>
    } @else {
      @if (canvas.namesOutside() && !canvas.loadsOutside()) {
        <qx-outside-notice (load)="canvas.loadsOutside.set(true)" />
      }
      <div class="stage">
        @if (isInSight()) {
          @if (preview.usesIsolatedOrigin()) {
            @if (preview.url(); as url) {
              <iframe
                title="HTML Preview"
                sandbox=""
                referrerpolicy="no-referrer"
                [src]="url"
                [style.width]="width()"
                (load)="canvas.previewFailed.set(false)"
                (error)="canvas.previewFailed.set(true)"
              ></iframe>
            }
          } @else {
            <iframe
              title="HTML Preview"
              sandbox=""
              referrerpolicy="no-referrer"
              [srcdoc]="preview.document()"
              [style.width]="width()"
              (load)="canvas.previewFailed.set(false)"
              (error)="canvas.previewFailed.set(true)"
            ></iframe>
          }
        }
      </div>
    }
  `,
  styleUrl: './canvas-preview.css',
})
export class CanvasPreviewComponent {
  protected readonly canvas = inject(CanvasDocument);
  private readonly sanitizer = inject(DomSanitizer);
  private readonly toasts = inject(ToastService);

  /** Only a few pages can be published at a time: those that somebody can see. */
  protected readonly isInSight = signal(false);
  /**
   * Once true it stays true, because the previous result is taken into the new one: false, true,
   * false in sight gives false, true, true. Scrolling away therefore does not empty the text that
   * the diagrams are drawn from.
   */
  private readonly wasInSight = linkedSignal<boolean, boolean>({
    source: this.isInSight,
    computation: (isInSight, before) => isInSight || before?.value === true,
  });
  /**
   * Both arguments are functions that read signals, so an edit, a change of sight or the consent
   * to load from the web reaches the preview without a call from here.
   */
  protected readonly preview = createIsolatedPreview(
    () => (this.isInSight() && !this.canvas.isMarkdown() ? this.canvas.code() : ''),
    { isClosed: () => !this.canvas.loadsOutside() },
  );
  protected readonly width = computed(() => WIDTHS[this.canvas.device()]);
  private readonly diagrams = createDiagramPictures(() =>
    this.wasInSight() && this.canvas.isMarkdown() ? this.canvas.code() : '',
  );
  /** The renderer escapes all that the text holds. */
  protected readonly renderedMarkdown = computed(() => {
    // Reads the code and the diagrams, so the HTML is built again after an edit and when a diagram
    // becomes ready.
    const html = renderMarkdown(this.canvas.code(), {
      interactive: true,
      document: true,
      linksPictures: true,
      pictures: this.diagrams(),
    });
    // Angular does not sanitize what is marked here, so the HTML relies on the renderer's
    // escaping. Text added to it after rendering would have to be escaped as well.
    return this.sanitizer.bypassSecurityTrustHtml(html);
  });

  constructor() {
    // One report can hold several crossings, and the last one is the current state. The margin
    // widens the view by a quarter on each side, so drawing starts shortly before the canvas is
    // scrolled in.
    const sight = new IntersectionObserver(
      (entries) => this.isInSight.set(entries.at(-1)?.isIntersecting ?? false),
      { rootMargin: '25%' },
    );
    sight.observe(inject<ElementRef<HTMLElement>>(ElementRef).nativeElement);
    inject(DestroyRef).onDestroy(() => sight.disconnect());
  }

  /**
   * Elements set through innerHTML carry no Angular listeners, so clicks are caught on the
   * container around them.
   */
  protected onMarkdownPreviewClick(event: Event): void {
    handleCodeBlockClick(event, {
      onCopyFailed: () => this.toasts.error('Copy Failed', 'Could not access the clipboard.'),
    });
  }
}

/**
 * Has a key for each CanvasDevice. It may stand below the class because it is read when a width is
 * first computed, after the module has run.
 */
const WIDTHS = { responsive: '100%', desktop: '1280px', tablet: '768px', mobile: '375px' } as const;
