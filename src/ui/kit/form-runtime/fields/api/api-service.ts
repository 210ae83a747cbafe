/*
 * Shows one service and turns each change to its name or its APIs into a whole new service,
 * emitted through serviceChange. Nothing is stored here but the row keys: the parent keeps the
 * service and hands it back through the input.
 */
import { Component, computed, input, output } from '@angular/core';

import { IconComponent } from '../../../icon/icon';
import { IconButtonComponent } from '../../../icon/icon-button';
import { createRowFocus, createRowKeys, withKeys } from '../rows/row-keys';
import { ApiEntryComponent } from './api-entry';
import { type ApiFieldEntry, type ApiFieldService, newApiEntry } from './api-services';

/** A service with its APIs. */
@Component({
  selector: 'qx-api-service',
  imports: [ApiEntryComponent, IconButtonComponent, IconComponent],
  host: { role: 'group', '[attr.aria-label]': "service().name || 'Service'" },
  templateUrl: './api-service.html',
  styleUrl: './api-service.css',
})
export class ApiServiceComponent {
  readonly service = input.required<ApiFieldService>();
  readonly locked = input(false);
  readonly serviceChange = output<ApiFieldService>();
  readonly remove = output();

  private readonly focus = createRowFocus();
  protected readonly apis = computed(() => this.service().apis);
  private readonly keys = createRowKeys(() => this.apis().length);
  protected readonly rows = computed(() => withKeys(this.apis(), this.keys()));

  protected rename(name: string): void {
    this.serviceChange.emit({ ...this.service(), name });
  }

  protected addApi(): void {
    this.changeApis([...this.apis(), newApiEntry(this.service().name)]);
    // The input still holds the old list, as it only changes when Angular next updates the
    // parent's bindings. The old length is therefore the index of the new API: with two before, it
    // is 2.
    this.focus(`[data-api="${this.apis().length}"] .name`);
  }

  protected changeApi(index: number, entry: ApiFieldEntry): void {
    this.changeApis(this.apis().with(index, entry));
  }

  protected removeApi(index: number): void {
    // The key goes with its API, so that the ones after it keep theirs.
    this.keys.set(this.keys().toSpliced(index, 1));
    this.changeApis(this.apis().toSpliced(index, 1));
    this.focus(`[data-api="${Math.max(0, index - 1)}"] .remove`);
  }

  private changeApis(apis: readonly ApiFieldEntry[]): void {
    this.serviceChange.emit({ ...this.service(), apis });
  }
}
