/*
 * Exports as `handler` what `standInStep` makes of the name 'HUMAN_APPROVAL'.
 */
import { standInStep } from '../stand-in-step';

export const handler = standInStep('HUMAN_APPROVAL');
