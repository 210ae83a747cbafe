/*
 * Exports a handler that carries its type and rejects when executed.
 */
import { standInStep } from '../stand-in-step';

export const handler = standInStep('LOOP_STEPS');
