import type { AppCategory } from '#shared/records/app';

import { Id } from '../core/ids';
import { appCategoryRepo } from '../database/repos/app-category-repo';

const MAX_NAME_LENGTH = 40;

/** The groups into which users sort their apps. */
export const appCategoryService = {
  list: appCategoryRepo.list,
  create: (name: string): AppCategory =>
    appCategoryRepo.create(Id.appCategory(), checkedName(name)),
  rename: (id: string, name: string): AppCategory =>
    appCategoryRepo.update(id, checkedName(name, id)),
  remove: appCategoryRepo.remove,
};

function checkedName(given: string, ownId?: string): string {
  const name = given.trim();
  if (!name) throw new Error('Category name cannot be empty.');
  if (name.length > MAX_NAME_LENGTH) {
    throw new Error(`Category name must be ${MAX_NAME_LENGTH} characters or less.`);
  }
  const comparable = (text: string) => text.trim().toLowerCase();
  const isTaken = appCategoryRepo
    .list()
    .some((other) => other.id !== ownId && comparable(other.name) === comparable(name));
  if (isTaken) throw new Error(`Category "${name}" already exists.`);
  return name;
}
