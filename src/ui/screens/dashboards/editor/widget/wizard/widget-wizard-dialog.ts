/*
 * Runs the dialog that adds a widget: the shared WidgetWizard holds the state, and this component
 * supplies the step names, the sources and the wording for the detected fields. It provides the
 * wizard and both choices itself, so each opened dialog starts with fresh ones, and the source
 * forms inside it inject the same wizard. Creating the component starts the loading.
 */
import { Component, computed, inject } from '@angular/core';

import type { FieldType } from '#shared/dashboards/query-calls';
import { valueText } from '#shared/dashboards/record-value';
import { WIDGET_TYPE_CATALOGUE } from '#shared/dashboards/widget-types';

import { IconComponent } from '../../../../../kit/icon/icon';
import { IconButtonComponent } from '../../../../../kit/icon/icon-button';
import { PageStateComponent } from '../../../../../kit/page/page-state';
import { countAsOverlay } from '../../../../../services/overlay-presence';
import { ApiChoice } from './api-choice';
import { ApiSourceComponent } from './api-source';
import { SqlChoice } from './sql-choice';
import { SqlSourceComponent } from './sql-source';
import { WidgetWizard } from './widget-wizard';

const STEPS = ['Data Source', 'Schema & AI Recommendation', 'Visual Type'];

const SOURCES = [
  { type: 'api', label: 'Connectors & APIs', icon: 'plug' },
  { type: 'sql', label: 'SQL Query', icon: 'database' },
] as const;

/**
 * Typed over FieldType, so a new field type does not compile until it has its words here.
 */
const TYPE_WORDS: Readonly<Record<FieldType, readonly [one: string, several: string]>> = {
  number: ['number', 'numbers'],
  date: ['date', 'dates'],
  string: ['text', 'texts'],
  boolean: ['yes or no', 'yes or no'],
  object: ['object', 'objects'],
  array: ['list', 'lists'],
};

/** Adds a widget in three steps: its source, the fields that this has, and how they are shown. */
@Component({
  selector: 'qx-widget-wizard-dialog',
  imports: [
    ApiSourceComponent,
    IconButtonComponent,
    IconComponent,
    PageStateComponent,
    SqlSourceComponent,
  ],
  providers: [ApiChoice, SqlChoice, WidgetWizard],
  host: { class: 'qx-dialog' },
  templateUrl: './widget-wizard-dialog.html',
  styleUrl: './widget-wizard-dialog.css',
})
export class WidgetWizardDialogComponent {
  protected readonly wizard = inject(WidgetWizard);

  protected readonly steps = STEPS;
  protected readonly sources = SOURCES;
  protected readonly widgetTypes = WIDGET_TYPE_CATALOGUE;
  protected readonly valueText = valueText;

  /**
   * Sums up the field types in the order in which they first appear: number, date, string, object,
   * number, string gives "2 numbers, 1 date, 2 texts, 1 object". Without fields the text is empty.
   */
  protected readonly detectedTypes = computed(() => {
    const types = this.wizard.discoveredFields().map(({ dataType }) => dataType);
    return [...new Set(types)]
      .map((type) => {
        const count = types.filter((other) => other === type).length;
        return `${count} ${TYPE_WORDS[type][count === 1 ? 0 : 1]}`;
      })
      .join(', ');
  });

  constructor() {
    countAsOverlay();
    this.wizard.load();
  }
}
