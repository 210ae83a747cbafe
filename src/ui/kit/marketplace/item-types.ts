import type { MarketplaceItemType } from '#shared/records/marketplace';

import type { IconName } from '../icon/icons';

interface ItemTypeLook {
  /** One of them, within a sentence. */
  readonly singular: string;
  readonly plural: string;
  readonly icon: IconName;
}

/** What the marketplace offers, in the order in which it is shown. */
export const ITEM_TYPES: Readonly<Record<MarketplaceItemType, ItemTypeLook>> = {
  TEMPLATE: { singular: 'template', plural: 'Templates', icon: 'file' },
  APP: { singular: 'app', plural: 'Apps', icon: 'apps' },
  WORKFLOW: { singular: 'workflow', plural: 'Workflows', icon: 'workflow' },
  CONNECTOR: { singular: 'connector', plural: 'Connectors', icon: 'puzzle' },
  DASHBOARD: { singular: 'dashboard', plural: 'Dashboards', icon: 'dashboard' },
};

/** The type as a heading has it: "Template". */
export const typeName = (type: MarketplaceItemType): string =>
  type.charAt(0) + type.slice(1).toLowerCase();
