/*
 * Checks the order, the limit and the clearing of the recent folders against a temporary database.
 */
import { expect, it } from 'vitest';

import { useTemporaryDatabase } from '../database/database.fixture';
import { settingsRepo } from '../database/repos/settings-repo';
import { folderService, rememberFolder } from './folder-service';

useTemporaryDatabase();

const paths = () => folderService.recent().map(({ path }) => path);

it('lists the last twelve folders, each once, the newest first', () => {
  // This value is no JSON, and the list must then read as empty.
  settingsRepo.set('recent.projectFolders', 'damaged');
  expect(paths()).toEqual([]);
  for (let number = 1; number <= 13; number++) rememberFolder(`/w/${number}`);
  rememberFolder(' ');
  rememberFolder('/w/5');
  // The thirteenth folder pushed out "/w/1", the blank path was ignored, and "/w/5" moved to the
  // front without a second entry.
  expect(paths()).toEqual([5, 13, 12, 11, 10, 9, 8, 7, 6, 4, 3, 2].map((name) => `/w/${name}`));
  expect(folderService.forget('/w/5')).toHaveLength(11);
  expect(folderService.clearRecents()).toEqual([]);
  expect(paths()).toEqual([]);
});
