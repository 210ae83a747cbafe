import type { StepContext } from '#shared/workflow/step-context';

import { attachmentsBriefing } from './attachments-briefing';
import type { ProgressPolicy } from './progress-policy';

interface Findings {
  /** The instructions of skills that fit the request. */
  readonly skills: string;
  /** What was done in the workspace before. */
  readonly memory: string;
  readonly knowledge: string;
  readonly files: string;
  /** What each source file exports and imports. */
  readonly symbols: string;
}

/** The request, with what the agent should know of the workspace before it begins. */
export function openingMessage(
  context: StepContext,
  goal: string,
  { implementationRequired, complexity, requestTargets }: ProgressPolicy,
  { skills, memory, knowledge, files, symbols }: Findings,
): string {
  return [
    `# Current Request (authoritative)\n${goal}\n`,
    '# Execution contract',
    implementationRequired
      ? '- Intent: implementation required'
      : '- Intent: analysis/review; mutation is not mandatory',
    `- Complexity: ${complexity}`,
    `- Request-named targets: ${
      requestTargets.join(', ') || 'none; identify only the minimum necessary scope'
    }`,
    '- Move from targeted inspection to a task-relevant mutation once the needed context is known. Existing files, configuration, resources, tests, creates, deletes and renames are all valid targets.\n',
    skills &&
      `# Skills loaded for this task\nThese skills match the request and are already loaded — follow them:\n\n${skills}\n`,
    memory,
    attachmentsBriefing(context),
    knowledge && `\n# Relevant knowledge base context\n${knowledge}`,
    `\n# Project files\n${files}`,
    symbols &&
      `\n# Cross-file symbol map (exports and imports; verify by reading the actual files before editing)\n${symbols}`,
    '\nBegin. Respond with a single JSON action.',
  ]
    .filter(Boolean)
    .join('\n');
}
