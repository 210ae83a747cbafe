/*
 * Edits where a catalog gets its items and offers what this computer has for that. Three resources
 * load collections, connectors and tools over IPC, and only while the source type needs them.
 * Their values pass with the stored source through the option builders, so a select shows both
 * what is available and what was chosen before. The setters write back through the base class,
 * which changes the source and so may start the next load.
 */
import { Component, computed, inject, resource, signal } from '@angular/core';
import { RouterLink } from '@angular/router';

import { IPC } from '#shared/channels';
import { sameCollection } from '#shared/forms/catalog/template-collections';

import { SelectComponent } from '../../../../../kit/select/select';
import { IpcClient } from '../../../../../services/ipc-client';
import { argumentsText, parseArguments } from './argument-text';
import {
  MAPPED_PARTS,
  MODES,
  QUERY_KEYS,
  SOURCE_TYPES,
  collectionOptions,
  connectorOptions,
  toolOptions,
} from './catalog-choices';
import { CatalogPartDirective } from './catalog-part';
import { SettingLineComponent } from './setting-line';

/** Where the items of a catalog come from, and how they are read. */
@Component({
  selector: 'qx-catalog-source',
  imports: [RouterLink, SelectComponent, SettingLineComponent],
  templateUrl: './catalog-source.html',
  styleUrl: './catalog-part.css',
})
export class CatalogSourceComponent extends CatalogPartDirective {
  private readonly ipc = inject(IpcClient);

  /** A new app has an address of its own once it is stored. */
  protected readonly currentUrl = computed(() => {
    const id = this.open.selectedId();
    // The id is encoded so that a slash in it does not split the address into more segments.
    return id === null ? '/apps/new' : `/apps/${encodeURIComponent(id)}/edit`;
  });
  protected readonly types = SOURCE_TYPES;
  protected readonly modes = MODES;
  protected readonly queryKeys = QUERY_KEYS;
  protected readonly mappedParts = MAPPED_PARTS;

  /**
   * Every edit yields a new source object. This computed passes on a change only when the type
   * itself differs, so editing another setting does not load the lists again.
   */
  private readonly type = computed(() => this.source().type);
  private readonly templateCollections = resource({
    // With undefined as params a resource stays idle and does not call its loader.
    params: () => (this.type() === 'templates' ? {} : undefined),
    loader: () => this.ipc.invoke(IPC.apps.templateCollections).catch(() => undefined),
  });
  private readonly connectors = resource({
    params: () => (this.type() === 'connector' ? {} : undefined),
    loader: async () => {
      // A failed call counts as a list not loaded, so the chosen connector is not marked as
      // missing.
      const all = await this.ipc.invoke(IPC.connectors.list).catch(() => undefined);
      return all?.filter(({ source }) => source !== 'workspace');
    },
  });
  private readonly connectorId = computed(() => this.source().connectorId);
  /**
   * Loads again when the connector changes. Only tools with read permission are offered. A failed
   * call gives an empty list here, so `hasNoTools` is true then as well, but not while loading.
   */
  private readonly tools = resource({
    params: () => (this.type() === 'connector' ? this.connectorId() : undefined),
    loader: async ({ params: connectorId }) => {
      const all = await this.ipc.invoke(IPC.connectors.tools, { connectorId }).catch(() => []);
      return all.filter(({ permission }) => permission === 'read');
    },
  });

  protected readonly collections = computed(() =>
    collectionOptions(this.templateCollections.value(), this.source().collection),
  );
  /** As this computer spells it. */
  protected readonly collection = computed(() => {
    // A stored name can match a listed one without being spelt the same. The select needs the
    // exact value of an option, so the option's own spelling is taken.
    const { collection = '' } = this.source();
    const found = this.collections().find(({ value }) => sameCollection(value, collection));
    return found?.value ?? '';
  });
  /**
   * Inside the arrow function the name means the imported builder, not this member.
   */
  protected readonly connectorOptions = computed(() =>
    connectorOptions(this.connectors.value(), this.source()),
  );
  protected readonly toolOptions = computed(() =>
    toolOptions(this.tools.value(), this.source().toolName),
  );
  protected readonly hasNoTools = computed(() => this.tools.value()?.length === 0);

  protected readonly argumentsText = computed(() => argumentsText(this.source().arguments));
  protected readonly isArgumentsWrong = signal(false);

  /** Another connector has other tools. Its name finds it on other computers. */
  protected setConnector(connectorId: string): void {
    // Choosing the same connector again must not clear its tool.
    if (connectorId === (this.connectorId() ?? '')) return;
    const connector = this.connectors.value()?.find(({ id }) => id === connectorId);
    this.updateSource({ connectorId, connectorName: connector?.name, toolName: undefined });
  }

  protected setArguments(text: string): void {
    const values = parseArguments(text);
    // Text that cannot be parsed only raises the flag; the arguments stored before stay.
    this.isArgumentsWrong.set(values === null);
    if (values) this.updateSource({ arguments: values });
  }

  protected setIn(member: 'map' | 'queryKeys', key: string, text: string): void {
    // Merges into the existing entries, so setting `page` leaves `search` as it is.
    this.updateSource({ [member]: { ...this.source()[member], [key]: text.trim() } });
  }
}
