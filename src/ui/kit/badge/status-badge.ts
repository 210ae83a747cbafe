/*
 * Shows a status as a coloured label and, when there is a reason, opens a floating panel with it.
 * Text and tone are computed from the status input, whatever its case. Pointer events lead to show
 * and hideSoon, which share one timer so that the panel outlives the way from the badge to the
 * reason. While the panel is positioned, place turns the geometry of reasonPlace into offsets and
 * sets the arrow to match.
 */
import {
  Component,
  DestroyRef,
  booleanAttribute,
  computed,
  inject,
  input,
  linkedSignal,
  signal,
  viewChild,
} from '@angular/core';

import { IconComponent } from '../icon/icon';
import { FloatingPanelDirective } from '../menu/floating-panel';
import type { PanelPlace } from '../menu/panel-place';
import { copyToClipboard } from '../small/clipboard';
import { reasonPlace } from './reason-place';
import { statusText } from './status-text';
import { statusTone } from './status-tone';

/** What the reason is called where nothing has failed. */
const REASON_TITLES: Readonly<Record<string, string>> = {
  CANCELLED: 'Cancellation reason',
  QUEUED: 'Waiting',
  PAUSED: 'Waiting',
};

/**
 * Counts the badges of the whole module, so that each has a reasonId of its own in the document.
 */
let instances = 0;

/** The status of a run, a step or a service, and why it failed or was cancelled. */
@Component({
  selector: 'qx-status-badge',
  imports: [FloatingPanelDirective, IconComponent],
  templateUrl: './status-badge.html',
  styleUrl: './status-badge.css',
})
export class StatusBadgeComponent {
  readonly status = input<string | null>();
  readonly reason = input<string | null>();
  readonly reasonTitle = input('');
  readonly reasonHint = input('Open details for step logs and execution history.');

  /** For a badge within a link or a button, which is the one to have the focus. */
  readonly plain = input(false, { transform: booleanAttribute });

  /**
   * A required view query throws when it is read before the view exists, so the panel is read only
   * inside computed signals and handlers, not in the constructor.
   */
  private readonly panel = viewChild.required(FloatingPanelDirective);
  protected readonly open = computed(() => this.panel().isOpen());
  protected readonly reasonId = `qx-status-reason-${++instances}`;
  protected readonly arrow = signal({ left: 0, pointsDown: false });
  /**
   * Falls back to false whenever the reason changes, so "Copied" is not said of a text that was
   * not copied.
   */
  protected readonly copied = linkedSignal({ source: this.reason, computation: () => false });
  private hideTimer = 0;
  private copiedTimer = 0;

  protected readonly label = computed(() => statusText(this.status() ?? ''));
  protected readonly tone = computed(() => statusTone(this.status() ?? ''));
  /** All went well, or waits its turn: nothing that the eye has to find. */
  protected readonly isQuiet = computed(() => ['success', 'muted'].includes(this.tone()));
  /**
   * A missing or blank reason becomes the empty string, for which show opens nothing.
   */
  protected readonly reasonText = computed(() => (this.reason() ?? '').trim());
  protected readonly isCancelled = computed(() => this.status()?.toUpperCase() === 'CANCELLED');
  /**
   * The caller's title wins, then the one for the status, then the general one: "queued" gives
   * "Waiting", "FAILED" gives "Failure reason".
   */
  protected readonly title = computed(
    () =>
      this.reasonTitle() || REASON_TITLES[this.status()?.toUpperCase() ?? ''] || 'Failure reason',
  );

  constructor() {
    // Either timer may still be running when the badge goes, and would then act on a destroyed
    // component.
    inject(DestroyRef).onDestroy(() => {
      clearTimeout(this.hideTimer);
      clearTimeout(this.copiedTimer);
    });
  }

  /**
   * An arrow function, so that it keeps its "this" when it is handed on as a value. For a badge at
   * left 500, 60 px wide, in a window of 1200 px, reasonPlace gives left 298, so offsetX is 298 -
   * 500 = -202.
   */
  protected readonly place = (badge: DOMRect): PanelPlace => {
    const { width, left, arrow, isAbove, gap } = reasonPlace(badge, {
      width: window.innerWidth,
      height: window.innerHeight,
    });
    // Above the badge the arrow has to point down to it. It is set together with the position, so
    // that the two agree.
    this.arrow.set({ left: arrow, pointsDown: isAbove });
    return {
      width,
      isFinal: true,
      positions: [
        {
          originX: 'start',
          overlayX: 'start',
          originY: isAbove ? 'top' : 'bottom',
          overlayY: isAbove ? 'bottom' : 'top',
          offsetX: left - badge.left,
          offsetY: isAbove ? -gap : gap,
        },
      ],
    };
  };

  protected show(): void {
    // Entering the badge again within the delay must cancel the pending close, or the panel would
    // shut under the pointer.
    clearTimeout(this.hideTimer);
    if (this.reasonText()) this.panel().open();
  }

  /** Leaves time to get from the badge into the reason. */
  protected hideSoon(): void {
    clearTimeout(this.hideTimer);
    this.hideTimer = window.setTimeout(() => this.panel().close(), 160);
  }

  protected async copy(event: Event): Promise<void> {
    // The badge may stand within a link or a button, which this click must not set off.
    event.preventDefault();
    event.stopPropagation();
    if (!(await copyToClipboard(this.reasonText()))) return;
    this.copied.set(true);
    // A second copy gets its full 1600 ms: without this, the timer of the first would take
    // "Copied" away early.
    clearTimeout(this.copiedTimer);
    this.copiedTimer = window.setTimeout(() => this.copied.set(false), 1600);
  }
}
