/*
 * Shows the text that a run gave, with a heading and a button to copy it. The inputs choose
 * between three views: placeholder lines while a run has nothing to show yet, the preview once
 * there is a result, and otherwise a message. An older result stays in view during the next run,
 * marked as stale. Heading, message and the permission to copy come from the layout that the
 * session holds.
 */
import { Component, DestroyRef, computed, inject, input, signal } from '@angular/core';

import { CUT_NOTICE } from '#shared/records/task';

import { IconComponent } from '../../icon/icon';
import { SkeletonComponent } from '../../page/skeleton';
import { ResultPreviewComponent } from '../../result/result-preview';
import { copyToClipboard } from '../../small/clipboard';
import { FormSession } from '../form-session';
import { typedAddresses } from '../values/typed-addresses';

/** What the latest run gave, beside the form. */
@Component({
  selector: 'qx-form-result',
  imports: [IconComponent, ResultPreviewComponent, SkeletonComponent],
  template: `
    <header>
      <h3 id="form-result">{{ resultHeading() }}</h3>
      @if (canCopyResult()) {
        <button
          type="button"
          class="qx-button qx-button-small"
          [attr.aria-label]="isCut() ? null : 'Copy the ' + resultHeading().toLowerCase()"
          [title]="isCut() ? 'The task has all of it, as a file' : ''"
          (click)="copyResult()"
        >
          <qx-icon [name]="resultCopied() ? 'check' : 'copy'" [size]="14" />{{
            resultCopied() ? 'Copied' : isCut() ? 'Copy the first 1 MB' : 'Copy'
          }}
        </button>
      }
    </header>
    @if (submitting() && !result()) {
      <div class="lines" role="status">
        <span class="qx-visually-hidden">Running…</span>
        @for (width of resultSkeletonLines; track $index) {
          <qx-skeleton height="0.75rem" [width]="width + '%'" />
        }
      </div>
    } @else if (result()) {
      <qx-result-preview
        [class.is-stale]="submitting()"
        [value]="result()"
        [format]="resultFormat()"
        [ownPictures]="typed()"
      />
    } @else {
      <p class="empty">{{ resultEmptyMessage() }}</p>
    }
  `,
  styleUrl: './form-result.css',
})
export class FormResultComponent {
  private readonly session = inject(FormSession);
  readonly result = input('');
  readonly resultFormat = input('text');
  readonly submitting = input(false);

  /**
   * Follows the session's values as they are now, which may have changed since the result was
   * made.
   */
  protected readonly typed = computed(() =>
    typedAddresses(this.session.fields(), this.session.layout(), this.session.runValues()),
  );
  private readonly resultPanel = computed(() => this.session.layout()?.resultPanel);
  /**
   * An empty title falls back as well as a missing one, which `??` would let through.
   */
  protected readonly resultHeading = computed(() => this.resultPanel()?.title || 'Result');
  protected readonly resultEmptyMessage = computed(
    () =>
      this.resultPanel()?.emptyMessage || 'Run this to see the result here, beside what you typed.',
  );
  /**
   * Copying is allowed unless the layout says `false`: a missing panel or setting leaves the
   * button in place.
   */
  protected readonly canCopyResult = computed(
    () => this.resultPanel()?.allowCopy !== false && this.result() !== '',
  );
  /** A copy must not pass for the whole. */
  protected readonly isCut = computed(() => this.result().endsWith(CUT_NOTICE));
  /**
   * Widths in percent, one for each placeholder line.
   */
  protected readonly resultSkeletonLines = [96, 88, 72, 90, 64, 80, 45];

  protected readonly resultCopied = signal(false);
  /**
   * Kept so that another copy, or the end of the component, can cancel it.
   */
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor() {
    inject(DestroyRef).onDestroy(() => clearTimeout(this.timer));
  }

  protected async copyResult(): Promise<void> {
    // The notice at the end is no part of the result, so it is taken off before copying.
    const text = this.isCut() ? this.result().slice(0, -CUT_NOTICE.length) : this.result();
    // Only a result in HTML is also handed over as markup; other formats go as text alone.
    const html = this.resultFormat() === 'html' ? text : undefined;
    // Without success the button keeps its label, so "Copied" is not claimed wrongly.
    if (!(await copyToClipboard(text, html))) return;
    this.resultCopied.set(true);
    // A second copy after 1000 ms would otherwise lose its "Copied" 600 ms later, when the first
    // timer ends.
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.resultCopied.set(false), 1600);
  }
}
