/*
 * Draws a row for each spec, in the order of the input, and emits the file name when a row is
 * clicked. The status picks icon and label from a table, while specReason() makes the note below
 * out of status and error message. A spec that has a contract or a result also gets its assurance
 * record. The list keeps no state of its own.
 */
import { Component, input, output } from '@angular/core';

import type { ProjectSpec } from '#shared/records/project';

import { IconComponent } from '../../../../kit/icon/icon';
import type { IconName } from '../../../../kit/icon/icons';
import { LoaderComponent } from '../../../../kit/small/loader';
import { SpecAssuranceRecordComponent } from './spec-assurance-record';

/**
 * Typed by the status of a spec, so a new status does not compile until it has an entry. The
 * template relies on that and reads the entry without a check.
 */
const STATUSES: Readonly<
  Record<ProjectSpec['status'], { readonly label: string; readonly icon: IconName }>
> = {
  queued: { label: 'Waiting', icon: 'clock' },
  running: { label: 'Building', icon: 'loader' },
  done: { label: 'Built', icon: 'check-circle' },
  failed: { label: 'Failed', icon: 'alert' },
  paused: { label: 'Paused', icon: 'pause' },
};

export interface SpecReason {
  readonly tone: 'warning' | 'danger' | 'info';
  readonly icon: IconName;
  readonly title: string;
  readonly text: string;
}

/** Why a spec is not built, where it says so. */
export function specReason({
  status,
  errorMessage,
}: Pick<ProjectSpec, 'status' | 'errorMessage'>): SpecReason | undefined {
  // A message of nothing but spaces counts as none, so no empty note is drawn.
  const text = errorMessage?.trim();
  if (!text) return undefined;
  if (status === 'failed') {
    // Only the start of the text is tested, in upper or lower case: 'Blocked by prerequisite A'
    // gives a warning, whereas 'Stopped: blocked by prerequisite A' is shown as a failure of the
    // spec itself.
    return /^blocked by prerequisite/i.test(text)
      ? { tone: 'warning', icon: 'clock', title: 'Waiting on another spec', text }
      : { tone: 'danger', icon: 'alert', title: 'Why it failed', text };
  }
  if (status === 'paused') return { tone: 'warning', icon: 'pause', title: 'Paused', text };
  if (status === 'queued') return { tone: 'info', icon: 'retry', title: 'Will run again', text };
  // A running or built spec gets no note, even if it still carries a message.
  return undefined;
}

/** The specs of a project in the order in which they are built. */
@Component({
  selector: 'qx-spec-list',
  imports: [IconComponent, LoaderComponent, SpecAssuranceRecordComponent],
  template: `
    @for (spec of specs(); track spec.id) {
      <li>
        <button
          type="button"
          [title]="titleOf(spec)"
          [attr.data-status]="spec.status"
          (click)="openSpec.emit(spec.fileName)"
        >
          @if (spec.status === 'running') {
            <qx-loader [size]="13" decorative />
          } @else {
            <qx-icon [name]="statuses[spec.status].icon" [size]="13" />
          }
          <span class="title">{{ spec.title }}</span>
          <span class="status">{{
            spec.staleReason ? 'Changed' : statuses[spec.status].label
          }}</span>
        </button>
        @if (reasonOf(spec); as reason) {
          <p class="reason" [class]="'qx-tone-' + reason.tone">
            <qx-icon [name]="reason.icon" [size]="12" />
            <span
              ><strong>{{ reason.title }}</strong> {{ reason.text }}</span
            >
          </p>
        }
        @if (spec.completionContract || spec.assuranceResult) {
          <qx-spec-assurance-record [spec]="spec" />
        }
      </li>
    }
  `,
  styleUrl: './spec-list.css',
  host: { role: 'list' },
})
export class SpecListComponent {
  readonly specs = input.required<readonly ProjectSpec[]>();
  /** Of the file, below the project's folder. */
  readonly openSpec = output<string>();

  /**
   * A template reaches only members of its class, so the table and the function are handed on
   * here.
   */
  protected readonly statuses = STATUSES;
  protected readonly reasonOf = specReason;

  /**
   * Empty parts are left out, so a spec with nothing to tell has just 'a.md' and no dash after it.
   * A stale reason takes the place of the error message.
   */
  protected titleOf({ fileName, staleReason, errorMessage }: ProjectSpec): string {
    return [fileName, staleReason || errorMessage].filter(Boolean).join(' — ');
  }
}
