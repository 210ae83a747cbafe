/*
 * Checks how dashboards are normalised on saving, linked through the drill-through actions of
 * their widgets, listed, copied and read when damaged. Links are not given as such: a test stores
 * dashboards whose actions name others, then reads the parents and children that follow from them.
 * The faked clock gives each stored dashboard its own time, which settles the order of listings.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { getRawDb } from '../client';
import { useTemporaryDatabase } from '../database.fixture';
import { dashboardRepo } from './dashboard-repo';

useTemporaryDatabase();

beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: 0 }));
afterEach(() => void vi.useRealTimers());

/** Stores a dashboard whose clicks lead to the given ones. */
function store(id: string, targets: string[] = [], more = {}) {
  // Moves the clock on before each write, so that a dashboard stored later is listed first.
  vi.advanceTimersByTime(1000);
  const actions = targets.map((target) => ({
    targetType: 'drill_through',
    targetDashboardId: target,
  }));
  return dashboardRepo.upsert({
    id,
    name: `Name of ${id}`,
    definition: { widgets: [{ actions }], ...more },
  });
}

test('a dashboard is stored normalised, and read back with its links', () => {
  // Of the three targets only 'b' shows up as a child: 'gone' is never stored and 'a' is the
  // dashboard itself. The tag 1 is dropped because it is not a text. Since 'b' is stored after
  // 'a', links must also work for targets that arrive later.
  const stored = store('a', ['b', 'gone', 'a'], { description: 'About A', tags: ['t', 1] });
  store('b');

  expect(dashboardRepo.get('a')).toMatchObject({
    ...stored,
    isDrillThroughTarget: false,
    parentDashboards: [],
    subDashboards: [{ id: 'b', name: 'Name of b' }],
  });
  expect(dashboardRepo.get('b')).toMatchObject({
    isDrillThroughTarget: true,
    parentDashboards: [{ id: 'a', name: 'Name of a' }],
  });
  // Being the target of 'a' keeps 'b' out of the dashboard list by default; the explicit setting
  // below overrides that.
  expect(dashboardRepo.list()).toMatchObject([
    { id: 'b', showInDashboardList: false, parentDashboardIds: ['a'], subDashboardIds: [] },
    {
      id: 'a',
      name: 'Name of a',
      description: 'About A',
      category: 'General',
      tags: ['t'],
      widgetCount: 1,
      sectionCount: 1,
      showInDashboardList: true,
      parentDashboardIds: [],
      subDashboardIds: ['b'],
    },
  ]);
  store('b', [], { showInDashboardList: true });
  expect(dashboardRepo.list()[0]).toMatchObject({ id: 'b', showInDashboardList: true });

  // The second call finds nothing left to delete and says so with false.
  expect([dashboardRepo.delete('a'), dashboardRepo.delete('a')]).toEqual([true, false]);
  expect(dashboardRepo.get('a')).toBeNull();
});

test('templates are listed on request, and become dashboards when saved without the mark', () => {
  const template = { id: 't', name: 'Template', category: 'Sales', definition: {} };
  dashboardRepo.upsert({ ...template, isTemplate: true, enabled: false });
  store('a', [], { description: 'Monthly REVENUE' });

  const ids = (options?: Parameters<typeof dashboardRepo.list>[0]) =>
    dashboardRepo.list(options).map(({ id }) => id);
  expect(ids()).toEqual(['a']);
  // 'All' stands for every category and is not matched as a name.
  expect(ids({ includeTemplates: true, category: 'All' })).toEqual(['a', 't']);
  expect(ids({ includeTemplates: true, category: 'Sales' })).toEqual(['t']);
  // The word occurs only in the description, in capitals, so the search covers descriptions and
  // ignores case.
  expect(ids({ search: 'revenue' })).toEqual(['a']);
  expect(ids({ search: 'none' })).toEqual([]);

  // Lacks both isTemplate and enabled. Neither is kept from the stored row: the mark goes, and the
  // disabled template becomes an enabled dashboard.
  dashboardRepo.upsert(template);
  expect(dashboardRepo.list({ search: 'template' })).toMatchObject([
    { isTemplate: false, enabled: true },
  ]);
});

test('a copy is a dashboard of its own', () => {
  store('a', ['b']);
  store('b');
  // Two stores and this step bring the clock to 3000, the number expected in the id of the copy.
  vi.advanceTimersByTime(1000);
  const copy = dashboardRepo.duplicate('a');
  expect(copy).toMatchObject({ name: 'Name of a (Copy)', createdAt: new Date().toISOString() });
  expect(copy?.id).toMatch(/^dash-3000-/);
  expect(copy).not.toHaveProperty('subDashboards');
  // The copy took over the action that leads to 'b', so 'b' now has both the original and the copy
  // as parents.
  expect(dashboardRepo.get('b')?.parentDashboards).toHaveLength(2);
  expect(dashboardRepo.duplicate('a', 'Mine')?.name).toBe('Mine');
  expect(dashboardRepo.duplicate('none')).toBeNull();
});

test('a damaged definition reads as an empty dashboard with the name of its row', () => {
  store('a', ['b']);
  // The name is changed along with the damage, to show that it is read from the row's own column.
  getRawDb().exec("UPDATE dashboards SET definition_json = '{', tags_json = '{', name = 'Renamed'");
  expect(dashboardRepo.get('a')).toMatchObject({ id: 'a', name: 'Renamed', widgets: [] });
  expect(dashboardRepo.list()).toMatchObject([{ name: 'Renamed', tags: [], widgetCount: 0 }]);
});
