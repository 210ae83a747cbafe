/*
 * Exports as `handler` what `standInStep` makes of the name 'AGENT_ROUTER'.
 */
import { standInStep } from '../stand-in-step';

export const handler = standInStep('AGENT_ROUTER');
