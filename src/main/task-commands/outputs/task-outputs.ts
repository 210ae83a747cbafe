import { open, readFile, stat } from 'node:fs/promises';
import { relative, sep } from 'node:path';
import { StringDecoder } from 'node:string_decoder';

import {
  CUT_NOTICE,
  TASK_ANSWER_PATH,
  type TaskOutputDocument,
  type TaskOutputFormat,
} from '#shared/records/task';

import { taskRepo } from '../../database/repos/task-repo';
import { resolveInWorkspace } from '../../security/path-guard';
import { effectiveWorkspaceDir } from '../../tasks/task-workspace';
import { findDocuments, formatOf } from './find-documents';

const MAX_PREVIEW_BYTES = 1_000_000;
const MAX_WHOLE_BYTES = 50 * 1024 * 1024;

/** Characters of all documents that are handed out at once. */
const MAX_TOTAL_CHARS = 20_000_000;

/** The documents that a task's run left in its workspace, or else its answer. */
export const taskOutputs = {
  /** The best document of the format. Another format is never taken instead. */
  async output(taskId: string, wanted: TaskOutputFormat = 'auto') {
    const workspaceDir = effectiveWorkspaceDir(taskId);
    const startedAt = taskRepo.get(taskId)?.startedAt;
    const [best] = await findDocuments(workspaceDir, { wanted, startedAt, onlyWanted: true });
    return (best && (await readDocument(workspaceDir, best))) || answerOf(taskId);
  },

  /** All documents, those of the format first. */
  async outputs(taskId: string, wanted: TaskOutputFormat = 'auto') {
    const workspaceDir = effectiveWorkspaceDir(taskId);
    const startedAt = taskRepo.get(taskId)?.startedAt;
    const documents: TaskOutputDocument[] = [];
    let left = MAX_TOTAL_CHARS;
    for (const path of await findDocuments(workspaceDir, { wanted, startedAt })) {
      const document = await readDocument(workspaceDir, path);
      if (!document) continue;
      left -= document.content.length;
      if (left < 0) break;
      documents.push(document);
    }
    if (documents.length > 0) return documents;
    const answer = answerOf(taskId);
    return answer ? [answer] : [];
  },

  async outputByPath(taskId: string, path: string): Promise<TaskOutputDocument | null> {
    const document = await readDocument(effectiveWorkspaceDir(taskId), path);
    return document ?? (path === TASK_ANSWER_PATH ? answerOf(taskId) : null);
  },

  /** All of a document that was handed out, also what its preview leaves out. */
  async wholeContent(taskId: string, { path, content }: TaskOutputDocument): Promise<string> {
    if (!content.endsWith(CUT_NOTICE)) return content;
    const file = resolveInWorkspace(effectiveWorkspaceDir(taskId), path);
    if ((await stat(file)).size > MAX_WHOLE_BYTES) {
      throw new Error(
        'This document has more than 50 MB. Split it into smaller ones to export it.',
      );
    }
    return readFile(file, 'utf8');
  },
};

/** Null for what is not there, is no regular file, or lies outside the workspace. */
async function readDocument(
  workspaceDir: string,
  path: string,
): Promise<TaskOutputDocument | null> {
  try {
    const target = resolveInWorkspace(workspaceDir, path);
    return {
      path: relative(workspaceDir, target).replaceAll(sep, '/'),
      content: await readPreview(target),
      format: formatOf(target),
    };
  } catch {
    return null;
  }
}

async function readPreview(path: string): Promise<string> {
  await using file = await open(path);
  const info = await file.stat();
  if (!info.isFile()) throw new Error('Only regular files are documents.');
  const buffer = Buffer.alloc(Math.min(info.size, MAX_PREVIEW_BYTES));
  const { bytesRead } = await file.read(buffer);
  // A character that the limit cuts in two is left out.
  const text = new StringDecoder('utf8').write(buffer.subarray(0, bytesRead));
  return info.size > MAX_PREVIEW_BYTES ? text + CUT_NOTICE : text;
}

function answerOf(taskId: string): TaskOutputDocument | null {
  const content = taskRepo.get(taskId)?.reply?.trim();
  return content ? { path: TASK_ANSWER_PATH, content, format: 'markdown' } : null;
}
