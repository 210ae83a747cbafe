/*
 * Keeps the fixed words and icons of the inbox in one place, keyed by category. The same category
 * ids serve as filter values and as keys of the counts in the inbox view. `all` has a card but no
 * section, since it stands for the others together.
 */
import type { IconName } from '../../kit/icon/icons';
import type { InboxCategory } from '../../services/inbox-lifecycle';

/** The cards at the top of the page. */
export const CARDS: readonly {
  readonly id: InboxCategory;
  readonly label: string;
  readonly icon: IconName;
}[] = [
  { id: 'all', label: 'All items', icon: 'bell' },
  { id: 'approvals', label: 'Approvals', icon: 'check-square' },
  { id: 'failures', label: 'Failed or blocked', icon: 'alert' },
  { id: 'mcp', label: 'MCP input', icon: 'plug' },
  { id: 'agents', label: 'Agent issues', icon: 'robot' },
  { id: 'credentials', label: 'Credentials', icon: 'key' },
];

export interface SectionTexts {
  readonly heading: string;
  readonly subline: string;
  /**
   * Takes the place of the subline when the section has no entries.
   */
  readonly empty: string;
}

/**
 * `satisfies` checks the keys and texts yet keeps the exact type, so `SECTIONS.approvals` is known
 * to exist. Annotating it with the `Partial` type would make each section possibly undefined.
 */
export const SECTIONS = {
  mcp: {
    heading: 'Remote MCP input required',
    subline:
      'Structured requests from authenticated MCP servers. Sensitive credentials cannot be requested here.',
    empty: 'No MCP server is waiting for input.',
  },
  approvals: {
    heading: 'Pending approvals',
    subline: 'Review workflow gates before execution continues.',
    empty: 'No workflow approvals are waiting.',
  },
  failures: {
    heading: 'Failed and blocked work',
    subline: 'Open a task to inspect recovery options and execution evidence.',
    empty: 'No failed or blocked tasks.',
  },
  agents: {
    heading: 'Agent health',
    subline: 'Provider errors and rate limits recorded during this session.',
    empty: 'No agent issues recorded.',
  },
  credentials: {
    heading: 'Credential lifecycle',
    subline: 'Managed OAuth connections that require reconnection or additional consent.',
    empty: 'No managed credentials need attention.',
  },
} satisfies Partial<Record<InboxCategory, SectionTexts>>;
