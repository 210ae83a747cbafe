/*
 * Shows one workflow as a card, with its name, version, category and status above its steps, runs
 * and last change. The card keeps no state: its texts derive from the workflow input, and the runs
 * are looked up in WorkflowStore by the workflow's id. The name links to the editor, while the
 * runs button asks WorkflowRowActions for the history. A tabindex of -1 takes the name out of the
 * Tab order but leaves it clickable.
 */
import { Component, computed, inject, input } from '@angular/core';
import { RouterLink } from '@angular/router';

import { DEFAULT_WORKFLOW_ID } from '#shared/engine-defaults';
import type { WorkflowSummary } from '#shared/records/workflow';

import { RunsButtonComponent } from '../../../kit/activity/history/runs-button';
import { StatusBadgeComponent } from '../../../kit/badge/status-badge';
import { IconComponent } from '../../../kit/icon/icon';
import { momentText } from '../../../kit/time/moment-text';
import { WorkflowStore } from '../../../services/workflow-store';
import { categoryOf } from './workflow-filters';
import { WorkflowRowActions } from './workflow-row-actions';

/** A workflow of the grid. All of it leads to the editor, except for its buttons. */
@Component({
  selector: 'qx-workflow-card',
  imports: [IconComponent, RouterLink, RunsButtonComponent, StatusBadgeComponent],
  template: `
    @let item = workflow();
    <header>
      <span class="qx-symbol" [class.qx-tone-primary]="item.enabled">
        <qx-icon name="workflow" [size]="18" />
      </span>
      <div>
        <a
          class="name"
          tabindex="-1"
          [title]="item.name"
          [routerLink]="['/workflows', item.id, 'edit']"
          >{{ item.name }}</a
        >
        <p>
          <span>v{{ item.version }}</span>
          <span class="category">{{ category() }}</span>
          @if (isDefault()) {
            <span class="qx-badge">default</span>
          }
          <qx-status-badge plain [status]="item.enabled ? 'ENABLED' : 'DISABLED'" />
        </p>
      </div>
    </header>
    <footer>
      <dl>
        <div>
          <dt>Steps</dt>
          <dd>{{ item.stepCount }}</dd>
        </div>
        <div>
          <dt>Runs</dt>
          <dd>
            <qx-runs-button
              history="Execution history"
              [name]="item.name"
              [runs]="store.statsFor(item.id)"
              (open)="actions.openRunHistory(item)"
            />
          </dd>
        </div>
        <div>
          <dt>Updated</dt>
          <dd>{{ updated() }}</dd>
        </div>
      </dl>
    </footer>
  `,
  styleUrl: './workflow-card.css',
})
export class WorkflowCardComponent {
  /**
   * The template uses the store and the actions directly, so neither can be private.
   */
  protected readonly store = inject(WorkflowStore);
  protected readonly actions = inject(WorkflowRowActions);

  readonly workflow = input.required<WorkflowSummary>();

  /**
   * Taken from the module that also serves the filter bar, and not read from the workflow here, so
   * a change to what counts as the category belongs there.
   */
  protected readonly category = computed(() => categoryOf(this.workflow()));
  /**
   * Goes by the id, so a default workflow keeps its badge when it is renamed.
   */
  protected readonly isDefault = computed(() => this.workflow().id === DEFAULT_WORKFLOW_ID);
  /**
   * Asks for the day alone, as in "Mar 5, 2027", without the time.
   */
  protected readonly updated = computed(() => momentText(this.workflow().updatedAt, 'day'));
}
