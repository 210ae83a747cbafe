/*
 * Maps each engine name to the driver that opens its sessions; the record type makes the compiler
 * reject an engine without an entry.
 */
import type { DatabaseEngine } from '#shared/records/data-source';

import type { DatabaseDriver } from './engine';
import { mssql } from './mssql';
import { mysql } from './mysql';
import { oracle } from './oracle';
import { postgres } from './postgres';
import { sqlite } from './sqlite';

const DRIVERS: Readonly<Record<DatabaseEngine, DatabaseDriver>> = {
  postgres,
  mysql,
  oracle,
  mssql,
  sqlite,
};

export const driverFor = (engine: DatabaseEngine): DatabaseDriver => DRIVERS[engine];
