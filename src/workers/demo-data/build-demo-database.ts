/*
 * Creates the schema, notes when and for which stamp the data was made, and then runs the
 * generators one after another. They share one random source and one moment, so equal moments give
 * equal rows.
 */
import type { DatabaseSync } from 'node:sqlite';

import { seedCrm } from './business/crm';
import { seedFinance } from './business/finance';
import { seedSaudiSales } from './business/sales';
import { seedSupport } from './business/support';
import { seedDelivery } from './engineering/delivery';
import { seedTeam } from './engineering/team';
import { insertInto } from './insert-into';
import { isoTime } from './local-time';
import { seedVision2030 } from './national-targets';
import { seedInfrastructure } from './operations/infrastructure';
import { seedLogs } from './operations/logs';
import { Rng } from './random';
import { SCHEMA } from './schema';

/**
 * Another seed gives other rows throughout.
 */
const SEED = 20260925;

/**
 * The moment is handed in, so that one build has a single idea of today.
 */
type Generator = (db: DatabaseSync, rng: Rng, now: Date) => void;

/** Each goes on with the random numbers where the one before it ended: the order makes the data. */
const GENERATORS: readonly Generator[] = [
  seedTeam,
  seedDelivery,
  seedSaudiSales,
  seedLogs,
  seedCrm,
  seedSupport,
  seedFinance,
  seedInfrastructure,
  seedVision2030,
];

/** Fills an empty database with sample data that lies around the moment. */
export function buildDemoDatabase(db: DatabaseSync, now: Date, stamp: string): void {
  db.exec(SCHEMA);
  const rng = new Rng(SEED);
  // One transaction holds the inserts; otherwise SQLite would commit each row by itself.
  db.exec('BEGIN');
  const insertMeta = insertInto(db, 'demo_meta');
  insertMeta({ key: 'stamp', value: stamp });
  insertMeta({ key: 'generated_at', value: isoTime(now) });
  insertMeta({
    key: 'description',
    value:
      'Sample data for the Orvane demo dashboards. Regenerated daily; dates are relative to today.',
  });
  for (const generate of GENERATORS) generate(db, rng, now);
  db.exec('COMMIT');
  // Comes last because the query planner's statistics are measured from the rows present.
  db.exec('ANALYZE');
}
