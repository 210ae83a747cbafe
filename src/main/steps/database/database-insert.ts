import { standInStep } from '../stand-in-step';
import { databaseSummary } from './database-summary';

export const handler = standInStep('DATABASE_INSERT', databaseSummary);
