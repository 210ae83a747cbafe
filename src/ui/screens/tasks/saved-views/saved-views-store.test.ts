/*
 * Tests the store of saved views against the real localStorage: what it accepts when reading, and
 * that a failed write leaves its views as they were.
 */
import { TestBed } from '@angular/core/testing';

import { NO_FILTERS } from '../list/task-filters';
import { TaskSavedViewsStore } from './saved-views-store';

/**
 * Must equal the key the store uses, or the first test would prepare data that is not found.
 */
const KEY = 'orvane:tasks:saved-views:v1';
const time = '2027-01-01T00:00:00.000Z';
const stored = (id: string, name: string, more = {}) => ({
  id,
  name,
  filters: { status: 'FAILED', type: 'strange' },
  createdAt: time,
  updatedAt: time,
  ...more,
});

afterEach(() => localStorage.clear());

it('keeps what is a view, and mends its filters', () => {
  // Of these, "failed" repeats a name in another case, "yesterday" is no date and null is no view.
  // The first entry and View 0 to View 18 make up the 20.
  const views = [
    stored('1', 'Failed'),
    stored('2', 'failed'),
    stored('3', 'Dated', { createdAt: 'yesterday' }),
    null,
    ...Array.from({ length: 30 }, (_, index) => stored(`x${index}`, `View ${index}`)),
  ];
  localStorage.setItem(KEY, JSON.stringify(views));
  const store = TestBed.inject(TaskSavedViewsStore);
  expect(store.views()).toHaveLength(20);
  // The unknown type falls back to its open value, while the valid status is kept.
  expect(store.views()[0]?.filters).toEqual({ ...NO_FILTERS, status: 'FAILED' });
  expect(store.views()[1]?.name).toBe('View 0');
  expect(() => store.create('One more', NO_FILTERS)).toThrow('You can save up to 20 task views.');
});

it('changes views, and nothing when they cannot be stored', () => {
  const store = TestBed.inject(TaskSavedViewsStore);
  const { id } = store.create(' Mine ', { ...NO_FILTERS, search: 'a' });
  store.create('Other', NO_FILTERS);
  expect(() => store.rename(id, 'OTHER')).toThrow('already');
  expect(() => store.rename('gone', 'New')).toThrow('The saved task view no longer exists.');
  // A view may take its own name in another case, though not the name of another view.
  expect(store.rename(id, 'MINE').name).toBe('MINE');
  const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new Error('full');
  });
  expect(() => store.remove(id)).toThrow('local storage is unavailable');
  full.mockRestore();
  // Memory and storage still agree after the failed removal.
  expect(store.views().map(({ name }) => name)).toEqual(['MINE', 'Other']);
  expect(JSON.parse(localStorage.getItem(KEY) ?? '')).toEqual(store.views());
});
