/*
 * Edits the list of services that is the value of the field. Each change, typed or imported,
 * builds a new list from services and stores it with set, from which the rows and both counts are
 * computed again. Row keys run beside the list by index, so a removal has to touch both.
 */
import { Component, computed, signal } from '@angular/core';

import { IconComponent } from '../../../icon/icon';
import { FieldDirective } from '../../field-control';
import { createRowFocus, createRowKeys, withKeys } from '../rows/row-keys';
import { ApiImportComponent, type ImportedApis } from './api-import';
import { ApiServiceComponent } from './api-service';
import { type ApiFieldService, servicesOf, withEntries } from './api-services';

/** A list of services and their APIs, typed or read from the description of an API. */
@Component({
  selector: 'qx-api-runtime-field',
  imports: [ApiImportComponent, ApiServiceComponent, IconComponent],
  host: { role: 'group', '[attr.aria-labelledby]': 'control().labelId' },
  templateUrl: './api-field.html',
  styleUrl: './api-field.css',
})
export class ApiRuntimeFieldComponent extends FieldDirective {
  private readonly focus = createRowFocus();

  protected readonly services = computed(() => servicesOf(this.value()));
  private readonly keys = createRowKeys(() => this.services().length);
  protected readonly rows = computed(() => withKeys(this.services(), this.keys()));
  protected readonly serviceCount = computed(() => this.services().length);
  protected readonly apiCount = computed(() =>
    this.services().reduce((count, { apis }) => count + apis.length, 0),
  );
  protected readonly importOpen = signal(false);

  protected toggleImport(): void {
    this.importOpen.update((isOpen) => !isOpen);
    this.focus(this.importOpen() ? '.address' : '.swagger');
  }

  protected addService(): void {
    this.set([...this.services(), { name: `service-${this.serviceCount() + 1}`, apis: [] }]);
    // Read after set, so the count already includes the new service and its index is one less:
    // with two services before, the third has index 2.
    this.focus(`[data-service="${this.serviceCount() - 1}"] .name`);
  }

  protected changeService(index: number, service: ApiFieldService): void {
    this.set(this.services().with(index, service));
  }

  protected removeService(index: number): void {
    // Takes out the key at the same index, so that the services after it keep their own keys
    // instead of moving to those of their neighbours.
    this.keys.set(this.keys().toSpliced(index, 1));
    this.set(this.services().toSpliced(index, 1));
    // Focus goes to the service before the removed one: removing index 2 leads to 1. Removing the
    // first leads to index 0, which is now the one that followed it.
    this.focus(`[data-service="${Math.max(0, index - 1)}"] .remove-service`);
  }

  protected addImported({ service, entries }: ImportedApis): void {
    // Adds to a service whose name differs only in case, so an import for "IBAN-Service" lands in
    // "iban-service".
    this.set(withEntries(this.services(), service, entries));
  }
}
