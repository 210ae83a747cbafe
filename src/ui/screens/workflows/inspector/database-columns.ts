/*
 * Lists the columns of the table that a database step has chosen. An effect asks StepResources to
 * load the tables of the step's connection, and the computed `table` looks up the chosen one in
 * the same resources. Until it is found, nothing is drawn and the empty host is hidden.
 */
import { Component, computed, effect, inject, input } from '@angular/core';

import type { WorkflowStep } from '#shared/workflow/definition';
import { stringInput } from '#shared/workflow/step-inputs';

import { selectedDatabaseTable } from './fields/field-options';
import { isDatabaseType } from './step-kinds';
import { StepResources } from './step-resources';

/** Shows the columns of the table that a database step works on. */
@Component({
  selector: 'qx-database-columns',
  template: `
    @if (table(); as table) {
      <span class="qx-label">Detected columns · {{ table.table }}</span>
      <p>
        @for (column of table.columns; track column.name) {
          <code>{{ column.name }}</code>
        }
      </p>
      <p class="qx-hint">
        Rows, first row, detected columns, count, and affected count are published automatically for
        Render Template and later steps.
      </p>
    }
  `,
  styles: `
    :host {
      display: grid;
      gap: var(--qx-space-1);
    }

    :host(:empty) {
      display: none;
    }

    p {
      display: flex;
      flex-wrap: wrap;
      gap: var(--qx-space-1);
    }

    code {
      padding: 0 0.3rem;
      border-radius: var(--qx-radius-small);
      background: var(--qx-surface-2);
      font-size: var(--qx-type-small);
    }
  `,
})
export class DatabaseColumnsComponent {
  private readonly resources = inject(StepResources);
  readonly step = input.required<WorkflowStep>();

  /**
   * Undefined for a step of another kind, for tables that are not there yet, and for a name that
   * matches none of them.
   */
  protected readonly table = computed(() => selectedDatabaseTable(this.step(), this.resources));

  constructor() {
    // Runs again when the step changes, so choosing another connection asks for its tables.
    // Nothing waits for the loading here: its result reaches the page through `table`.
    effect(() => {
      if (!isDatabaseType(this.step().type)) return;
      void this.resources.loadTables(stringInput(this.step(), 'connectionId'));
    });
  }
}
