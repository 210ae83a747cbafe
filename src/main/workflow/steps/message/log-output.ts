/*
 * Exports a handler that loads normally and fails once executed.
 */
import { standInStep } from '../stand-in-step';

export const handler = standInStep('LOG_OUTPUT');
