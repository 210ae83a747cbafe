import type { ToolOutcome } from '../tool';

/** How much of an answer from outside the workspace the model reads. */
export const MAX_OBSERVATION = 4000;

/** What the model reads after an action, and how much of the workspace that changed. */
export const observe = (observation: string, edits = 0): ToolOutcome => ({ observation, edits });
