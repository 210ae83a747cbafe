import { formatBytes } from '#shared/text/byte-size';
import { counted } from '#shared/text/counted';
import type { PreparedAttachment } from '#shared/workflow/step-context';

import { cutText } from './extract-text';

const MAX_SUMMARY_CHARS = 48_000;

/** What a prompt says about the files that came with it. */
export function renderAttachmentSummary(attachments: readonly PreparedAttachment[]): string {
  if (attachments.length === 0) return 'No attachments.';
  const blocks: string[] = [];
  let budget = MAX_SUMMARY_CHARS;
  for (const [index, attachment] of attachments.entries()) {
    if (budget <= 0) {
      const left = attachments.length - index;
      blocks.push(`... ${counted(left, 'more attachment')} omitted (summary size limit reached).`);
      break;
    }
    const block = cutText(renderAttachment(attachment), budget);
    blocks.push(block);
    budget -= block.length;
  }
  return blocks.join('\n\n');
}

export function renderAttachment(attachment: PreparedAttachment): string {
  const { name, mimeType, kind, size, width, height } = attachment;
  const text = attachment.extractedText || attachment.textContent;
  return [
    `Attachment: ${name}`,
    `Type: ${mimeType}`,
    `Kind: ${kind}`,
    `Size: ${formatBytes(size)}`,
    ...(width && height ? [`Dimensions: ${width}x${height}`] : []),
    ...(text ? ['Extracted content:', cutText(text)] : [withoutText(kind)]),
  ].join('\n');
}

function withoutText(kind: string): string {
  return kind === 'image'
    ? 'Image is available as native vision input when the selected provider/model supports image messages.'
    : 'Binary content is preserved but no text extractor is available for this file type yet.';
}
