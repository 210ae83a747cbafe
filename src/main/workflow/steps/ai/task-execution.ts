/*
 * Exports as `handler` what `standInStep` makes of the name 'TASK_EXECUTION'.
 */
import { standInStep } from '../stand-in-step';

export const handler = standInStep('TASK_EXECUTION');
