/*
 * Loads the items of a catalog from one of four sources: the configuration itself, a template
 * collection, a connector tool or a web address. `loadCatalog` picks the branch by the type of the
 * source and turns whatever is thrown there into a message, so callers read the result and need no
 * error handling. Each branch checks its settings before it calls the main process. The query
 * reaches only the web address; the other sources return the same list whatever is searched for.
 */
import { IPC } from '#shared/channels';
import type { CatalogSource } from '#shared/forms/catalog/catalog-config';
import type { CatalogItem } from '#shared/forms/catalog/catalog-item';
import type { CatalogQuery } from '#shared/forms/catalog/catalog-query';
import { ADDRESS_NOT_ALLOWED } from '#shared/records/http-action';
import { catalogItemsFrom, catalogRequestParams } from '#shared/forms/catalog/catalog-query';

import { failureText } from '../../../services/failure-text';
import { type IpcClient, IpcError } from '../../../services/ipc-client';

/**
 * Empty `items` do not imply a `message`: an inline source without items and a server search
 * without hits both come back without one.
 */
export interface LoadedCatalog {
  readonly items: readonly CatalogItem[];
  /** On all pages, where the source gives one page at a time. */
  readonly total?: number | undefined;
  /** Why there are no items. */
  readonly message?: string;
  /** The user can allow the address that stands here. */
  readonly toAllow?: string;
}

const none = (message: string): LoadedCatalog => ({ items: [], message });

/** The items of a catalog, wherever they come from. Never fails. */
export async function loadCatalog(
  ipc: IpcClient,
  source: CatalogSource,
  query: CatalogQuery,
  appId?: string,
): Promise<LoadedCatalog> {
  if (source.type === 'inline') return { items: source.items };
  const isTemplates = source.type === 'templates';
  try {
    // The `await` keeps a rejection inside this `try`; a bare `return` of the promise would let it
    // pass the `catch` and reach the caller.
    if (isTemplates) return await fromTemplates(ipc, source);
    return source.type === 'connector'
      ? await fromConnector(ipc, source)
      : await fromAddress(ipc, source, query, appId);
  } catch (error) {
    const thing = isTemplates ? 'these templates' : 'this catalog';
    // Only a refused address adds `toAllow`. In other cases the spread below gets a falsy value,
    // which adds no member.
    const isRefused = error instanceof IpcError && error.code === ADDRESS_NOT_ALLOWED;
    return {
      ...none(failureText(error, `Could not load ${thing}.`)),
      ...(isRefused && source.url && { toAllow: source.url.trim() }),
    };
  }
}

async function fromTemplates(ipc: IpcClient, source: CatalogSource): Promise<LoadedCatalog> {
  // A name of nothing but spaces trims to an empty string and counts as not selected.
  const collection = source.collection?.trim();
  if (!collection) return none('This field has no template collection selected yet.');
  const items = await ipc.invoke(IPC.apps.templateCollectionItems, { collection });
  if (items.length > 0) return { items };
  return none(
    `No templates in “${collection}” yet. Add templates to that collection under Templates, or choose another.`,
  );
}

async function fromConnector(ipc: IpcClient, source: CatalogSource): Promise<LoadedCatalog> {
  const connectorId = source.connectorId?.trim();
  const toolName = source.toolName?.trim();
  if (!connectorId || !toolName) {
    return none('This picker has no connector capability configured.');
  }
  const { data } = await ipc.invoke(IPC.apps.catalogItems, {
    connectorId,
    connectorName: source.connectorName,
    toolName,
    arguments: source.arguments ?? {},
  });
  const found = catalogItemsFrom(data, source);
  if (found.items.length > 0) return found;
  return none(
    'That capability returned no items. Check the path to the list, and the arguments it was given.',
  );
}

async function fromAddress(
  ipc: IpcClient,
  source: CatalogSource,
  query: CatalogQuery,
  appId: string | undefined,
): Promise<LoadedCatalog> {
  const url = source.url?.trim();
  if (!url) return none('This catalog has no source URL configured.');
  // Rows without a name are dropped, and " Accept " becomes "Accept". If two rows end up with the
  // same name, the later one wins in `Object.fromEntries`.
  const headers = source.headers
    .map(({ key, value }) => [key.trim(), value])
    .filter(([key]) => key);
  const { json } = await ipc.invoke(IPC.apps.httpRequest, {
    url,
    method: source.method,
    headers: Object.fromEntries(headers),
    params: catalogRequestParams(source, query),
    catalogOf: appId,
  });
  const found = catalogItemsFrom(json, source);
  // An empty answer to a search is no fault of the source.
  const isSearch = source.mode === 'server' && (query.search || query.category);
  if (found.items.length > 0 || isSearch) return found;
  return none(
    'The catalog endpoint returned no items. Check the source URL and the path to the list.',
  );
}
