/*
 * Exports as `handler` what `standInStep` makes of the name 'GIT_BRANCH'.
 */
import { standInStep } from '../stand-in-step';

export const handler = standInStep('GIT_BRANCH');
