import type { IconName } from '../icon/icons';
import type { CommandCenterEntry } from '../navigation/command-entry';
import { PRIMARY_NAV_ITEMS, SECONDARY_NAV_ITEMS } from '../navigation/navigation-catalog';

interface Page {
  readonly path: string;
  readonly label: string;
  readonly description: string;
  readonly icon: IconName;
  readonly keywords?: string;
}

const pages: readonly Page[] = [
  ...PRIMARY_NAV_ITEMS.map(({ section = '', ...page }) => ({
    ...page,
    description: `Open ${page.label}`,
    keywords: section,
  })),
  ...SECONDARY_NAV_ITEMS.map((page) => ({
    ...page,
    description: 'Configure AI agents, models and local runtimes',
    keywords: 'ai models providers ollama setup',
  })),
  {
    path: '/settings',
    label: 'Settings',
    description: 'Configure Orvane Desktop',
    icon: 'settings',
  },
  {
    path: '/logs',
    label: 'System Logs',
    description: 'Inspect and export application logs',
    icon: 'logs',
  },
  {
    path: '/account',
    label: 'Account & Services',
    description: 'Manage account profile and cloud services',
    icon: 'user',
  },
  {
    path: '/marketplace',
    label: 'Marketplace',
    description: 'Explore Marketplace — Connectors, Workflows & Extensions',
    icon: 'store',
  },
  {
    path: '/webhooks',
    label: 'Triggers',
    description: 'Webhook and mailbox triggers that start a workflow',
    icon: 'zap',
    keywords: 'webhook email imap mailbox simulator mock payload events triggers',
  },
];

/** Every page of the application. */
export const STATIC_COMMAND_ENTRIES: readonly CommandCenterEntry[] = pages.map((page) => ({
  ...page,
  id: `navigation:${page.path}`,
  kind: 'navigation',
}));
