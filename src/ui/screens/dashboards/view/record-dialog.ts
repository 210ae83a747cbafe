/*
 * Shows one record in two forms: a short list of its plain fields, and below it the whole record
 * as JSON, which can be copied. The opener passes title and record as dialog data. Both forms are
 * made once, when the dialog is created, so a later change to the record does not show.
 */
import { DIALOG_DATA, DialogRef } from '@angular/cdk/dialog';
import { Component, inject } from '@angular/core';

import { humanizeFieldName } from '#shared/dashboards/field-name';
import { type DataRecord, isBlank, isRecord, valueText } from '#shared/dashboards/record-value';

import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { CopyButtonComponent } from '../../../kit/small/copy-button';

/** More is easier to read below. */
const MOST_FIELDS = 12;

/** All that a widget's source knows about one record. */
@Component({
  selector: 'qx-record-dialog',
  imports: [CopyButtonComponent, IconButtonComponent],
  host: { class: 'qx-dialog' },
  template: `
    <header class="qx-dialog-header">
      <h2>{{ data.title }}</h2>
      <button qxIconButton="x" label="Close" [size]="16" (click)="dialog.close()"></button>
    </header>
    <div class="qx-dialog-body" tabindex="0">
      <dl>
        @for (field of fields; track field.name) {
          <dt>{{ field.name }}:</dt>
          <dd>{{ field.text }}</dd>
        }
      </dl>
      <h3>
        Full Event & Payload Object
        <qx-copy-button title="Copy JSON" [text]="json" />
      </h3>
      <pre class="qx-output">{{ json }}</pre>
    </div>
    <footer class="qx-dialog-footer">
      <button type="button" class="qx-button" cdkFocusInitial (click)="dialog.close()">
        Close
      </button>
    </footer>
  `,
  styles: `
    .qx-dialog-header h2 {
      flex: 1;
      min-width: 0;
      overflow-wrap: anywhere;
    }

    dl {
      display: grid;
      grid-template-columns: fit-content(12rem) minmax(0, 1fr);
      gap: var(--qx-space-1) var(--qx-space-4);
      margin: 0;
      font-size: var(--qx-type-control);
    }

    dt {
      color: var(--qx-text-muted);
    }

    dd {
      margin: 0;
      overflow-wrap: anywhere;
    }

    h3 {
      display: flex;
      align-items: center;
      justify-content: space-between;
      margin-block: var(--qx-space-4) var(--qx-space-2);
      font-size: var(--qx-type-control);
      font-weight: 600;
    }
  `,
})
export class RecordDialogComponent {
  /**
   * Has to stay above json and fields, which read it: class fields are set in the order they are
   * written.
   */
  protected readonly data = inject<{ title: string; record: DataRecord }>(DIALOG_DATA);
  protected readonly dialog = inject(DialogRef);

  /**
   * The text on the page and the copied text are the same, and include the blank and nested fields
   * that the list leaves out.
   */
  protected readonly json = JSON.stringify(this.data.record, null, 2);
  /**
   * Blank values and nested records go before the cut, so they use up none of the 12 places: of 20
   * fields with 5 blank and 3 nested, the other 12 are all listed.
   */
  protected readonly fields = Object.entries(this.data.record)
    .filter(([, value]) => !isBlank(value) && !isRecord(value))
    .slice(0, MOST_FIELDS)
    .map(([key, value]) => ({ name: humanizeFieldName(key), text: valueText(value) }));
}
