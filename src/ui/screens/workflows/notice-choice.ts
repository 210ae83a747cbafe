/*
 * Shows a checkbox for each kind of notice and keeps the ticks in a record that is bound both ways
 * with the parent. One constant list drives the checkboxes and the keys of the record's type, so a
 * new entry there extends both.
 */
import { Component, model } from '@angular/core';

const NOTICES = [
  { key: 'onStart', label: 'Start' },
  { key: 'onSuccess', label: 'Success' },
  { key: 'onFailure', label: 'Failure' },
] as const;
export type Notices = Readonly<Record<(typeof NOTICES)[number]['key'], boolean>>;

/** Chooses when the runs of a workflow tell the user about themselves. */
@Component({
  selector: 'qx-notice-choice',
  host: { role: 'group', 'aria-label': 'Notify' },
  template: `
    <span>Notify:</span>
    @for (notice of all; track notice.key) {
      <label class="qx-choice">
        <input
          #wanted
          type="checkbox"
          [checked]="notices()[notice.key]"
          (change)="set(notice.key, wanted.checked)"
        />
        {{ notice.label }}
      </label>
    }
  `,
  styles: `
    :host {
      display: flex;
      flex-wrap: wrap;
      gap: var(--qx-space-2) var(--qx-space-4);
      align-items: center;
      font-size: var(--qx-type-control);
    }

    span {
      color: var(--qx-text-muted);
    }
  `,
})
export class NoticeChoiceComponent<Chosen extends Notices> {
  readonly notices = model.required<Chosen>();
  protected readonly all = NOTICES;

  protected set(key: keyof Notices, wanted: boolean): void {
    // A new object is needed for the signal to report a change. Spreading the old one first keeps
    // whatever other members `Chosen` has.
    this.notices.update((notices) => ({ ...notices, [key]: wanted }));
  }
}
