/*
 * Exports as `handler` what `standInStep` makes of the name 'VARIABLE_SET'.
 */
import { standInStep } from '../stand-in-step';

export const handler = standInStep('VARIABLE_SET');
