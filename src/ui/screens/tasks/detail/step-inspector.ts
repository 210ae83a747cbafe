/*
 * Shows the inputs, outputs or logs of one step under tabs, with a button that copies the visible
 * text. A table says how to read each text from the step. From it and the chosen tab id a chain of
 * computed signals derives the tabs, the current one and its text, so a new step or another tab
 * updates everything shown.
 */
import { Component, computed, input, signal } from '@angular/core';

import type { TaskStepRecord } from '#shared/records/task';

import { attemptOf } from '../../../kit/activity/latest-attempt';
import { logLines } from '../../../kit/activity/timeline/step-texts';
import { statusText } from '../../../kit/badge/status-text';
import { prettyJson } from '../../../kit/result/pretty-json';
import { CopyButtonComponent } from '../../../kit/small/copy-button';
import { TabDirective, TabsDirective } from '../../../kit/tabs/tabs';

/** What a step was given, what it gave, and what it said meanwhile. */
const TABS = [
  {
    id: 'inputs',
    label: 'Inputs',
    // A step without inputs has null or undefined here, which becomes an empty string before it is
    // formatted.
    read: (step: TaskStepRecord) => prettyJson(step.stepInputs ?? ''),
  },
  {
    id: 'outputs',
    label: 'Outputs',
    read: (step: TaskStepRecord) => prettyJson(step.stepOutputs ?? ''),
  },
  { id: 'logs', label: 'Logs', read: (step: TaskStepRecord) => logLines(step).join('\n') },
] as const;

/** All texts of one step, with as much room as they need. */
@Component({
  selector: 'qx-step-inspector',
  imports: [CopyButtonComponent, TabDirective, TabsDirective],
  host: { role: 'region', 'aria-label': 'Step inspector' },
  template: `
    <header>
      <div>
        <h3>{{ step().stepName }}</h3>
        <p>{{ statusText(step().stepType) }} · attempt {{ attempt() }}</p>
      </div>
      <qx-copy-button [text]="text()" />
    </header>
    <div qxTabs aria-label="Texts of the step">
      @for (tab of tabs(); track tab.id) {
        <button
          [qxTab]="tab.id === current().id"
          [disabled]="!tab.text"
          (click)="chosen.set(tab.id)"
        >
          {{ tab.label }}
        </button>
      }
    </div>
    @if (text()) {
      <pre class="qx-output" tabindex="0" [attr.aria-label]="current().label">{{ text() }}</pre>
    } @else {
      <p class="empty">No {{ current().id }} captured for this step.</p>
    }
  `,
  styleUrl: './step-inspector.css',
})
export class StepInspectorComponent {
  readonly step = input.required<TaskStepRecord>();

  /**
   * Holds the id and not the tab, since the tab objects are built anew for each step. The choice
   * thus survives a change of step, even to one where that text is empty; the panel then says that
   * nothing was captured.
   */
  protected readonly chosen = signal<(typeof TABS)[number]['id']>('inputs');
  /**
   * A template reaches only members of its class, so the imported function needs a field.
   */
  protected readonly statusText = statusText;
  protected readonly attempt = computed(() => attemptOf(this.step()));
  /**
   * Reads all three texts at once, because each button needs to know whether its own is empty.
   * Choosing another tab does not read them again.
   */
  protected readonly tabs = computed(() =>
    TABS.map(({ id, label, read }) => ({ id, label, text: read(this.step()) })),
  );
  /**
   * The fallback satisfies the type of find. The chosen id comes from the same table, so a match
   * exists.
   */
  protected readonly current = computed(
    () => this.tabs().find(({ id }) => id === this.chosen()) ?? { id: '', label: '', text: '' },
  );
  protected readonly text = computed(() => this.current().text);
}
