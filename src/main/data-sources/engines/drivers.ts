import type { DatabaseEngine } from '#shared/records/data-source';

import type { DatabaseDriver } from './engine';

const DRIVERS: Partial<Record<DatabaseEngine, DatabaseDriver>> = {};

export function driverFor(engine: DatabaseEngine): DatabaseDriver {
  const driver = DRIVERS[engine];
  if (!driver) throw new Error(`Unsupported database engine "${engine}".`);
  return driver;
}
