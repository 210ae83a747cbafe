import type { DatabaseEngine } from '#shared/records/data-source';

import type { DatabaseDriver } from './engine';
import { mysql } from './mysql';
import { postgres } from './postgres';
import { sqlite } from './sqlite';

const DRIVERS: Partial<Record<DatabaseEngine, DatabaseDriver>> = { postgres, mysql, sqlite };

export function driverFor(engine: DatabaseEngine): DatabaseDriver {
  const driver = DRIVERS[engine];
  if (!driver) throw new Error(`Unsupported database engine "${engine}".`);
  return driver;
}
