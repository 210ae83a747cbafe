import type { VibeMemory } from '#shared/records/chat-coding';
import type { Task } from '#shared/records/task';
import { redactSensitiveData } from '#shared/redaction/sensitive-text';
import { withinBudget } from '#shared/text/within-budget';

import { sha256 } from '../core/crypto';
import { canonicalPathKey } from '../core/paths';
import { vibeMemoryRepo } from '../database/repos/vibe-memory-repo';
import { isSameText, summarizeRun } from './run-summary';
import { effectiveWorkspaceDir } from './task-workspace';

const KEY_LENGTH = 24;
const MAX_PROMPT_CHARS = 12_000;
const MAX_PROMPT_NOTES = 300;

type MemoryInput = Pick<VibeMemory, 'title' | 'content'> &
  Partial<Pick<VibeMemory, 'id' | 'kind' | 'pinned'>>;

/**
 * Lasting notes about a project folder, for the agents that work in it. All tasks in the folder share
 * them. Some the user writes, others come from what agents did.
 */
export const vibeMemoryService = {
  listForTask: (taskId: string): VibeMemory[] => vibeMemoryRepo.list(projectKeyForTask(taskId)),

  /** Keeps a note of the user's. One that an agent left becomes the user's when it is edited. */
  upsertForTask(
    taskId: string,
    { kind = 'fact', pinned = true, ...note }: MemoryInput,
  ): VibeMemory {
    const projectKey = projectKeyForTask(taskId);
    if (note.id) assertBelongs(note.id, projectKey);
    return vibeMemoryRepo.upsert({ ...note, projectKey, taskId, kind, pinned, source: 'user' });
  },

  /** `taskId` is the caller's: a window may still show the notes of another project. */
  delete(id: string, taskId: string): { id: string } {
    assertBelongs(id, projectKeyForTask(taskId));
    vibeMemoryRepo.remove(id);
    return { id };
  },

  /** What is known of the task's project, as text for a model. */
  formatForPrompt({ id }: Pick<Task, 'id'>, limit = MAX_PROMPT_CHARS): string {
    const notes = vibeMemoryRepo.list(projectKeyForTask(id), { limit: MAX_PROMPT_NOTES });
    if (notes.length === 0) return 'No durable project memory yet.';
    return withinBudget(notes.map(formatNote), limit).join('\n');
  },

  /** Learns from what an agent did after a request. The same request always has one note. */
  recordRun(
    { id: taskId }: Pick<Task, 'id'>,
    instruction: string,
    assistantLog: string,
    status: 'done' | 'error',
  ): VibeMemory {
    const summary = summarizeRun(
      redactSensitiveData(instruction),
      redactSensitiveData(assistantLog),
      status,
    );
    const projectKey = projectKeyForTask(taskId);
    const known = vibeMemoryRepo
      .list(projectKey)
      .find(({ source, title }) => source === 'auto' && isSameText(title, summary.title));
    const note = vibeMemoryRepo.upsert({
      ...summary,
      id: known?.id,
      projectKey,
      taskId,
      kind: 'summary',
      source: 'auto',
      pinned: known?.pinned ?? false,
    });
    forget(projectKey, ({ title }) => title === `${UNDONE}${summary.title}`);
    vibeMemoryRepo.prune(projectKey);
    return note;
  },

  /**
   * The files went back to a snapshot, so agents must not count on what was done since then. `before`
   * names the way back: whoever takes it has the changes again.
   */
  recordUndo(taskId: string, takenAt: Date, snapshot: string, before: string): void {
    const projectKey = projectKeyForTask(taskId);
    forget(projectKey, ({ id }) => id === undoId(snapshot));
    const first = vibeMemoryRepo
      .list(projectKey, { limit: MAX_PROMPT_NOTES })
      .filter(({ kind, source }) => kind === 'summary' && source === 'auto')
      .filter(({ updatedAt }) => new Date(updatedAt) >= takenAt)
      .toSorted((one, other) => one.updatedAt.localeCompare(other.updatedAt))[0];
    if (!first) return;
    vibeMemoryRepo.upsert({
      id: undoId(before),
      projectKey,
      taskId,
      kind: 'fact',
      source: 'auto',
      pinned: false,
      title: `${UNDONE}${first.title}`,
      content: `The user has undone all changes since: ${first.title}\nWhat other notes say of that work, and of all after it, is not in the files any more.`,
    });
  },
};

const UNDONE = 'Undone: ';
const undoId = (snapshot: string): string => `undone-${snapshot}`;

function forget(projectKey: string, isOutdated: (note: VibeMemory) => boolean): void {
  const notes = vibeMemoryRepo.list(projectKey, { limit: MAX_PROMPT_NOTES });
  for (const { id } of notes.filter(isOutdated)) vibeMemoryRepo.remove(id);
}

const projectKeyForTask = (taskId: string): string =>
  projectKeyForPath(effectiveWorkspaceDir(taskId));

/** The same for every spelling of a folder, on all systems. */
export const projectKeyForPath = (folder: string): string =>
  sha256(canonicalPathKey(folder).toLowerCase()).slice(0, KEY_LENGTH);

function assertBelongs(id: string, projectKey: string): void {
  const note = vibeMemoryRepo.getById(id);
  if (note && note.projectKey !== projectKey) {
    throw new Error('This memory does not belong to the current project.');
  }
}

function formatNote({ pinned, source, kind, title, content }: VibeMemory): string {
  const origin = pinned ? 'Pinned' : source === 'auto' ? 'Learned' : 'User note';
  return `- ${origin} ${kind}: ${title}\n  ${content.replaceAll('\n', '\n  ')}`;
}
