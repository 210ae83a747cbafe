/*
 * Asks a model for a database design and returns it with a plan of what it would change. The
 * tables of the connection are read first, because the request, the check of references and the
 * plan all need the same list. The answer passes from JSON extraction through normalization to
 * planning, and an answer without JSON or without tables ends in an error worded for the user.
 */
import { messageOf } from '#shared/errors';
import type { DatabaseTable } from '#shared/records/data-source';
import type { DatabaseDesignPlan } from '#shared/records/database-design';
import { extractJson } from '#shared/text/extract-json';

import { createLogger } from '../../core/logger';
import { createAiGateway } from '../../providers/gateway/ai-gateway';
import { resolveGenerationProviders } from '../../providers/generation-providers';
import { databaseSourceService as sources } from '../database-source-service';
import { DATABASE_DESIGN_JSON_SCHEMA, designMessages } from './design-request';
import { normalizeDatabaseDesign } from './normalize-design';
import { planDatabaseDesign } from './plan-design';

const log = createLogger('database-design');

export interface DesignRequest {
  readonly prompt: string;
  /** Without one, the design is for a new SQLite database. */
  readonly connectionId?: string;
  readonly providerId?: string;
  readonly model?: string;
}

/** Has a model design tables for what the user describes. Nothing is changed. */
export async function proposeDatabaseDesign(
  { prompt: written, connectionId, providerId, model }: DesignRequest,
  signal?: AbortSignal,
): Promise<DatabaseDesignPlan> {
  const prompt = written.trim();
  if (!prompt) throw new Error('Describe what the database is for, or what to change.');
  // An id that finds no connection is treated like none: the design is for an empty SQLite
  // database.
  const connection = connectionId ? sources.find(connectionId) : undefined;
  const engine = connection?.engine ?? 'sqlite';
  const existing: readonly DatabaseTable[] = connection
    ? await sources.introspect(connection.id, signal)
    : [];
  const providers = resolveGenerationProviders(providerId, model, 'automation');
  const answer = await createAiGateway(providers, { signal }).chat(
    designMessages(engine, existing, prompt),
    [],
    undefined,
    true,
    DATABASE_DESIGN_JSON_SCHEMA,
  );
  // The existing tables are passed on so that new columns may refer to them.
  const design = normalizeDatabaseDesign(readAnswer(answer), existing);
  // Also reached when tables were proposed but none had a usable name.
  if (design.tables.length === 0) {
    throw new Error(
      'The agent proposed no tables. Describe what the database should hold — for example the records, their fields and how they relate.',
    );
  }
  return {
    design,
    ...planDatabaseDesign(design, existing, engine),
    ...(connection && { connection }),
  };
}

function readAnswer(answer: string): unknown {
  try {
    return extractJson(answer);
  } catch (error) {
    // The technical reason goes to the log and into the cause; the message itself tells the user
    // what to do.
    log.info('A model gave no database design', { reason: messageOf(error) });
    throw new Error(
      'The agent did not return a usable database design. Try again, or describe the tables you need more concretely.',
      { cause: error },
    );
  }
}
