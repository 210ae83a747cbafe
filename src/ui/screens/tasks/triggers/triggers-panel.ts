import { Component, inject, signal } from '@angular/core';

import { PageStateComponent } from '../../../kit/page/page-state';
import { ToastService } from '../../../services/toast';

export const TRIGGER_FILTERS = ['all', 'webhook', 'email'] as const;
export type TriggerFilter = (typeof TRIGGER_FILTERS)[number];

/** Holds the place of the triggers until their services are there. */
@Component({
  selector: 'qx-triggers',
  imports: [PageStateComponent],
  template: `
    <qx-page-state
      kind="empty"
      icon="bolt"
      title="Triggers come with a later version"
      message="They will start a workflow when a message or an email arrives. Until then, schedules start work by themselves."
    />
  `,
  styles: `
    :host {
      display: grid;
      flex: 1;
      align-content: center;
    }
  `,
})
export class TriggersPanelComponent {
  private readonly toasts = inject(ToastService);

  readonly filter = signal<TriggerFilter>('all');
  /** Whether triggers can be reached from outside. */
  readonly isPublic = signal(false);

  setFilter(filter: TriggerFilter): void {
    this.filter.set(filter);
  }

  add(): void {
    this.toasts.info('Not Yet', 'Triggers are not part of this version of Orvane yet.');
  }
}
