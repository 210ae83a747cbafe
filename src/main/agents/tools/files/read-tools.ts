/*
 * Lists folders and reads files for the model, within the size of one observation. A read passes
 * the check for protected places before any bytes are fetched, then show decides between the whole
 * text and a run of numbered or plain lines. Whatever is shown in full is noted in seenFiles,
 * because write_file later refuses to remove lines that the agent has not seen.
 */
import { stat } from 'node:fs/promises';

import { truncate } from '#shared/agent/texts';
import { WorkflowBlockedError } from '#shared/workflow/errors';

import { logAgent } from '../../log-agent';
import { safeResolve } from '../../safe-resolve';
import type { AgentTool, ToolRun } from '../../tool';
import { listFolder } from '../../../workspaces/files/folder-scans';
import { MAX_OBSERVATION, observe } from '../outcome';
import { readSkillFile } from '../skill-tool';
import { isProtectedPlace } from '../../../workspaces/files/protection';
import { MAX_TEXT_BYTES, readTextFile, type TextFile } from './text-file';

const DEFAULT_LINES = 200;
const MAX_LINES = 400;
/** For the sentence that says which lines these are. */
const PLACE_CHARS = 150;

const CUT_FILE_HINT = `\n\n[Only the first ${MAX_TEXT_BYTES / 1_000_000} MB of this file were read. Use search or run_command to find something further down.]`;

export const listFiles: AgentTool = async ({ context, root, action: { path = '.' } }) => {
  logAgent(context, 'tool', 'Listing files', path);
  const folder = safeResolve(root, path);
  // A path that does not exist makes stat fail and gets the same answer as a file.
  if (!(await stat(folder).catch(() => undefined))?.isDirectory()) {
    return observe(`Not a directory: ${path}`);
  }
  return observe((await listFolder(folder)).join('\n') || '(empty)');
};

export const readFile: AgentTool = async (run) => {
  const { context, root, action } = run;
  const { path } = action;
  if (!path) return observe('read_file requires "path".');
  // Skill references are no workspace paths, so they branch off before safeResolve.
  if (/^skill:\/\//i.test(path)) return readSkillFile(run, path);
  const file = safeResolve(root, path);
  await assertReadable(run, path);
  const read = await readTextFile(file);
  if (!read) return observe(`File not found: ${path}`);
  logAgent(context, 'tool', 'Reading file', path);
  if (!read.isText) {
    return observe(`${path} is no text, but a picture or other binary data. It cannot be read.`);
  }
  return observe(show(run, file, read));
};

/** The whole file, or as many whole lines as the model can get at once, and how to go on. */
function show({ action, seenFiles }: ToolRun, file: string, { text, isCut }: TextFile): string {
  const { line_start: from, line_end: to } = action;
  const isPart = from !== undefined || to !== undefined;
  const hint = isCut ? CUT_FILE_HINT : '';
  if (!isPart && !isCut && text.length <= MAX_OBSERVATION) {
    seenFiles.noteAll(file, text);
    return text;
  }
  const lines = text.replace(/\n$/, '').split('\n');
  const start = Math.max(1, Math.trunc(from ?? 1));
  // With line_start 300 alone, last is 499. A line_end before the start still gives one line, and
  // a range of 1 to 1000 is cut to 400 lines below.
  const last = Math.max(start, Math.trunc(to ?? start + DEFAULT_LINES - 1));
  const wanted = isPart ? lines.slice(start - 1, Math.min(last, start + MAX_LINES - 1)) : lines;

  // Room for the closing sentence and the hint is set aside first, so that the lines cannot crowd
  // them out.
  let room = MAX_OBSERVATION - PLACE_CHARS - hint.length;
  const shown: string[] = [];
  for (const [index, line] of wanted.entries()) {
    const written = isPart ? `${start + index}: ${line}` : line;
    // One that never fits would keep the model from all that follows.
    if (written.length >= room && index > 0) break;
    shown.push(truncate(written, room));
    room -= written.length + 1;
    if (room <= 0) break;
  }
  // Room drops below zero only when the first line used it up and may have been truncated, so that
  // line is not noted as seen. The empty list still puts the file on record. Lines are noted
  // without their numbers.
  seenFiles.noteLines(file, room < 0 ? [] : wanted.slice(0, shown.length));

  const end = start + shown.length - 1;
  // Of 900 lines, 300 to 499 end before the last one, so the model is told to go on with 500. If
  // it asked for 300 to 350 and got them, nothing is added. A start beyond the end shows no lines
  // and no sentence.
  const isAll = shown.length === 0 || end >= Math.min(to ?? lines.length, lines.length);
  const place = `Lines ${start} to ${end} of ${isCut ? 'more than ' : ''}${lines.length}.`;
  return `${shown.join('\n')}${isAll ? '' : `\n\n${place} Go on with line_start ${end + 1}.`}${hint}`;
}

/** The guard knows a path by its name. A link may give a protected file another one. */
async function assertReadable({ root, policy }: ToolRun, path: string): Promise<void> {
  // Throws, where other refusals here are returned as observations.
  if (!(await isProtectedPlace(root, safeResolve(root, path), policy.protectedPaths))) return;
  throw new WorkflowBlockedError(
    `Agentic coding blocked reading "${path}" because it leads to a protected path.`,
  );
}
