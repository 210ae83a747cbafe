/*
 * Exports as `handler` what `standInStep` makes of the name 'IMPLEMENTATION_PLAN'.
 */
import { standInStep } from '../stand-in-step';

export const handler = standInStep('IMPLEMENTATION_PLAN');
