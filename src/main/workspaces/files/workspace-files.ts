/*
 * Answers requests of a custom URL scheme with files from task workspaces. The URL's path names
 * the task first, then the file below its workspace. Task, path and file are checked in turn, and
 * the range header decides which bytes are streamed. What throws before the response is made goes
 * to the log and reaches the page as a plain 404.
 */
import { createReadStream } from 'node:fs';
import { open, stat } from 'node:fs/promises';
import { Readable } from 'node:stream';

import { WORKSPACE_FILE_SCHEME } from '#shared/workspace-files';

import { desktop, type SchemeRequest } from '../../../desktop/desktop';
import { createLogger } from '../../core/logger';
import { taskRepo } from '../../database/repos/task-repo';
import { effectiveWorkspaceDir } from '../../tasks/task-workspace';
import { workspaceFileMime } from './file-type';
import { resolveInWorkspace } from '../../security/path-guard';

/** Enough of a file to tell its type by. */
const SAMPLE_BYTES = 64;

const logger = createLogger('workspace-files');

/**
 * Serves the files of task workspaces to the screens, with byte ranges so that media can seek, and
 * returns the function that ends it.
 */
export function registerWorkspaceFileProtocol(): () => void {
  return desktop().pages.serveScheme(WORKSPACE_FILE_SCHEME, async (request) => {
    try {
      // Without `await`, a rejection would leave this function past the catch.
      return await answer(request);
    } catch (error) {
      logger.warn('Workspace file protocol error', { error });
      return notFound();
    }
  });
}

async function answer({ url, headers, signal }: SchemeRequest): Promise<Response> {
  // Split before decoding: a name may hold an encoded slash.
  const [, taskId = '', ...names] = new URL(url).pathname.split('/').map(decodeURIComponent);
  const relativePath = names.join('/');
  if (!taskId || !relativePath || !taskRepo.get(taskId)) return notFound();

  const path = resolveInWorkspace(effectiveWorkspaceDir(taskId), relativePath);
  const file = await stat(path).catch(() => undefined);
  if (!file?.isFile()) return notFound();

  const { size } = file;
  const range = parseRange(headers.get('range'), size);
  if (range === 'unsatisfiable') {
    return new Response('Range not satisfiable', {
      status: 416,
      headers: { 'Content-Range': `bytes */${size}` },
    });
  }
  // An empty file has `end` -1, which makes its length 0. It gets an empty body, as a stream
  // cannot end before byte 0.
  const { start, end } = range ?? { start: 0, end: size - 1 };
  return new Response(size === 0 ? '' : stream(path, start, end, signal), {
    status: range ? 206 : 200,
    headers: {
      'Content-Type': workspaceFileMime(relativePath, await readSample(path)),
      'Accept-Ranges': 'bytes',
      'Cache-Control': 'no-store',
      'X-Content-Type-Options': 'nosniff',
      'Content-Length': String(end - start + 1),
      ...(range && { 'Content-Range': `bytes ${start}-${end}/${size}` }),
    },
  });
}

function notFound(): Response {
  return new Response('Not found', { status: 404 });
}

/** The first and last byte asked for; undefined asks for the whole file. */
function parseRange(
  header: string | null,
  size: number,
): { start: number; end: number } | 'unsatisfiable' | undefined {
  // Several ranges in one header do not match, and the whole file is sent.
  const [, first, last] = /^bytes=(\d*)-(\d*)$/.exec(header ?? '') ?? [];
  if (first === undefined || last === undefined || size === 0) return undefined;
  const isSuffix = first === '' && last !== '';
  // Of 1000 bytes, `-200` means 800 to 999 and `200-` means 200 to 999. `0-5000` is cut to 0 to
  // 999, and `1000-` starts behind the last byte, hence unsatisfiable.
  const start = isSuffix ? Math.max(0, size - Number(last)) : Number(first);
  const end = isSuffix || last === '' ? size - 1 : Math.min(Number(last), size - 1);
  return start > end ? 'unsatisfiable' : { start, end };
}

async function readSample(path: string): Promise<Uint8Array> {
  await using file = await open(path);
  const { buffer, bytesRead } = await file.read(new Uint8Array(SAMPLE_BYTES));
  // A file shorter than the sample leaves zeros at the end of the buffer, which are not its
  // content.
  return buffer.subarray(0, bytesRead);
}

function stream(path: string, start: number, end: number, signal: AbortSignal) {
  // `end` is part of the range here, as it is in the header. The signal stops the reading when the
  // request is aborted.
  return Readable.toWeb(createReadStream(path, { start, end, signal }));
}
