/*
 * Exports as `handler` what `standInStep` makes of the name 'PDF_ANALYSIS'.
 */
import { standInStep } from '../stand-in-step';

export const handler = standInStep('PDF_ANALYSIS');
