import { readStored, writeStored } from '../../../../services/stored-value';
import type { VibePrompt } from '../vibe-chat';

/** Storage takes a few million characters in all. */
const MOST_FILE_CHARACTERS = 1_500_000;

const keyOf = (taskId: string): string => `orvane:workspace:prompts:${taskId}`;

/** The prompts that still waited when the workspace, or Orvane, was closed. */
export function readQueue(taskId: string): readonly VibePrompt[] {
  const prompts = readStored(keyOf(taskId));
  return Array.isArray(prompts) ? prompts : [];
}

export function keepQueue(taskId: string, prompts: readonly VibePrompt[]): void {
  let room = MOST_FILE_CHARACTERS;
  const kept = prompts.map((prompt) => {
    const size = JSON.stringify(prompt.attachments).length;
    if (size > room) return withoutFiles(prompt);
    room -= size;
    return prompt;
  });
  writeStored(keyOf(taskId), kept);
}

/** Says which files are missing, rather than asking for work on nothing. */
function withoutFiles(prompt: VibePrompt): VibePrompt {
  const names = prompt.attachments.map(({ name }) => name).join(', ');
  const text = `${prompt.text}\n\n(Attach again: ${names})`.trim();
  return { ...prompt, text, attachments: [], recordId: undefined };
}
