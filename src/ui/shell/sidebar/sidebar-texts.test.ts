/*
 * Checks the sidebar's wording without drawing the sidebar. The menu cases send favorites through
 * pinnedPages and menuWithout on the real navigation catalog, so a new order, label or section
 * there can change what they expect. The status cases are tables, in which each row is one call
 * with the text it must give.
 */
import type { SystemHealth } from '#shared/channels/metrics';
import type { UpdateState } from '#shared/records/update-state';

import type { CommandCenterEntry } from '../../kit/navigation/command-entry';
import { PRIMARY_NAV_ITEMS } from '../../kit/navigation/navigation-catalog';
import { menuWithout, pinnedPages } from './menu';
import { describeHealth, describeVersion } from './status-texts';

describe('the menu', () => {
  const menu = (...favorites: Pick<CommandCenterEntry, 'path' | 'kind'>[]) => {
    const entries = favorites.map((entry) => ({
      ...entry,
      id: entry.path,
      label: 'Entry',
      description: '',
      icon: 'dot',
    }));
    const items = menuWithout(pinnedPages(entries), PRIMARY_NAV_ITEMS);
    // Puts the section before the label only where an item carries one, so a single string shows
    // both the item and whether the heading stands on it.
    return items.map(({ label, section }) => (section ? `${section}: ${label}` : label));
  };

  it('hands the heading of a pinned page to the next one', () => {
    // With /home gone, Assistant comes first and takes over the Workspace heading, while Projects
    // behind it stays bare.
    const [first, second] = menu({ path: '/home', kind: 'navigation' });
    expect([first, second]).toEqual(['Workspace: Assistant', 'Projects']);
  });

  it('drops the heading of a section that is pinned as a whole', () => {
    const workspace = ['/home', '/assistant', '/projects', '/tasks', '/dashboards'];
    const pinned = workspace.map((path) => ({ path, kind: 'navigation' }) as const);
    expect(menu(...pinned)[0]).toBe('Building Blocks: Workflows');
  });

  it('keeps a page of which only one record is pinned', () => {
    // The path carries a query and the kind is not a page's, so Connectors must stay in the menu.
    expect(menu({ path: '/integrations?edit=I1', kind: 'integration' })).toContain('Connectors');
  });
});

describe('the status', () => {
  const up: SystemHealth = {
    database: 'up',
    scheduler: 'up',
    providers: 'up',
    workers: 'up',
    mcpServers: 'up',
  };

  // The third row holds a degraded and a down part at once, which pins down that the worse one
  // wins.
  it.each([
    [false, { ...up, database: 'down' }, 'offline'],
    [true, null, 'starting'],
    [true, { ...up, providers: 'degraded', workers: 'down' }, 'down'],
    [true, { ...up, providers: 'degraded' }, 'degraded'],
    [true, up, 'healthy'],
  ] as const)('online %s with %o is %s', (isOnline, health, label) => {
    expect(describeHealth(isOnline, health).label).toBe(label);
  });

  const versions = { version: '2.1', currentVersion: '2.0' };
  // In the manual row the update names 2.1, yet the running 2.0 is shown. The downloading row also
  // covers rounding, from 33.6 to 34.
  it.each<[UpdateState, string, string]>([
    [{ status: 'error', message: 'Busy.' }, 'Version', 'v2.0'],
    [{ status: 'manual', ...versions }, 'Version', 'v2.0'],
    [{ status: 'downloading', progress: 33.6, ...versions }, 'Downloading 34%', 'v2.0 -> v2.1'],
    [{ status: 'ready', version: '2.1', notes: [] }, 'Ready 2.1', 'Restart to install'],
  ])('%o reads %s, %s', (update, title, subtitle) => {
    expect(describeVersion(update, '2.0')).toMatchObject({ title, subtitle });
  });
});
