/*
 * Draws one table of a design as a card, with the columns to be added and marks for what is
 * special about them. It holds no state: the isNew flag of its input decides the badge, its tone
 * and the data-state attribute on the host. A primary key is marked as key and not also as
 * required, so a non-nullable id gets one mark, while a non-nullable name gets required. Columns
 * are tracked by name, so names have to be unique within a table.
 */
import { Component, input } from '@angular/core';

import { IconComponent } from '../../../../kit/icon/icon';
import type { DesignedTable } from './designed-tables';

/** What a design adds to one table. */
@Component({
  selector: 'qx-designed-table',
  imports: [IconComponent],
  host: { '[attr.data-state]': "table().isNew ? 'new' : 'extend'" },
  template: `
    @let shown = table();
    <header>
      <qx-icon name="table" [size]="15" />
      <h3>{{ shown.name }}</h3>
      <span class="qx-badge" [class]="shown.isNew ? 'qx-tone-success' : 'qx-tone-info'">
        {{ shown.isNew ? 'New table' : 'New columns' }}
      </span>
    </header>
    @if (shown.description || shown.sampleRows > 0) {
      <p>
        {{ shown.description }}
        @if (shown.sampleRows > 0) {
          <span class="rows">{{ shown.sampleRows }} sample rows</span>
        }
      </p>
    }
    <ul>
      @for (column of shown.columns; track column.name) {
        <li [title]="column.description ?? ''">
          <code>{{ column.name }}</code>
          @if (column.primaryKey) {
            <span class="mark">key</span>
          } @else if (!column.nullable) {
            <span class="mark">required</span>
          }
          @if (column.references; as target) {
            <span class="mark">→ {{ target.table }}</span>
          }
          <span class="type">{{ column.type }}</span>
        </li>
      }
    </ul>
  `,
  styles: `
    :host {
      display: grid;
      gap: var(--qx-space-2);
      padding: var(--qx-space-3);
      font-size: var(--qx-type-control);
    }

    header {
      display: flex;
      align-items: center;
      gap: var(--qx-space-2);
    }

    header qx-icon {
      color: var(--qx-text-muted);
    }

    h3 {
      flex: 1;
      min-width: 0;
      font-size: var(--qx-type-control);
      overflow-wrap: anywhere;
    }

    p {
      color: var(--qx-text-muted);
      font-size: var(--qx-type-small);
      overflow-wrap: anywhere;
    }

    .rows {
      display: block;
    }

    li {
      display: flex;
      flex-wrap: wrap;
      align-items: baseline;
      gap: 0 var(--qx-space-2);
      padding-block: 0.1875rem;
    }

    li + li {
      border-top: 1px solid var(--qx-border);
    }

    code {
      font-family: var(--qx-font-mono);
      font-size: var(--qx-type-small);
      overflow-wrap: anywhere;
    }

    .mark,
    .type {
      color: var(--qx-text-muted);
      font-size: var(--qx-type-micro);
    }

    .type {
      margin-inline-start: auto;
    }
  `,
})
export class DesignedTableComponent {
  /**
   * Required, so a parent that leaves it out fails to compile. The host binding reads it too,
   * which means that a changed table updates the data-state attribute along with the template.
   */
  readonly table = input.required<DesignedTable>();
}
