import { Component, input } from '@angular/core';

import type { AppFormField } from '#shared/records/app';

/** AWAITED: where the items of a catalog field come from, and how they are shown. */
@Component({ selector: 'qx-catalog-settings', template: '' })
export class CatalogSettingsComponent {
  readonly field = input.required<AppFormField>();
}
