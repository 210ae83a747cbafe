import { Component } from '@angular/core';

import { CatalogBrowsingComponent } from './catalog-browsing';
import { CatalogItemsComponent } from './catalog-items';
import { CatalogPartDirective } from './catalog-part';
import { CatalogSourceComponent } from './catalog-source';

/** Where the items of a catalog field come from, and how they are shown. */
@Component({
  selector: 'qx-catalog-settings',
  imports: [CatalogBrowsingComponent, CatalogItemsComponent, CatalogSourceComponent],
  template: `
    <qx-catalog-source [field]="field()" />
    @if (source().type === 'inline') {
      <qx-catalog-items [field]="field()" />
    }
    <qx-catalog-browsing [field]="field()" />
  `,
  styles: `
    :host {
      display: grid;
      gap: var(--qx-space-4);
    }
  `,
})
export class CatalogSettingsComponent extends CatalogPartDirective {}
