/*
 * Picks a display for a field's value by the type in the configuration and puts an optional title
 * and description above it. Trees, tables and key figures receive the raw value and interpret it
 * themselves, while status and evaluated text are derived here. The other values of the form are
 * used only for the evaluated expression.
 */
import { Component, computed, input } from '@angular/core';

import { type FormValues, valueText } from '#shared/forms/form-values';
import type { MicroWidgetConfig } from '#shared/forms/widget-config';

import { StatusBadgeComponent } from '../../badge/status-badge';
import { evaluatedCustomValue } from './evaluated-value';
import { JsonViewerComponent } from './json-viewer';
import { KeyFigureComponent } from './key-figure';
import { TablePreviewComponent } from './table-preview';

/** Shows the value of a field in another way, under the field. */
@Component({
  selector: 'qx-app-micro-widget',
  imports: [JsonViewerComponent, KeyFigureComponent, StatusBadgeComponent, TablePreviewComponent],
  template: `
    @let widget = config();
    @if (widget.title || widget.description) {
      <header>
        <strong>{{ widget.title }}</strong>
        <p class="qx-hint">{{ widget.description }}</p>
      </header>
    }
    @switch (widget.type) {
      @case ('json-viewer') {
        <qx-json-viewer [data]="data()" />
      }
      @case ('table-preview') {
        <qx-table-preview
          [data]="data()"
          [searchable]="widget.searchable !== false"
          [sortable]="widget.sortable !== false"
          [pageSize]="widget.pageSize"
        />
      }
      @case ('kpi-sparkline') {
        <qx-key-figure [config]="widget" [data]="data()" />
      }
      @case ('badge-status') {
        @if (status(); as text) {
          <qx-status-badge [status]="text" />
        } @else {
          <span class="qx-hint">No status yet</span>
        }
      }
      @case ('custom-eval') {
        <output>{{ evaluated() }}</output>
      }
    }
  `,
  styles: `
    :host {
      display: grid;
      gap: var(--qx-space-2);
      justify-items: stretch;
      min-width: 0;
      padding: var(--qx-space-3);
      border-radius: var(--qx-radius);
      background: var(--qx-surface-2);
      font-size: var(--qx-type-control);
    }

    strong {
      font-weight: 600;
    }

    :empty {
      display: none;
    }

    qx-status-badge {
      justify-self: start;
    }

    output {
      max-height: 16rem;
      overflow: auto;
      font-variant-numeric: tabular-nums;
      overflow-wrap: anywhere;
      white-space: pre-wrap;
    }
  `,
})
export class ResultMicroWidgetComponent {
  /**
   * A type without a case in the template shows no more than the header. Searching and sorting of
   * a table are on unless they are set to exactly `false`, so leaving them out keeps them.
   */
  readonly config = input.required<MicroWidgetConfig>();
  readonly data = input<unknown>();
  /**
   * Without a form around it, an expression sees an empty set of values.
   */
  readonly formValues = input<FormValues>({});

  /**
   * Trimmed so that a value of nothing but spaces counts as no status and brings up the hint.
   */
  protected readonly status = computed(() => valueText(this.data()).trim());
  /**
   * Computed signals run when they are first read, and only the `custom-eval` case reads this one,
   * so other types never evaluate an expression. An empty result is hidden by the `:empty` style.
   */
  protected readonly evaluated = computed(() =>
    evaluatedCustomValue(this.config(), this.data(), this.formValues()),
  );
}
