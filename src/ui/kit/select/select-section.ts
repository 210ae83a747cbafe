/*
 * Shows the select side by side in several states: with a bound value, with thousands of options,
 * without search and invalid, empty, and disabled. Two signals hold the choices of the first two
 * examples, and the three workflow examples share one list of options. Nothing is loaded or saved,
 * so a choice lasts as long as the component does.
 */
import { Component, signal } from '@angular/core';

import { SelectComponent } from './select';
import type { SelectOption } from './select-option';

/** The select in all its states, for the page that shows the kit. */
@Component({
  selector: 'qx-select-section',
  imports: [SelectComponent],
  template: `
    <label class="qx-field">
      <span class="qx-label">Workflow</span>
      <qx-select placeholder="Select a workflow" [options]="workflows" [(value)]="workflow" />
    </label>
    <label class="qx-field">
      <span class="qx-label">One of 5,000</span>
      <qx-select [options]="many" [(value)]="city" />
    </label>
    <label class="qx-field">
      <span class="qx-label">Without search, invalid</span>
      <qx-select invalid [searchable]="false" [options]="workflows" />
    </label>
    <label class="qx-field">
      <span class="qx-label">Nothing to choose</span>
      <qx-select [options]="[]" />
    </label>
    <label class="qx-field">
      <span class="qx-label">Disabled</span>
      <qx-select disabled value="report" [options]="workflows" />
    </label>
  `,
  styles: `
    :host {
      display: grid;
      grid-template-columns: repeat(auto-fit, minmax(min(17rem, 100%), 1fr));
      gap: var(--qx-space-4);
    }
  `,
})
export class SelectSectionComponent {
  protected readonly workflow = signal<string | null>('report');
  /**
   * Options count from 0 and labels from 1, so this one reads "Place 2501" and stands under
   * "Region 26".
   */
  protected readonly city = signal<number | null>(2500);

  /**
   * The entries cover what an option can carry: tones, a hint that falls back to "warn", a
   * disabled entry and a label too long for a narrow field. Entries of one group must stay
   * neighbours, or its heading appears twice.
   */
  protected readonly workflows: readonly SelectOption<string>[] = [
    {
      value: 'report',
      label: 'Weekly report',
      group: 'Finance',
      hint: 'proven here',
      hintTone: 'ok',
    },
    { value: 'invoices', label: 'Sort the invoices', group: 'Finance', hint: 'failed once' },
    { value: 'year', label: 'Close the year', group: 'Finance', disabled: true },
    { value: 'notes', label: 'Write release notes', group: 'Development' },
    {
      value: 'review',
      label: 'Review open changes',
      group: 'Development',
      hint: 'stalls',
      hintTone: 'danger',
    },
    {
      value: 'long',
      label: 'Compare the figures of every branch with those of the year before',
      group: 'Development',
    },
  ];
  /**
   * A hundred neighbours share each region: index 99 still falls in Region 1, index 100 begins
   * Region 2. With 50 headings that makes 5,050 rows.
   */
  protected readonly many: readonly SelectOption<number>[] = Array.from(
    { length: 5000 },
    (_, index) => ({
      value: index,
      label: `Place ${index + 1}`,
      group: `Region ${Math.floor(index / 100) + 1}`,
    }),
  );
}
