import { humanizeFieldName } from '#shared/dashboards/field-name';
import type { FieldType, SchemaField, SourceData } from '#shared/dashboards/query-calls';

import { getRawDb } from '../../database/client';
import { TABLES } from '../../database/tables';
import type { Field } from '../../database/table';

/** The tables whose fields widgets know by the names of their records, such as "createdAt". */
const ENTITIES: Readonly<Record<string, string>> = {
  tasks: 'tasks',
  task_steps: 'task_steps',
  projects: 'projects',
  metrics: 'metrics',
  apps: 'app_definitions',
  app_definitions: 'app_definitions',
  schedules: 'schedules',
  audit_events: 'audit_events',
};

/** A table of Orvane's own. All others have their fields under the names of their columns. */
export function ownTable(entity: string): Extract<SourceData, { kind: 'table' }> {
  const table = tableOf(entity);
  if (!table) {
    throw new Error(
      `Orvane has no records named "${entity}". Choose others in this widget's data source.`,
    );
  }
  return {
    kind: 'table',
    filePath: getRawDb().filePath,
    table: table.name,
    askedAt: Date.now(),
    columns: table.fields.map((field) => ({
      key: keyOf(entity, field),
      column: field.column,
      isFlag: isRecordEntity(entity) && field.isFlag,
    })),
  };
}

/** The fields of such a table, whether or not it has records. None when there is no such table. */
export const internalTableFields = (entity: string): SchemaField[] =>
  (tableOf(entity)?.fields ?? []).map((field) => {
    const key = keyOf(entity, field);
    return { key, label: humanizeFieldName(key), dataType: dataTypeOf(field) };
  });

/** Whether a table is there for widgets. All others are read by those who know what is in them. */
export const isRecordEntity = (entity: string): boolean => Object.hasOwn(ENTITIES, entity);

const tableOf = (entity: string) =>
  TABLES.find(({ name }) => name === (isRecordEntity(entity) ? ENTITIES[entity] : entity));

const keyOf = (entity: string, { property, column }: Field) =>
  isRecordEntity(entity) ? property : column;

function dataTypeOf({ property, definition, isFlag }: Field): FieldType {
  if (isFlag) return 'boolean';
  if (/^(?:INTEGER|REAL)/.test(definition)) return 'number';
  return /(?:At|Date|Time|Timestamp|^date|^time|^timestamp)$/.test(property) ? 'date' : 'string';
}
