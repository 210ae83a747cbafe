import { Directive, computed, inject, input } from '@angular/core';

import { type CatalogConfig, normalizeCatalogConfig } from '#shared/forms/catalog/catalog-config';
import type { AppFormField } from '#shared/records/app';

import { OpenApp } from '../../open-app';

/**
 * Some of the settings of a catalog field. They are stored and shown complete and within their limits:
 * controls hand on what was entered once they are left, or nobody could type a 3 on the way to 320.
 */
@Directive()
export abstract class CatalogPartDirective {
  protected readonly open = inject(OpenApp);

  readonly field = input.required<AppFormField>();

  protected readonly config = computed(() => normalizeCatalogConfig(this.field().catalog));
  protected readonly source = computed(() => this.config().source);

  protected updateCatalog(values: { readonly [Key in keyof CatalogConfig]?: unknown }): void {
    this.open.editField(this.field().id, (field) => {
      const config = normalizeCatalogConfig(field.catalog);
      field.catalog = normalizeCatalogConfig({ ...config, ...values });
    });
  }

  protected updateSource(values: Partial<CatalogConfig['source']>): void {
    this.updateCatalog({ source: { ...this.source(), ...values } });
  }
}
