import { readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';

import { isRecord, parseJson } from '#shared/workflow/json-value';
import type { StepContext } from '#shared/workflow/step-context';

import { resolveInWorkspace } from '../../security/path-guard';

/** Where a workspace keeps the files that came with the prompt. */
const ATTACHMENT_DIR = 'attachments';

/**
 * The files of the workspace that a text names, one per line or with commas, or as JSON. What is no
 * file of the workspace is left out.
 */
export function resolveAttachmentPaths(
  { workspaceDir }: Pick<StepContext, 'workspaceDir'>,
  text: string,
): string[] {
  if (!workspaceDir) return [];
  const references = text.trim();
  return namesIn((/^[[{]/.test(references) && parseJson(references)) || references)
    .map((name) => name.trim())
    .filter(Boolean)
    .flatMap((name) => existingFile(workspaceDir, name) ?? []);
}

function namesIn(value: unknown): string[] {
  if (typeof value === 'string') return value.split(/[\n,]+/);
  if (Array.isArray(value)) return value.flatMap(namesIn);
  if (!isRecord(value)) return [];
  const path = value.path ?? value.filePath ?? value.textPath;
  return typeof path === 'string' ? [path] : [];
}

function existingFile(workspaceDir: string, name: string): string | undefined {
  try {
    const path = resolveInWorkspace(workspaceDir, name);
    return statSync(path).isFile() ? path : undefined;
  } catch {
    return undefined;
  }
}

/** The PDFs that came with the prompt, by their paths in the workspace. */
export function attachedPdfs(workspaceDir: string): string[] {
  if (!workspaceDir) return [];
  try {
    return readdirSync(join(workspaceDir, ATTACHMENT_DIR))
      .filter((file) => /\.pdf$/i.test(file))
      .map((name) => `${ATTACHMENT_DIR}/${name}`);
  } catch {
    return [];
  }
}
