/*
 * Exports as `handler` what `standInStep` makes of the name 'BUILD_VERIFICATION'.
 */
import { standInStep } from '../stand-in-step';

export const handler = standInStep('BUILD_VERIFICATION');
