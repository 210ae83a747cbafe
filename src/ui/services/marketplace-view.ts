import type { Params } from '@angular/router';

import type { MarketplaceItemType } from '#shared/records/marketplace';

/** Where to go on: the pieces of an address, as the router takes them. */
export interface RouterTarget {
  readonly commands: readonly string[];
  readonly queryParams?: Params;
}

const EDITORS = {
  APP: '/apps',
  TEMPLATE: '/apps/templates',
  WORKFLOW: '/workflows',
  DASHBOARD: '/dashboards',
} as const satisfies Partial<Record<MarketplaceItemType, string>>;

/** Leads to what was installed, and to the secrets of a workflow that lacks them. */
export function marketplaceInstallRoute(
  type: MarketplaceItemType,
  id: string | null | undefined,
  secretsConfigured = true,
): RouterTarget {
  if (!id) throw new Error('Marketplace installation did not return the installed resource.');
  if (type === 'CONNECTOR') return { commands: ['/integrations'], queryParams: { edit: id } };
  const commands = [EDITORS[type], id, 'edit'];
  return type === 'WORKFLOW' && !secretsConfigured
    ? { commands, queryParams: { tab: 'secrets' } }
    : { commands };
}

export type MarketplaceViewState = 'loading' | 'error' | 'filtered-empty' | 'empty' | 'content';

/** What a list of marketplace items shows. */
export function marketplaceViewState(list: {
  readonly loading: boolean;
  readonly loadFailed: boolean;
  readonly count: number;
  readonly hasFilters: boolean;
}): MarketplaceViewState {
  if (list.loading) return 'loading';
  if (list.loadFailed) return 'error';
  if (list.count > 0) return 'content';
  return list.hasFilters ? 'filtered-empty' : 'empty';
}
