/*
 * Exports as `handler` what `standInStep` makes of the name 'SECURITY_SCAN'.
 */
import { standInStep } from '../stand-in-step';

export const handler = standInStep('SECURITY_SCAN');
