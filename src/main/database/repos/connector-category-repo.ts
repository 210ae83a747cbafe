import type { ConnectorCategory } from '#shared/records/app';

import { getDb, now, withTransaction } from '../client';
import { connectorCategories } from '../schema/apps';
import { apiIntegrations } from '../schema/integrations';
import { type RecordOf, table, text } from '../table';

const usedCategories = table('used_categories', { category: text('NOT NULL') });

/** Connectors are filed under the name of a category, so that names change in both places at once. */
export const connectorCategoryRepo = {
  /** Oldest first. */
  list: (): ConnectorCategory[] =>
    getDb()
      .list(connectorCategories, { order: ['createdAt asc', 'rowid asc'] })
      .map(toCategory),

  get: (id: string): ConnectorCategory | null => find({ id }),

  findByName: (name: string): ConnectorCategory | null => find({ name }),

  create(id: string, name: string, isDefault = false): ConnectorCategory {
    const time = now();
    return toCategory(
      getDb().insert(connectorCategories, {
        id,
        name,
        isDefault,
        createdAt: time,
        updatedAt: time,
      }),
    );
  },

  /** Renames the category, for its connectors too. */
  update(id: string, name: string): ConnectorCategory {
    const category = find({ id });
    if (!category) throw new Error('Category not found.');
    withTransaction(() => {
      getDb().update(connectorCategories, { id }, { name, updatedAt: now() });
      refile(category.name, name);
    });
    return { ...category, name };
  },

  /** Files its connectors under another name. */
  remove(id: string, refileUnder: string): void {
    const category = find({ id });
    if (!category) return;
    withTransaction(() => {
      refile(category.name, refileUnder);
      getDb().delete(connectorCategories, { id });
    });
  },

  /** Makes this category the default one, and no other. */
  setDefault: (id: string): void =>
    withTransaction(() => {
      const updatedAt = now();
      getDb().update(connectorCategories, {}, { isDefault: false, updatedAt });
      getDb().update(connectorCategories, { id }, { isDefault: true, updatedAt });
    }),

  /** The names that connectors are filed under, whether or not there is such a category. */
  usedCategoryNames(): string[] {
    const used = getDb().read(
      usedCategories,
      'SELECT category FROM api_integrations ORDER BY rowid',
    );
    return [...new Set(used.flatMap(({ category }) => category.trim() || []))];
  },
};

const refile = (from: string, to: string) =>
  getDb().update(apiIntegrations, { category: from }, { category: to });

function find(where: { id: string } | { name: string }): ConnectorCategory | null {
  const row = getDb().one(connectorCategories, where);
  return row && toCategory(row);
}

const toCategory = ({
  id,
  name,
  isDefault,
  createdAt,
}: RecordOf<typeof connectorCategories>): ConnectorCategory => ({ id, name, isDefault, createdAt });
