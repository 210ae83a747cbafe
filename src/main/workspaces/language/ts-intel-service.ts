import { existsSync } from 'node:fs';

import type { LanguageCalls, ScriptFile } from '#shared/worker-calls/language';
import type {
  CodeCompletion,
  CodeDefinition,
  CodeDiagnostic,
  CodeHover,
} from '#shared/records/language';

import { createLogger } from '../../core/logger';
import { resolveInWorkspace } from '../../security/path-guard';
import { effectiveWorkspaceDir } from '../../tasks/task-workspace';
import { WorkThread } from '../../workers/work-thread';

const SCRIPT = /\.(?:tsx?|[cm]?js|jsx)$/i;
/** The first look at a large project takes long, and is not to begin again with every question. */
const TIME_LIMIT = { timeoutMs: 120_000 };
/** A thread that nobody has asked for so long gives its memory back. */
const IDLE_LIMIT_MS = 25 * 60_000;

const logger = createLogger('ts-intel');
const thread = new WorkThread<LanguageCalls>('language');
/** Set while the thread may run. */
let idle: NodeJS.Timeout | undefined;

/**
 * What the editor asks about scripts: it is answered with the texts that the editor has, saved or
 * not. Where nothing can be told, the answer is empty.
 */
export const tsIntelService = {
  /** Takes the text that a file has in the editor. */
  async updateFile(taskId: string, path: string, content: string): Promise<{ ok: boolean }> {
    resolveInWorkspace(effectiveWorkspaceDir(taskId), path);
    const ok = await askAbout(taskId, path, false, async (file) => {
      await thread.call('update', { ...file, content }, TIME_LIMIT);
      return true;
    });
    return { ok };
  },

  /** The editor has closed a file: from now on the disk tells what it holds. */
  async closeFile(taskId: string, path: string): Promise<{ ok: boolean }> {
    const close = (file: ScriptFile) => thread.call('close', file, TIME_LIMIT);
    return { ok: idle !== undefined && (await askAbout(taskId, path, false, close)) };
  },

  completions: (taskId: string, path: string, offset: number): Promise<readonly CodeCompletion[]> =>
    askAbout(taskId, path, [], (file) =>
      thread.call('completions', { ...file, offset }, TIME_LIMIT),
    ),

  hover: (taskId: string, path: string, offset: number): Promise<CodeHover | null> =>
    askAbout(taskId, path, null, (file) => thread.call('hover', { ...file, offset }, TIME_LIMIT)),

  definition: (taskId: string, path: string, offset: number): Promise<readonly CodeDefinition[]> =>
    askAbout(taskId, path, [], (file) =>
      thread.call('definition', { ...file, offset }, TIME_LIMIT),
    ),

  diagnostics: (taskId: string, path: string): Promise<readonly CodeDiagnostic[]> =>
    askAbout(taskId, path, [], (file) => thread.call('diagnostics', file, TIME_LIMIT)),

  shutdown(): void {
    clearTimeout(idle);
    idle = undefined;
    thread.end();
  },
};

/** The answer of the thread, or `nothing` about what is no script of an existing workspace. */
async function askAbout<Answer>(
  taskId: string,
  path: string,
  nothing: Answer,
  ask: (file: ScriptFile) => Promise<Answer>,
): Promise<Answer> {
  try {
    const root = effectiveWorkspaceDir(taskId);
    const file = resolveInWorkspace(root, path);
    if (!SCRIPT.test(path) || !existsSync(root)) return nothing;
    clearTimeout(idle);
    idle = setTimeout(tsIntelService.shutdown, IDLE_LIMIT_MS).unref();
    return await ask({ taskId, root, file });
  } catch (error) {
    logger.warn('The language service did not answer', { taskId, path, error });
    return nothing;
  }
}
