/*
 * Exports as `handler` what `standInStep` makes of the name 'AGENTIC_CODING'.
 */
import { standInStep } from '../stand-in-step';

export const handler = standInStep('AGENTIC_CODING');
