import { readStored, writeStored } from '../../../../services/stored-value';
import type { VibePrompt } from '../vibe-chat';

/** Storage takes a few million characters in all. */
const MOST_FILE_CHARACTERS = 1_500_000;

const keyOf = (taskId: string): string => `orvane:workspace:prompts:${taskId}`;

/**
 * Calls `begin` once no other window has the queue of this workspace, and holds it until the signal:
 * two windows with the same prompts would each send them.
 */
export function claimQueue(taskId: string, until: AbortSignal, begin: () => void): void {
  if (!('locks' in navigator)) {
    begin();
    return;
  }
  const hold = () =>
    new Promise<void>((release) => {
      if (until.aborted) return release();
      until.addEventListener('abort', () => release());
      begin();
    });
  // It rejects where the window closes while it still waits.
  navigator.locks.request(keyOf(taskId), { signal: until }, hold).catch(() => undefined);
}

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
