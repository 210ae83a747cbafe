/*
 * Builds what a model is sent when it is to design a database: a system message with the rules, a
 * user message with the engine, the present tables and the request, and a JSON schema for the
 * answer. The rules and the schema both take the column types from PORTABLE_COLUMN_TYPES, so they
 * cannot drift apart there. The shape shown in the rules is written by hand, so a property added
 * to the schema has to be added to it too.
 */
import { calendarDay } from '#shared/dashboards/date-value';
import type { AiChatMessage } from '#shared/ai/chat';
import type { DatabaseEngine, DatabaseTable } from '#shared/records/data-source';
import { PORTABLE_COLUMN_TYPES } from '#shared/records/database-design';

/**
 * A longer list is cut without a word to the model: of 75 tables, the first 60 in the given order
 * are described.
 */
const MAX_DESCRIBED_TABLES = 60;

const SHAPE =
  '{"summary":"...","tables":[{"name":"...","description":"...","columns":[{"name":"...","type":"...","nullable":true,"primaryKey":false,"autoIncrement":false,"references":{"table":"...","column":"id"},"description":"..."}]}],"sampleRows":{"table_name":[{"column_name":"value"}]}}';

/**
 * A function, because the last rule holds the current day. As a constant it would keep the day on
 * which the program started.
 */
const instructions = (): string =>
  [
    'You are a senior database designer inside Orvane. Design a relational schema for what the user describes.',
    `Answer ONLY with JSON in this shape: ${SHAPE}`,
    '',
    'Rules:',
    '- Table and column names are in lower snake_case. Table names are plural.',
    `- Column types are only: ${PORTABLE_COLUMN_TYPES.join(', ')}.`,
    '- Every table has an integer primary key "id" with autoIncrement true. Foreign keys are integer columns named after the referenced table in the singular with "_id", and reference its "id".',
    '- Model the real workflow: statuses and priorities are string columns whose allowed values stand in their description, created_at and updated_at are timestamps, due dates are dates.',
    '- Give 8 to 25 realistic sample rows for each table: dates as ISO text, booleans as true or false, explicit ids from 1, foreign keys that point at those ids. Vary them, so that charts by status, owner and date show something.',
    '- When an existing database is described, only add new tables, or new columns on existing tables. Never rename, drop or retype anything. Do not repeat existing columns unless the table is new. Give sample rows only for new tables.',
    `- Today is ${calendarDay(new Date())}. Most sample dates are of the last months, up to today.`,
  ].join('\n');

/**
 * The same two objects stand in several places of the schema, so changing one in place would
 * change it everywhere.
 */
const text = { type: 'string' };
const flag = { type: 'boolean' };

/**
 * Only what a design cannot do without is required; normalization fills in the rest, such as
 * nullable or a key. The properties of sampleRows are table names, unknown beforehand, so only the
 * form of their values is given.
 */
export const DATABASE_DESIGN_JSON_SCHEMA = {
  type: 'object',
  properties: {
    summary: text,
    tables: {
      type: 'array',
      items: {
        type: 'object',
        properties: {
          name: text,
          description: text,
          columns: {
            type: 'array',
            items: {
              type: 'object',
              properties: {
                name: text,
                type: { type: 'string', enum: PORTABLE_COLUMN_TYPES },
                nullable: flag,
                primaryKey: flag,
                autoIncrement: flag,
                references: {
                  type: 'object',
                  properties: { table: text, column: text },
                  required: ['table', 'column'],
                },
                description: text,
              },
              required: ['name', 'type'],
            },
          },
        },
        required: ['name', 'columns'],
      },
    },
    sampleRows: {
      type: 'object',
      additionalProperties: { type: 'array', items: { type: 'object' } },
    },
  },
  required: ['summary', 'tables'],
};

export function designMessages(
  engine: DatabaseEngine,
  existing: readonly DatabaseTable[],
  prompt: string,
): AiChatMessage[] {
  return [
    { role: 'system', content: instructions() },
    {
      role: 'user',
      content: `Database engine: ${engine}\nCurrent schema:\n${describe(existing)}\n\nRequest: ${prompt}`,
    },
  ];
}

function describe(tables: readonly DatabaseTable[]): string {
  if (tables.length === 0) return 'The database is empty.';
  return tables
    .slice(0, MAX_DESCRIBED_TABLES)
    .map(({ table, columns }) => {
      // A table reads like "- tasks (id integer PK, title text)". Nullability and references are
      // not passed on.
      const described = columns.map(
        ({ name, dataType, primaryKey }) => `${name} ${dataType}${primaryKey ? ' PK' : ''}`,
      );
      return `- ${table} (${described.join(', ')})`;
    })
    .join('\n');
}
