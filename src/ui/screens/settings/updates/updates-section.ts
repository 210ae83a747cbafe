/*
 * Shows where the app's own update stands and offers the step that fits. Icon, tone, text, notes
 * and button label are derived from the one state signal of UpdateStore, so a new state changes
 * them together. The methods only ask the store to act; what comes of it is read from that same
 * signal.
 */
import { Component, computed, inject, signal } from '@angular/core';

import type { UpdateState } from '#shared/records/update-state';

import { IconComponent } from '../../../kit/icon/icon';
import type { IconName } from '../../../kit/icon/icons';
import { describeUpdateState } from '../../../services/update-description';
import { UpdateStore } from '../../../services/update-store';

const MOST_NOTES = 4;

/**
 * Keyed by the full set of statuses: a status added to UpdateState does not compile until it has a
 * look here.
 */
const LOOKS: Readonly<
  Record<UpdateState['status'], { readonly icon: IconName; readonly tone: string }>
> = {
  idle: { icon: 'check', tone: '' },
  checking: { icon: 'refresh', tone: '' },
  available: { icon: 'download', tone: 'qx-tone-warning' },
  blocked: { icon: 'shield', tone: 'qx-tone-warning' },
  downloading: { icon: 'download', tone: 'qx-tone-info' },
  installing: { icon: 'rocket', tone: 'qx-tone-warning' },
  ready: { icon: 'rocket', tone: 'qx-tone-warning' },
  manual: { icon: 'external', tone: 'qx-tone-warning' },
  error: { icon: 'alert', tone: 'qx-tone-danger' },
};

/**
 * A status that is missing here, such as 'idle' or 'ready', gives undefined instead of a label.
 */
const DOWNLOAD_LABELS: Readonly<Partial<Record<UpdateState['status'], string>>> = {
  available: 'Update now',
  blocked: 'Update now',
  manual: 'Open download again',
};

/** The state of Orvane's own updates, and the one thing to do about it. */
@Component({
  selector: 'qx-updates-section',
  imports: [IconComponent],
  templateUrl: './updates-section.html',
  styleUrls: ['../settings-tab.css', './updates-section.css'],
})
export class UpdatesSectionComponent {
  private readonly updates = inject(UpdateStore);

  protected readonly state = this.updates.state;
  protected readonly text = computed(() => describeUpdateState(this.state()));
  protected readonly look = computed(() => LOOKS[this.state().status]);
  protected readonly notes = computed(() => {
    const state = this.state();
    // Some states, 'idle' among them, can come without notes, so the field is looked for before it
    // is cut to four.
    return 'notes' in state ? state.notes.slice(0, MOST_NOTES) : [];
  });
  protected readonly downloadLabel = computed(() => DOWNLOAD_LABELS[this.state().status]);
  /** A check that was started here. */
  private readonly asked = signal(false);
  /**
   * The local flag covers the time from the click until the store's answer, whether or not the
   * state says 'checking' meanwhile.
   */
  protected readonly checking = computed(() => this.asked() || this.state().status === 'checking');
  protected readonly busy = computed(
    () => this.checking() || ['downloading', 'installing'].includes(this.state().status),
  );

  constructor() {
    void this.updates.current();
  }

  protected async check(): Promise<void> {
    // asked is set before the first await, so a second click during the check ends here.
    if (this.busy()) return;
    this.asked.set(true);
    await this.updates.check();
    this.asked.set(false);
  }

  protected download(): void {
    if (!this.busy()) void this.updates.download();
  }

  protected install(): void {
    void this.updates.install();
  }
}
