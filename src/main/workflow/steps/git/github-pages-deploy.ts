/*
 * Exports a handler that can be loaded but rejects when executed.
 */
import { standInStep } from '../stand-in-step';

export const handler = standInStep('GITHUB_PAGES_DEPLOY');
