import { databaseSummary } from './database-summary';
import { standInStep } from '../stand-in-step';

export const handler = standInStep('DATABASE_INSERT', databaseSummary);
