/*
 * Edits the optional result panel settings of the open form. The template reads from the builder's
 * layout, and an input or checkbox change sends a single key back through a layout edit, so the
 * component holds no draft of its own. Both checkboxes show as ticked until the stored value is
 * exactly `false`, which makes an absent setting count as on.
 */
import { Component, computed, inject } from '@angular/core';

import type { FormResultPanel } from '#shared/forms/layout';

import { FormBuilder } from '../../form-builder';
import { OpenApp } from '../../open-app';

/** What stands beside a form that keeps its result in view. */
@Component({
  selector: 'qx-result-panel-fields',
  template: `
    <label class="qx-field">
      <span class="qx-label">Heading</span>
      <input
        #title
        class="qx-input"
        maxlength="80"
        placeholder="Result"
        [value]="panel().title ?? ''"
        (input)="updateResultPanel({ title: title.value })"
      />
    </label>
    <label class="qx-field">
      <span class="qx-label">Before the first run</span>
      <input
        #message
        class="qx-input"
        maxlength="300"
        placeholder="The result appears here."
        [value]="panel().emptyMessage ?? ''"
        (input)="updateResultPanel({ emptyMessage: message.value })"
      />
    </label>
    <label class="qx-choice">
      <input
        #copy
        type="checkbox"
        [checked]="panel().allowCopy !== false"
        (change)="updateResultPanel({ allowCopy: copy.checked })"
      />
      Offer a Copy button on the result
    </label>
    <label class="qx-choice">
      <input
        #keep
        type="checkbox"
        [checked]="panel().keepOpenOnRun !== false"
        (change)="updateResultPanel({ keepOpenOnRun: keep.checked })"
      />
      Keep the form open when a run starts — the answer lands here, not in the chat
    </label>
  `,
  styles: `
    :host {
      display: grid;
      grid-template-columns: repeat(2, minmax(0, 1fr));
      gap: var(--qx-space-3);
    }

    .qx-choice {
      grid-column: 1 / -1;
    }

    .qx-choice + .qx-choice {
      margin-top: calc(-1 * var(--qx-space-1));
    }
  `,
})
export class ResultPanelFieldsComponent {
  private readonly open = inject(OpenApp);
  private readonly builder = inject(FormBuilder);

  /**
   * A layout without a panel reads as an empty object, so displaying these fields does not add a
   * panel to the layout.
   */
  protected readonly panel = computed(() => this.builder.layout().resultPanel ?? {});

  /**
   * The first edit creates the panel and later ones merge into it: `{ title: 'Sum' }` followed by
   * `{ allowCopy: false }` leaves both keys. Emptying a text box stores an empty string and keeps
   * the key.
   */
  protected updateResultPanel(values: FormResultPanel): void {
    this.open.editLayout((layout) => void Object.assign((layout.resultPanel ??= {}), values));
  }
}
