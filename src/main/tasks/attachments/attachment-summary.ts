/*
 * Turns attached files into the text that a prompt carries, within a fixed size, and names the
 * files that did not fit whole. Each text first gets a share of the room, then the blocks are
 * rendered in order against a running budget. Both exported list functions repeat that reckoning
 * and must stay in step, or the named files would not match the summary.
 */
import { formatBytes } from '#shared/text/byte-size';
import { counted } from '#shared/text/counted';
import { sharesOfRoom } from '#shared/text/shares-of-room';
import type { PreparedAttachment } from '#shared/workflow/step-context';

import { cutText } from './extract-text';

const MAX_SUMMARY_CHARS = 48_000;
/** What a file takes beside its text. */
const ABOUT_CHARS = 200;

/** What a prompt says about the files that came with it. */
export function renderAttachmentSummary(attachments: readonly PreparedAttachment[]): string {
  if (attachments.length === 0) return 'No attachments.';
  // Three files, for example, set aside 600 characters for their headings and share 47,400 among
  // their texts.
  const rooms = textRooms(attachments);
  const blocks: string[] = [];
  let budget = MAX_SUMMARY_CHARS;
  for (const [index, attachment] of attachments.entries()) {
    if (budget <= 0) {
      // Counts the current file too, as its block was not rendered.
      const left = attachments.length - index;
      blocks.push(`... ${counted(left, 'more attachment')} omitted (summary size limit reached).`);
      break;
    }
    const block = cutText(renderAttachment(attachment, rooms[index]), budget);
    blocks.push(block);
    budget -= block.length;
  }
  return blocks.join('\n\n');
}

/** The names of the files that the summary has only the beginning of, or nothing. */
export function shortenedFiles(attachments: readonly PreparedAttachment[]): string[] {
  const rooms = textRooms(attachments);
  let budget = MAX_SUMMARY_CHARS;
  return attachments
    .filter((attachment, index) => {
      const { length } = textOf(attachment);
      // Subtracts the uncut block, so the file that overruns the budget goes below zero and is
      // named, as are those with text after it.
      budget -= renderAttachment(attachment, rooms[index]).length;
      return length > 0 && (length > (rooms[index] ?? 0) || budget < 0);
    })
    .map(({ name }) => name);
}

/** Whoever has twelve letters compared wants none of them left out. */
const textRooms = (attachments: readonly PreparedAttachment[]): number[] =>
  sharesOfRoom(
    attachments.map((attachment) => textOf(attachment).length),
    Math.max(0, MAX_SUMMARY_CHARS - attachments.length * ABOUT_CHARS),
  );

/**
 * An empty extraction falls back on the file's own text.
 */
const textOf = ({ extractedText, textContent }: PreparedAttachment): string =>
  extractedText || textContent || '';

/**
 * Dimensions appear only when both are known and not zero.
 */
export function renderAttachment(attachment: PreparedAttachment, room?: number): string {
  const { name, mimeType, kind, size, width, height } = attachment;
  const text = textOf(attachment);
  return [
    `Attachment: ${name}`,
    `Type: ${mimeType}`,
    `Kind: ${kind}`,
    `Size: ${formatBytes(size)}`,
    ...(width && height ? [`Dimensions: ${width}x${height}`] : []),
    ...(text ? ['Extracted content:', cutText(text, room)] : [withoutText(kind)]),
  ].join('\n');
}

function withoutText(kind: string): string {
  return kind === 'image'
    ? 'Image is available as native vision input when the selected provider/model supports image messages.'
    : 'Binary content is preserved but no text extractor is available for this file type yet.';
}
