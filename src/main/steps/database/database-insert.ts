/*
 * Binds the shared database step to inserts under its own step type.
 */
import { databaseHandler } from './run-database-step';

export const handler = databaseHandler('DATABASE_INSERT', 'insert');
