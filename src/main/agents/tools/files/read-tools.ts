import { stat } from 'node:fs/promises';

import { truncate } from '#shared/agent/texts';
import { WorkflowBlockedError } from '#shared/workflow/errors';

import { logAgent } from '../../log-agent';
import { safeResolve } from '../../safe-resolve';
import type { AgentTool, ToolRun } from '../../tool';
import { listFolder } from '../../../workspaces/files/folder-scans';
import { observe } from '../outcome';
import { readSkillFile } from '../skill-tool';
import { isProtectedPlace } from '../../../workspaces/files/protection';
import { MAX_TEXT_BYTES, readTextFile } from './text-file';

const MAX_FILE_READ = 30_000;
const DEFAULT_LINES = 200;
const MAX_LINES = 400;

const LARGE_FILE_HINT =
  '[Large file: use read_file with line_start/line_end, or search within this file, to retrieve the exact target section without re-reading the whole file.]';
const CUT_FILE_HINT = `[Only the first ${MAX_TEXT_BYTES / 1_000_000} MB of this file were read. Use search or run_command to find something further down.]`;

export const listFiles: AgentTool = async ({ context, root, action: { path = '.' } }) => {
  logAgent(context, 'tool', 'Listing files', path);
  const folder = safeResolve(root, path);
  if (!(await stat(folder).catch(() => undefined))?.isDirectory()) {
    return observe(`Not a directory: ${path}`);
  }
  return observe((await listFolder(folder)).join('\n') || '(empty)');
};

export const readFile: AgentTool = async (run) => {
  const { context, root, action } = run;
  const { path } = action;
  if (!path) return observe('read_file requires "path".');
  if (/^skill:\/\//i.test(path)) return readSkillFile(run, path);
  const file = safeResolve(root, path);
  await assertReadable(run, path);
  const read = await readTextFile(file);
  if (!read) return observe(`File not found: ${path}`);
  logAgent(context, 'tool', 'Reading file', path);
  const { text, isCut } = read;
  if (action.line_start !== undefined || action.line_end !== undefined) {
    return observe(truncate(linesOf(text, action.line_start, action.line_end), MAX_FILE_READ));
  }
  const hints = [
    ...(text.length > MAX_FILE_READ ? [LARGE_FILE_HINT] : []),
    ...(isCut ? [CUT_FILE_HINT] : []),
  ];
  return observe([truncate(text, MAX_FILE_READ), ...hints].join('\n\n'));
};

function linesOf(text: string, from = 1, to?: number): string {
  const lines = text.split('\n');
  const start = Math.max(1, Math.trunc(from));
  const end = Math.min(
    Math.max(start, Math.trunc(to ?? start + DEFAULT_LINES - 1)),
    start + MAX_LINES - 1,
  );
  return lines
    .slice(start - 1, end)
    .map((line, index) => `${start + index}: ${line}`)
    .join('\n');
}

/** The guard knows a path by its name. A link may give a protected file another one. */
async function assertReadable({ root, policy }: ToolRun, path: string): Promise<void> {
  if (!(await isProtectedPlace(root, safeResolve(root, path), policy.protectedPaths))) return;
  throw new WorkflowBlockedError(
    `Agentic coding blocked reading "${path}" because it leads to a protected path.`,
  );
}
