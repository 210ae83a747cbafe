import { flag, integer, storedTable, text } from '../table';

/** Each definition whole, and beside it the fields by which dashboards are listed. */
export const dashboards = storedTable('dashboards', 'dashboards', {
  id: text('PRIMARY KEY'),
  name: text('NOT NULL'),
  description: text("NOT NULL DEFAULT ''"),
  category: text("NOT NULL DEFAULT 'General'"),
  schemaVersion: integer('NOT NULL DEFAULT 1'),
  tagsJson: text("NOT NULL DEFAULT '[]'"),
  refreshInterval: integer('NOT NULL DEFAULT 0'),
  definitionJson: text('NOT NULL'),
  isTemplate: flag('NOT NULL DEFAULT 0'),
  enabled: flag('NOT NULL DEFAULT 1'),
  createdAt: text('NOT NULL'),
  updatedAt: text('NOT NULL'),
}).withIndexes({
  idx_dashboards_category: '(category)',
  idx_dashboards_updated_at: '(updated_at DESC)',
  idx_dashboards_enabled: '(enabled)',
});
