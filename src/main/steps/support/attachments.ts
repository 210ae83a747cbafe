import { readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';

import { NonRetryableError } from '#shared/errors';
import { startOf } from '#shared/text/start-of';
import { isRecord, parseJson } from '#shared/workflow/json-value';
import type { StepContext } from '#shared/workflow/step-context';

import { resolveInWorkspace } from '../../security/path-guard';
import type { StepInputs } from '../../step-kit/step-inputs';

/** Where a workspace keeps the files that came with the prompt. */
const ATTACHMENT_DIR = 'attachments';

/** The files that a message takes along. */
export function attachmentsOf(inputs: StepInputs, context: StepContext): string[] {
  inputs.assertKnown('attachments', 'Attachments');
  return resolveAttachmentPaths(context, inputs.text('attachments'));
}

/**
 * The files of the workspace that a text names, one per line or with commas, or as JSON. A name that
 * is no file there ends the step: nobody wants a letter without what it speaks of.
 */
export function resolveAttachmentPaths(
  { workspaceDir }: Pick<StepContext, 'workspaceDir'>,
  text: string,
): string[] {
  const references = text.trim();
  return namesIn((/^[[{]/.test(references) && parseJson(references)) || references)
    .flatMap((line) => (existingFile(workspaceDir, line) ? line : line.split(',')))
    .map((name) => name.trim())
    .filter(Boolean)
    .map((name) => {
      const file = existingFile(workspaceDir, name);
      if (file) return file;
      throw new NonRetryableError(
        `There is no file "${startOf(name, 200)}" to attach in this run's workspace, so nothing was sent.`,
      );
    });
}

function namesIn(value: unknown): string[] {
  if (typeof value === 'string') return value.split('\n').map((line) => line.trim());
  if (Array.isArray(value)) return value.flatMap(namesIn);
  if (!isRecord(value)) return [];
  const path = value.path ?? value.filePath ?? value.textPath;
  return typeof path === 'string' ? [path] : [];
}

function existingFile(workspaceDir: string, name: string): string | undefined {
  if (!workspaceDir || !name) return undefined;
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
