/*
 * These tests pin down how addresses are matched to navigation entries, and how
 * NavigationPreferencesService keeps its pinned and recent entries. The path tests are tables of
 * plain inputs and results. The service tests put a list into localStorage first, then inject the
 * service, call it, and compare its signals and the stored JSON with lists built by the same
 * helpers. Storage is cleared before each test, so no list leaks into the next.
 */
import { TestBed } from '@angular/core/testing';

import type { CommandCenterEntry } from './command-entry';
import { isNavItemActive, isWorkspaceRoute, normalizeNavPath } from './navigation-catalog';
import { NavigationPreferencesService } from './navigation-preferences';

describe('paths', () => {
  it.each([
    ['', '/'],
    ['#top', '/'],
    ['tasks', '/tasks'],
    ['/tasks/?view=mine', '/tasks'],
  ])('%j is the path %s', (url, path) => {
    expect(normalizeNavPath(url)).toBe(path);
  });

  // A match must end at a segment, so /tasks covers /tasks/TK1/history but not /tasks-archive.
  // /apps stays inactive on /apps/templates, which has an entry of its own, though it is active on
  // /apps/AP1/edit.
  it.each([
    ['/tasks', '/tasks?view=mine', true],
    ['/tasks', '/tasks/TK1/history', true],
    ['/tasks', '/tasks-archive', false],
    ['/apps', '/apps/AP1/edit', true],
    ['/apps', '/apps/templates', false],
    ['/apps/templates', '/apps/templates/AT1/edit', true],
  ])('%s at %s is active: %s', (entry, url, active) => {
    expect(isNavItemActive(entry, url)).toBe(active);
  });

  it('tells workspaces by a whole segment', () => {
    expect(isWorkspaceRoute('/projects/P1/workspace/TK2?x=1')).toBe(true);
    expect(isWorkspaceRoute('/tasks/workspaces')).toBe(false);
  });
});

describe('NavigationPreferencesService', () => {
  // The change is spread last, so it can replace a default field, even with a value that the
  // service has to refuse.
  const entry = (name: string, change: object = {}): CommandCenterEntry => ({
    id: `task:${name}`,
    label: name,
    description: '',
    path: `/tasks/${name}`,
    icon: 'tasks',
    kind: 'task',
    ...change,
  });
  const many = (count: number) => Array.from({ length: count }, (_, index) => entry(`T${index}`));
  const key = 'orvane:navigation:favorites:v1';
  // Storage is filled before the injection, so a service that reads it while being created finds
  // the list.
  const start = (stored: unknown = []) => {
    localStorage.setItem(key, JSON.stringify(stored));
    return TestBed.inject(NavigationPreferencesService);
  };
  const ids = (entries: readonly CommandCenterEntry[]) => entries.map(({ id }) => id);

  beforeEach(() => localStorage.clear());

  it('reads what is sound, once each, up to the limit', () => {
    const broken = [
      { path: '//elsewhere.example' },
      { path: '/tasks\n' },
      { kind: 'page' },
      { label: 'x'.repeat(241) },
    ].map((change, index) => entry(`B${index}`, change));
    // T0 comes twice here: the copy labelled First and the one from many(30). The first copy wins,
    // and after the five unusable items are left out the list stops at T19.
    const stored = [...broken, null, entry('T0', { label: 'First' }), ...many(30)];
    const { favorites } = start(stored);
    expect(favorites()).toHaveLength(20);
    expect(favorites()[0]?.label).toBe('First');
    expect(ids(favorites())).toEqual(ids(many(20)));
  });

  it('pins to the front, drops the oldest and remembers it', () => {
    const preferences = start(many(20));
    preferences.toggleFavorite(entry('new'));
    // Twenty are pinned already, so the new one pushes out T19 and leaves T0 to T18 behind it.
    expect(ids(preferences.favorites())).toEqual(ids([entry('new'), ...many(19)]));
    preferences.toggleFavorite(entry('T3'));
    expect(preferences.isFavorite('task:T3')).toBe(false);
    expect(JSON.parse(localStorage.getItem(key) ?? '')).toEqual(preferences.favorites());
  });

  it('pins and remembers a task whose description is a long prompt', () => {
    const preferences = start();
    // Eleven characters a hundred times make 1100, of which 500 are stored. The long text must not
    // get the entry refused.
    const task = entry('T1', { description: 'Sort them. '.repeat(100) });
    preferences.toggleFavorite(task);
    preferences.recordRecent(task);
    expect(ids([...preferences.favorites(), ...preferences.recents()])).toEqual([task.id, task.id]);
    expect(JSON.parse(localStorage.getItem(key) ?? '')[0].description).toHaveLength(500);
  });

  it('shows a pinned record under its new name, in its place', () => {
    const preferences = start(many(3));
    // T1 is pinned and takes its new label in second place. T9 is not pinned, and refreshing must
    // not add it.
    preferences.refreshFavorites([entry('T1', { label: 'Renamed' }), entry('T9')]);
    const labels = preferences.favorites().map(({ label }) => label);
    expect(labels).toEqual([many(3)[0]?.label, 'Renamed', many(3)[2]?.label]);
  });

  it('leaves the list alone for what is not in it or cannot be in it', () => {
    const preferences = start();
    // The key that start wrote is taken away, so the null at the end proves that neither call
    // wrote the list again.
    localStorage.removeItem(key);
    expect(preferences.removeFavorite('task:T1')).toBe(false);
    preferences.toggleFavorite(entry('T1', { label: '' }));
    expect(localStorage.getItem(key)).toBeNull();
  });

  it('moves an entry that is opened again to the front', () => {
    const preferences = start();
    // Thirteen entries exceed the limit of twelve, so T0 falls out. Opening T5 again moves it to
    // the front without a second copy and without pushing out T1.
    for (const recent of [...many(13), entry('T5')]) preferences.recordRecent(recent);
    expect(ids(preferences.recents())).toEqual(
      ids([5, 12, 11, 10, 9, 8, 7, 6, 4, 3, 2, 1].map((index) => entry(`T${index}`))),
    );
  });
});
