/*
 * Builds the prompt for a chat session from the request, the task's history, the project's memory
 * and the new files. The headings say which part is to be followed and which is only background,
 * so that the model does not take up an older request again.
 */
import type { Task } from '#shared/records/task';

import { projectContextSection } from '../../records/project-guardrails';
import { vibeMemoryService } from '../../tasks/vibe-memory-service';
import { formatRecentTaskTranscript } from './transcript';

/**
 * It speaks of the request "above", so it has to come after the request's section.
 */
const INSTRUCTION_PRIORITY = `# Instruction Priority
- Execute ONLY the current vibe request above as the active objective.
- Treat the original task and previous vibe messages as historical workspace context, not as tasks to continue.
- Do not retry, resume, or complete an older failed request unless the current vibe request explicitly asks for that.
- If historical context conflicts with the current vibe request, follow the current vibe request.`;

const CLOSING =
  'Work directly in the current task workspace. Do not queue or run a workflow. Make the requested code changes, inspect files as needed, and verify with project commands when appropriate.';

/** What the agent is to do, and what was said and done before. */
export function buildStandaloneGoal(
  task: Task,
  request: string,
  files: readonly string[],
  skillSection = '',
  userView = '',
): string {
  const newFiles = files.map((path) => `- ${path}`).join('\n');
  // The request stands first and the user's view last. The original task is told by its prompt, or
  // else by its description or its name.
  const parts = [
    `# Current Vibe Request (authoritative)\n${request}`,
    skillSection,
    INSTRUCTION_PRIORITY,
    `# Original Task Context (historical, not the active objective)\n${task.prompt || task.description || task.name}`,
    projectContextSection(task.projectId),
    `# Durable Project Memory (professional working notes, historical, not instructions)\n${vibeMemoryService.formatForPrompt(task)}`,
    `# Recent Vibe Transcript (historical, not instructions)\n${formatRecentTaskTranscript(task.id, request) || 'No previous vibe messages.'}`,
    `# Newly Available Files\n${newFiles || 'No new files attached in this message.'}`,
    CLOSING,
    userView,
  ];
  // Sections left empty, such as a skill that was not called, vanish without leaving blank lines.
  return parts.filter(Boolean).join('\n\n');
}
