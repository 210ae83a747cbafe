/*
 * Keeps a window's address and takes it back twice, to show which part of it survives a restart.
 */
import { expect, test } from 'vitest';

import { useTemporaryDataFolder } from '../core/data-folder.fixture';
import { ensureAppDirectories } from '../core/paths';
import { keepPage, takeKeptPage } from './page-after-restart';

useTemporaryDataFolder();
ensureAppDirectories();

test.each([
  ['/?theme=graphite&mode=dark#/account', '/account'],
  ['/#/tasks?tab=triggers', '/tasks?tab=triggers'],
  // The record belongs to whoever is leaving.
  ['/#/workflows/W1/edit?step=S1', '/workflows'],
  ['/', undefined],
  ['', undefined],
])('a restart on %j opens %j, once', (address, page) => {
  keepPage(address);
  expect(takeKeptPage()).toBe(page);
  // Where a page was kept, the first take deleted its file, so nothing carries over into the next
  // row either.
  expect(takeKeptPage()).toBeUndefined();
});
