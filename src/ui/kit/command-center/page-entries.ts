/*
 * Builds the fixed list of pages that the command center can go to. Items of two navigation
 * catalogs come first, then rows written out here, some of which lead to a single tab or setting.
 * When the module loads, the rows are turned into entries once, with the path as both address and
 * identity. The entry objects then stay the same, which lets the ranking keep their prepared texts
 * between key presses.
 */
import type { IconName } from '../icon/icons';
import type { CommandCenterEntry } from '../navigation/command-entry';
import { PRIMARY_NAV_ITEMS, SECONDARY_NAV_ITEMS } from '../navigation/navigation-catalog';

/**
 * A row before it becomes an entry. The id and the kind are left out, as they are added to all
 * rows alike at the end.
 */
interface Page {
  /**
   * May carry a query, which counts for the identity: `/settings` and `/settings?tab=workers` are
   * two entries. Two rows with the same path would get the same id, and the command center would
   * show only the later one.
   */
  readonly path: string;
  readonly label: string;
  /**
   * Searched as well as the label, so its wording affects what is found.
   */
  readonly description: string;
  readonly icon: IconName;
  /**
   * More words to find the page by. A word found only here or in the description earns 10 points,
   * one in the label 40 to 120. So `fleet` finds "Workers" with 10 points, `work` with 70 as the
   * start of a word, and `workers` with 120.
   */
  readonly keywords?: string;
}

/**
 * The order counts when nothing is typed, as entries are then shown unsorted up to the limit.
 * `section` is taken out of the primary items and becomes their keywords. The secondary items all
 * get one description and one set of keywords, so these have to suit whatever is added to that
 * catalog.
 */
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
    path: '/settings?tab=workers',
    label: 'Workers',
    description: 'How many tasks run at once, and where',
    icon: 'monitor',
    keywords: 'worker fleet pools capacity concurrency queue',
  },
  {
    path: '/settings?tab=security',
    label: 'Security',
    description: 'What models, hosts and steps are allowed, and what was done',
    icon: 'shield',
    keywords: 'governance policy decisions audit trail',
  },
  {
    path: '/settings?tab=backups',
    label: 'Backups',
    description: 'Restore points, and bundles to take along',
    icon: 'history',
    keywords: 'backup restore point export import bundle archive',
  },
  {
    path: '/settings?tab=general&setting=updates',
    label: 'Check for Updates',
    description: 'See whether there is a newer Orvane',
    icon: 'download',
    keywords: 'desktop update version upgrade release install',
  },
  {
    path: '/settings?tab=general&setting=remoteApprovals',
    label: 'Remote Approvals',
    description: 'Answer your runs from anywhere',
    icon: 'phone',
    keywords: 'phone mail link approve away',
  },
  {
    path: '/workflows/notification-channels',
    label: 'Notification Channels',
    description: 'Where workflows send their messages',
    icon: 'bell',
    keywords: 'notifications smtp email mail server slack webhook chat',
  },
  {
    path: '/inbox',
    label: 'Inbox',
    description: 'Approvals, questions and news of your runs',
    icon: 'bell',
    keywords: 'notifications unread messages alerts',
  },
  {
    path: '/support',
    label: 'Support',
    description: 'Raise and track support tickets',
    icon: 'ticket',
    keywords: 'help bug report feature request contact',
  },
  {
    path: '/analytics',
    label: 'Analytics',
    description: 'What your tasks did, and what they cost',
    icon: 'analytics',
    keywords: 'statistics usage costs budget trends reports',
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
    keywords: 'sign in sign out login log out profile auto sync clear data delete',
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
    keywords:
      'webhook email imap mailbox simulator mock payload events triggers relay tunnel public access',
  },
];

/** Every page of the application. */
export const STATIC_COMMAND_ENTRIES: readonly CommandCenterEntry[] = pages.map((page) => ({
  ...page,
  id: `navigation:${page.path}`,
  kind: 'navigation',
}));
