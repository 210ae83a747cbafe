/*
 * Reads an API description from an address, lists its endpoints to tick, and emits the ticked ones
 * as partial entries for the parent to store. readSwagger fetches the document over IPC and
 * replaces the list; toggle keeps the selection; addSelectedSwaggerApis turns the selection into
 * entries. The selection holds the endpoint objects themselves, so it is only valid for the list
 * they came from.
 */
import { Component, computed, inject, input, linkedSignal, output, signal } from '@angular/core';

import { IPC } from '#shared/channels';

import { failureText } from '../../../../services/failure-text';
import { IpcClient } from '../../../../services/ipc-client';
import { IconComponent } from '../../../icon/icon';
import { IconButtonComponent } from '../../../icon/icon-button';
import { FieldErrorComponent } from '../../../small/field-error';
import type { ApiFieldEntry } from './api-services';
import { type SwaggerEndpoint, deriveServiceName, listSwaggerEndpoints } from './swagger-endpoints';

export interface ImportedApis {
  readonly service: string;
  readonly entries: readonly Partial<ApiFieldEntry>[];
}

/** Reads the description of an API, and hands over the endpoints that the user picks. */
@Component({
  selector: 'qx-api-import',
  imports: [FieldErrorComponent, IconButtonComponent, IconComponent],
  templateUrl: './api-import.html',
  styleUrl: './api-import.css',
})
export class ApiImportComponent {
  private readonly ipc = inject(IpcClient);
  readonly open = input(false);
  readonly locked = input(false);
  readonly closed = output();
  readonly picked = output<ImportedApis>();

  protected readonly swaggerUrl = signal('');
  protected readonly swaggerServiceName = signal('');
  protected readonly loadingSwagger = signal(false);
  /**
   * Goes back to empty whenever the panel opens or closes, so an old failure isn't shown again. It
   * can still be written like any signal.
   */
  protected readonly swaggerError = linkedSignal({ source: this.open, computation: () => '' });
  protected readonly swaggerEndpoints = signal<readonly SwaggerEndpoint[]>([]);
  private readonly selected = signal<ReadonlySet<SwaggerEndpoint>>(new Set());
  protected readonly selectedSwaggerCount = computed(() => this.selected().size);
  protected readonly canRead = computed(() => this.swaggerUrl().trim() !== '' && !this.locked());

  protected isSelected(endpoint: SwaggerEndpoint): boolean {
    return this.selected().has(endpoint);
  }

  protected toggle(endpoint: SwaggerEndpoint): void {
    // Builds a new set, since a signal that gets the same object back tells nobody of a change.
    // delete returns true if the endpoint was there, which means it was ticked and is now off;
    // otherwise it is added.
    this.selected.update((endpoints) => {
      const others = new Set(endpoints);
      return others.delete(endpoint) ? others : others.add(endpoint);
    });
  }

  protected async readSwagger(): Promise<void> {
    if (this.loadingSwagger() || !this.canRead()) return;
    this.swaggerError.set('');
    this.swaggerEndpoints.set([]);
    // Has to go together with the list: a new reading makes new objects, so old ones would still
    // be counted but match no endpoint in view.
    this.selected.set(new Set());
    this.loadingSwagger.set(true);
    try {
      const url = this.swaggerUrl().trim();
      if (!URL.canParse(url)) throw new Error('Enter the whole address, with https:// before it.');
      const document = await this.ipc.invoke(IPC.apps.readSwagger, { url });
      const endpoints = listSwaggerEndpoints(document);
      if (endpoints.length === 0) {
        throw new Error('No REST endpoints were found in this Swagger file.');
      }
      this.swaggerEndpoints.set(endpoints);
      // A name that is already there stays; only a blank one is derived from the document.
      if (!this.swaggerServiceName().trim()) {
        this.swaggerServiceName.set(deriveServiceName(document, url));
      }
    } catch (error) {
      this.swaggerError.set(failureText(error, 'Could not read Swagger.'));
    } finally {
      this.loadingSwagger.set(false);
    }
  }

  protected addSelectedSwaggerApis(): void {
    // Filters the list instead of reading the set, so the entries keep the order of the document,
    // not that of the ticks.
    const chosen = this.swaggerEndpoints().filter((endpoint) => this.isSelected(endpoint));
    if (chosen.length === 0) return;
    const swaggerSpec = this.swaggerUrl().trim();
    // With no name typed, the empty document leaves only the address to derive one from. details
    // is called here, so examples are worked out just for the chosen endpoints.
    this.picked.emit({
      service: this.swaggerServiceName().trim() || deriveServiceName({}, swaggerSpec),
      entries: chosen.map(({ apiName, path, method, details }) => ({
        swaggerSpec,
        apiName,
        path,
        method,
        ...details(),
      })),
    });
    // The list stays for another pick, but a second press doesn't add the same endpoints again.
    this.selected.set(new Set());
  }
}
