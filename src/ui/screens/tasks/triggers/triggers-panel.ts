import { Component, signal } from '@angular/core';

import { PageStateComponent } from '../../../kit/page/page-state';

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
  readonly filter = signal<TriggerFilter>('all');
  /** Whether there is a way to add one. */
  readonly canAdd = signal(false);
  /** Whether triggers can be reached from outside. */
  readonly isPublic = signal(false);

  setFilter(filter: TriggerFilter): void {
    this.filter.set(filter);
  }

  add(): void {}
}
