/*
 * Exports as `handler` what `standInStep` makes of the name 'AI_PROMPT_ANALYSIS'.
 */
import { standInStep } from '../stand-in-step';

export const handler = standInStep('AI_PROMPT_ANALYSIS');
