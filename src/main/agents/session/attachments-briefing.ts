/*
 * Builds the part of the prompt that lists the user's attachments. Each entry joins a prepared
 * attachment with the saved record at the same index, so both lists in the bag must keep one
 * order. The text found decides whether content is shown, and text and path together decide which
 * note follows.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';

import { indent } from '#shared/agent/texts';
import { startOf } from '#shared/text/start-of';
import { isRecord } from '#shared/workflow/json-value';
import type { PreparedAttachment, StepContext } from '#shared/workflow/step-context';

import { NO_PDF_TEXT } from '../../tasks/attachments/extract-text';
import { textPathOf } from '../../tasks/attachments/materialize-attachments';

const MAX_TEXT_CHARS = 6000;
const MAX_TEXT_CHARS_EACH = 3000;

/** Tells the agent of the user's files, and what is in them. */
export function attachmentsBriefing({ bag, workspaceDir }: StepContext): string {
  // No attachments means no heading either, so the prompt gains nothing.
  if (bag.attachments.length === 0) return '';
  let budget = MAX_TEXT_CHARS;
  const entries = bag.attachments.map((attachment, index) => {
    const text = readableText(attachment);
    // All entries share one budget, served in list order: after two texts that use 3000 each, the
    // limit for a third is 0.
    const shown = startOf(text, Math.min(budget, MAX_TEXT_CHARS_EACH));
    budget -= shown.length;
    const path = savedPath(bag.input.attachments[index], workspaceDir);
    const entry = `- **${attachment.name}**${path && ` → \`${path}\``}${noteOn(attachment, text, path)}`;
    return shown ? `${entry}\n  Content:\n${indent(shown)}` : entry;
  });
  return [
    '',
    "# Attached files (provided by the user — already saved in the workspace; use them, don't invent placeholders)",
    'Git leaves this folder out: copy what the project itself needs to where it belongs.',
    ...entries,
  ].join('\n');
}

/**
 * Extracted text wins over plain content. The notice for a PDF without text counts as empty, so it
 * is not shown as if it were content.
 */
function readableText({ extractedText, textContent }: PreparedAttachment): string {
  const text = (extractedText || textContent || '').trim();
  return text.startsWith(NO_PDF_TEXT) ? '' : text;
}

/** Empty when the file is not in the folder that the agent works in. */
function savedPath(saved: unknown, folder: string): string {
  const path = isRecord(saved) && typeof saved.path === 'string' ? saved.path : '';
  return path && existsSync(join(folder, path)) ? path : '';
}

function noteOn({ kind }: PreparedAttachment, text: string, path: string): string {
  if (!path) return '';
  if (!text) return kind === 'image' ? ' (image — open it from the path if needed)' : '';
  return /pdf|document|spreadsheet/.test(kind) ? ` (readable text at \`${textPathOf(path)}\`)` : '';
}
