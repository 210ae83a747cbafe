/** A prompt that the user keeps for reuse. */
export interface SavedPrompt {
  /**
   * The store finds a prompt by this when changing or deleting, and drops stored records whose id
   * is not a string.
   */
  readonly id: string;
  readonly title: string;
  readonly content: string;
  /**
   * Saving trims it and replaces a blank one by the default. A record read from storage without
   * one has ''.
   */
  readonly category: string;
  /**
   * The form passes no tags, so editing a prompt there leaves them as they were.
   */
  readonly tags: readonly string[];
  /** ISO 8601 times. */
  readonly createdAt: string;
  /**
   * Renewed by each save, while `createdAt` stays that of the first. Both are '' when a stored
   * record lacks them.
   */
  readonly updatedAt: string;
}

/**
 * Heads the list of categories even when no prompt uses it.
 */
export const DEFAULT_CATEGORY = 'General';
/**
 * Replaces a blank title on saving and a missing one on reading.
 */
export const UNTITLED = 'Untitled Prompt';

/**
 * Taken once when the module loads, so the built-in prompts share one time.
 */
const since = new Date().toISOString();
const times = { createdAt: since, updatedAt: since };

/** What a library begins with. */
export const builtInPrompts: readonly SavedPrompt[] = [
  {
    id: 'preset-1',
    title: 'Code Refactoring & Best Practices',
    content:
      'Please review and refactor the following code to improve readability, performance, and adherence to modern clean-code principles:',
    category: 'Coding',
    tags: ['coding', 'refactor'],
    ...times,
  },
  {
    id: 'preset-2',
    title: 'Bug Analysis & Root Cause',
    content:
      'Analyze the following error log and code snippet. Identify the exact root cause and provide a step-by-step resolution:',
    category: 'Coding',
    tags: ['debugging', 'fix'],
    ...times,
  },
  {
    id: 'preset-3',
    title: 'Workflow Step Optimization',
    content:
      'Review this workflow definition and refine the steps, prompts, data mappings, and output schemas to be deterministic and reliable:',
    category: 'Workflows',
    tags: ['workflow', 'automation'],
    ...times,
  },
  {
    id: 'preset-4',
    title: 'Executive Summary & Key Takeaways',
    content:
      'Summarize the core insights, findings, and actionable next steps from the provided text into clear, bulleted takeaways:',
    category: 'Writing',
    tags: ['summary', 'docs'],
    ...times,
  },
  {
    id: 'preset-5',
    title: 'Technical Requirements Breakdown',
    content:
      'Break down the following prompt into structured technical specs, implementation tasks, acceptance criteria, and edge cases to handle:',
    category: DEFAULT_CATEGORY,
    tags: ['spec', 'planning'],
    ...times,
  },
];
