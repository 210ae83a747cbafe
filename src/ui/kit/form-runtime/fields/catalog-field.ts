/*
 * Connects a catalog picker to the form: it gets the value of this field and the shown values of
 * the session, and each pick is stored with set.
 */
import { Component, computed, inject } from '@angular/core';

import { CatalogRuntimeFieldComponent } from '../catalog/catalog-runtime-field';
import { FieldDirective } from '../field-control';
import { FormSession } from '../form-session';

/** One item of a catalog. In a workbench it stands in a column of its own. */
@Component({
  selector: 'qx-catalog-field',
  imports: [CatalogRuntimeFieldComponent],
  template: `
    <qx-catalog-runtime-field
      [field]="field()"
      [value]="value()"
      [values]="session.shownValues()"
      [disabled]="isLocked()"
      [presentation]="presentation()"
      (valueChange)="set($event)"
    />
  `,
})
export class CatalogFieldComponent extends FieldDirective {
  protected readonly session = inject(FormSession);
  /**
   * Compared by id; when the session has no workbench field, the id is undefined and the catalog
   * is drawn inline.
   */
  protected readonly presentation = computed(() =>
    this.session.workbenchField()?.id === this.field().id ? 'rail' : 'inline',
  );
}
