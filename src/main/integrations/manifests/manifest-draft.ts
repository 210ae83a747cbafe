import type { ConnectorManifest } from '#shared/connectors/manifest/manifest-fields';
import type { ApiEndpoint } from '#shared/records/api-endpoint';

import { connectorCategoryService } from '../records/connector-category-service';

export interface DraftOperation extends Required<
  Pick<ApiEndpoint, 'name' | 'description' | 'method' | 'path' | 'bodyTemplate'>
> {
  /** Whatever names it at its source. */
  readonly id: string;
  readonly query: ApiEndpoint['params'];
  readonly headers: ApiEndpoint['headers'];
}

interface DraftSource {
  /** Names the connector, when it can: the draft's id is made of it. */
  readonly id: string;
  readonly fallbackId: string;
  readonly name: string;
  readonly description: string;
  readonly baseUrl: URL;
  readonly auth: ConnectorManifest['auth'];
  readonly operations: readonly DraftOperation[];
}

const MAX_OPERATIONS = 100;

/** The text of a manifest for its author to complete. Nothing about it is checked yet. */
export function draftManifest(source: DraftSource): string {
  const operations = withOwnIds(source.operations.slice(0, MAX_OPERATIONS));
  const draft = {
    manifestVersion: 1,
    id: `com.imported.${slugOf(source.id) || source.fallbackId}`,
    version: '1.0.0',
    name: source.name.slice(0, 120),
    publisher: { name: 'Your Company' },
    category: connectorCategoryService.defaultCategoryName(),
    description: source.description.slice(0, 2000),
    baseUrl: source.baseUrl.href.replace(/\/+$/, ''),
    permissions: {
      hosts: [source.baseUrl.hostname],
      methods: [...new Set(operations.map(({ method }) => method))],
    },
    auth: source.auth,
    lifecycle: { status: 'active' },
    advisories: [],
    operations,
  };
  return JSON.stringify(draft, null, 2);
}

/** Ids that a manifest takes: the position tells those apart that would be the same. */
function withOwnIds(operations: readonly DraftOperation[]): DraftOperation[] {
  const taken = new Set<string>();
  return operations.map(({ id: written, name, description, ...operation }, index) => {
    const position = index + 1;
    const slug = slugOf(written) || `operation-${position}`;
    let id = /^[a-z]/.test(slug) ? slug : `op-${slug}`;
    while (taken.has(id)) id += `-${position}`;
    taken.add(id);
    return {
      id,
      name: name.slice(0, 120) || id,
      description: description.slice(0, 1000),
      ...operation,
    };
  });
}

const slugOf = (text: string): string =>
  text
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '');
