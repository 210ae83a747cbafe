import { MINUTE, answers, commandGroup, eventGroup, takes } from '#shared/commands/declare';
import { z } from '#shared/commands/schema-language';
import {
  DATABASE_ENGINES,
  DATABASE_TLS_MODES,
  type DatabaseConnection,
  type DatabaseQueryResult,
  type DatabaseTable,
  type DatabaseTest,
} from '#shared/records/data-source';
import type { DatabaseDesignPlan, DatabaseDesignResult } from '#shared/records/database-design';

export const events = eventGroup({});

/** Saved connections to outside databases and AI database design. */
export const commands = commandGroup('dataSources', {
  list: {},
  get: {},
  upsert: {},
  remove: {},
  // To connect and to answer takes the server up to half a minute each.
  test: { callsPerMinute: 20, timeLimit: 2 * MINUTE },
  query: { callsPerMinute: 60, timeLimit: 2 * MINUTE },
  introspect: { callsPerMinute: 20, timeLimit: 2 * MINUTE },
  pickFile: { timeLimit: 30 * MINUTE },
  pickSaveFile: { timeLimit: 30 * MINUTE },
  createSqlite: {},
  // A model on the user's own machine takes its time.
  designGenerate: { needs: 'agent', timeLimit: 10 * MINUTE },
  designApply: { timeLimit: 10 * MINUTE },
});

const identitySchema = () => z.object({ id: z.string() });

const connectionSchema = () =>
  z.object({
    id: z.string().optional(),
    name: z.string().min(1).max(120),
    engine: z.enum(DATABASE_ENGINES),
    host: z.string().max(255).optional(),
    port: z.number().int().min(1).max(65_535).optional(),
    database: z.string().max(255).optional(),
    username: z.string().max(255).optional(),
    password: z.string().max(1000).optional(),
    sslMode: z.enum(DATABASE_TLS_MODES).optional(),
    filePath: z.string().max(4096).optional(),
    readOnly: z.boolean().optional(),
  });

export const contracts = () => ({
  list: answers<readonly DatabaseConnection[]>(),
  get: takes(identitySchema).answers<DatabaseConnection | null>(),
  upsert: takes(connectionSchema).answers<DatabaseConnection>(),
  remove: takes(identitySchema).answers<{ readonly id: string }>(),
  /** Tests a saved connection, or one that is not saved yet. */
  test: takes(() =>
    z.object({ id: z.string().optional(), config: connectionSchema().optional() }),
  ).answers<DatabaseTest>(),
  query: takes(() =>
    z.object({ connectionId: z.string().min(1), sql: z.string().min(1).max(20_000) }),
  ).answers<DatabaseQueryResult>(),
  introspect: takes(() => z.object({ connectionId: z.string().min(1) })).answers<
    readonly DatabaseTable[]
  >(),
  pickFile: answers<{ readonly path: string | null }>(),
  pickSaveFile: takes(() => z.object({ name: z.string().max(120).optional() })).answers<{
    readonly path: string | null;
  }>(),
  /** Creates an empty database, and a connection that may change it. */
  createSqlite: takes(() =>
    z.object({ name: z.string().min(1).max(120), filePath: z.string().max(4096).optional() }),
  ).answers<DatabaseConnection>(),
  /** Has a model design tables, for a new SQLite database or for that of a connection. */
  designGenerate: takes(() =>
    z.object({
      prompt: z.string().min(1).max(8000),
      connectionId: z.string().max(200).optional(),
      providerId: z.string().optional(),
      model: z.string().optional(),
    }),
  ).answers<DatabaseDesignPlan>(),
  /** Adds what a design has and the database lacks. */
  designApply: takes(() =>
    z.object({ connectionId: z.string().min(1), design: z.record(z.string(), z.unknown()) }),
  ).answers<DatabaseDesignResult>(),
});
