/*
 * Exports a handler whose execution rejects with the step's title.
 */
import { standInStep } from '../stand-in-step';

export const handler = standInStep('REPOSITORY_CLONE');
