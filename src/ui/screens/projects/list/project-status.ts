/*
 * Shows the state of one project as a label with a mark before it. The state is looked up by id in
 * the shared ProjectProgress, and its status picks a look from PROJECT_STATUSES, whose tone
 * colours the host. The tone 'info', which building and verifying have, draws a loader; the others
 * draw a dot.
 */
import { Component, computed, inject, input } from '@angular/core';

import { LoaderComponent } from '../../../kit/small/loader';
import { ProjectProgress } from './project-progress';
import { PROJECT_STATUSES } from './project-statuses';

/** Where a project stands, in a few words. */
@Component({
  selector: 'qx-project-status',
  imports: [LoaderComponent],
  host: { '[class]': "'qx-tone-' + look()?.tone", '[title]': "state()?.detail ?? ''" },
  template: `
    @if (look()?.tone === 'info') {
      <qx-loader tone="current" decorative [size]="11" />
    } @else {
      <i></i>
    }
    <span>{{ state()?.label ?? '…' }}</span>
  `,
  styles: `
    :host {
      display: flex;
      gap: 0.375rem;
      align-items: center;
      min-width: 0;
      color: var(--qx-text-muted);
      font-size: var(--qx-type-small);
    }

    :host(:is(.qx-tone-danger, .qx-tone-warning, .qx-tone-info)) {
      color: var(--tone);
    }

    i {
      flex: none;
      width: 0.4375rem;
      height: 0.4375rem;
      margin-inline: 2px;
      border-radius: 50%;
      background: var(--tone, var(--qx-data-muted));
    }

    span {
      overflow: hidden;
      font-variant-numeric: tabular-nums;
      text-overflow: ellipsis;
      white-space: nowrap;
    }
  `,
})
export class ProjectStatusComponent {
  private readonly progress = inject(ProjectProgress);

  readonly projectId = input.required<string>();

  /**
   * Undefined until the first load is through; the label is then '…' and the title is empty.
   */
  protected readonly state = computed(() => this.progress.of(this.projectId()));
  /**
   * The look gives only the tone here. The label comes from the state, which can hold counts such
   * as “Building 7 of 12”.
   */
  protected readonly look = computed(() => {
    const status = this.state()?.status;
    return status && PROJECT_STATUSES[status];
  });
}
