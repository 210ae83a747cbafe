/*
 * Stores the categories that apps are filed under and returns them without their change time. An
 * app refers to a category by id, so a rename touches one row, while a removal must change the
 * apps as well.
 */
import type { AppCategory } from '#shared/records/app';

import { getDb, now, withTransaction } from '../client';
import { appCategories, appDefinitions } from '../schema/apps';
import type { RecordOf } from '../table';

export const appCategoryRepo = {
  /** Oldest first. */
  list: (): AppCategory[] =>
    getDb()
      .list(appCategories, { order: ['createdAt asc', 'rowid asc'] })
      .map(toCategory),

  get(id: string): AppCategory | null {
    const row = getDb().one(appCategories, { id });
    return row && toCategory(row);
  },

  create(id: string, name: string): AppCategory {
    const time = now();
    return toCategory(
      getDb().insert(appCategories, { id, name, createdAt: time, updatedAt: time }),
    );
  },

  update(id: string, name: string): AppCategory {
    // An unknown id is not noticed here; the read that follows finds no row and throws.
    getDb().update(appCategories, { id }, { name, updatedAt: now() });
    const category = appCategoryRepo.get(id);
    if (!category) throw new Error('Category not found.');
    return category;
  },

  /** Its apps stay, without a category. */
  remove: (id: string): void =>
    withTransaction(() => {
      // Shares a transaction with the delete, so no app keeps the id of a category that is gone.
      getDb().update(appDefinitions, { category: id }, { category: null });
      getDb().delete(appCategories, { id });
    }),
};

const toCategory = ({ id, name, createdAt }: RecordOf<typeof appCategories>): AppCategory => ({
  id,
  name,
  createdAt,
});
