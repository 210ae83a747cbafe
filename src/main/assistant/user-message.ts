/*
 * Puts together the text that a model reads for a user's message: the message, its files, files of
 * earlier questions and the items it mentions. `describeFiles` words the files and
 * `buildUserMessage` joins the parts. Both take their limit from `roomFor`, so the same `isLocal`
 * should go to both.
 */
import type { MentionRef } from '#shared/records/mention';
import { redactSensitiveData } from '#shared/redaction/sensitive-text';
import { appendReferencedItems } from '#shared/referenced-items';
import { sharesOfRoom } from '#shared/text/shares-of-room';
import { withinBudget } from '#shared/text/within-budget';
import type { PreparedAttachment } from '#shared/workflow/step-context';

import { mentionResolverService } from '../mentions/mention-resolver-service';
import { maskedStart } from './masked-start';

/** Of all files together. */
const MAX_FILES_CHARS = 100_000;
/** Local runtimes read less at once. */
const MAX_FILES_CHARS_LOCAL = 50_000;

interface MessageParts {
  readonly message: string;
  /** What the files say that came with it. */
  readonly files: string;
  /** What those of earlier questions say, the latest last. */
  readonly earlierFiles: readonly string[];
  /**
   * Chooses the limit of 50,000 characters instead of 100,000.
   */
  readonly isLocal: boolean;
  /** What the message names with "@". */
  readonly mentions?: readonly MentionRef[] | undefined;
}

/** The user's message as the model reads it: with the files, and with what its names stand for. */
export function buildUserMessage(parts: MessageParts): string {
  const { message, files, earlierFiles, isLocal, mentions = [] } = parts;
  // Files of this message go first; earlier ones get what is left. With 30,000 characters of
  // files, a model that is not local has 70,000 left for them.
  const room = roomFor(isLocal) - files.length;
  // Offered latest first, so that the newest files have the first claim on the room, then turned
  // back so that the text runs from oldest to latest.
  const earlier = withinBudget(earlierFiles.toReversed(), room).toReversed();
  // Comparing the total lengths notices both a text that was left out and one that was shortened.
  const isCut = earlier.join('').length < earlierFiles.join('').length;
  const text = [
    message,
    files && `\nAttached files:\n${files}`,
    earlier.length > 0 &&
      `\nFiles of earlier questions, without their images:\n${earlier.join('\n')}`,
    isCut && '… (There was more in these files. If you need it, ask for the file again.)',
  ];
  // The details of mentioned items become part of the prompt, so sensitive data is redacted in
  // them first. The message itself is passed on as typed.
  const items = mentionResolverService.resolve(mentions);
  return appendReferencedItems(
    text.filter(Boolean).join('\n'),
    items.map((item) => ({ ...item, detail: redactSensitiveData(item.detail) })),
  );
}

const roomFor = (isLocal: boolean) => (isLocal ? MAX_FILES_CHARS_LOCAL : MAX_FILES_CHARS);

/** What files say, for a model. */
export function describeFiles(
  files: readonly PreparedAttachment[],
  { seesImages, isLocal }: { readonly seesImages: boolean; readonly isLocal: boolean },
): string {
  // `||` lets an empty `extractedText` give way to `textContent`. Trimming comes before the
  // lengths are taken, so blanks at the ends claim no share of the room.
  const texts = files.map(({ extractedText, textContent }) =>
    (extractedText || textContent || '').trim(),
  );
  const rooms = sharesOfRoom(
    texts.map(({ length }) => length),
    roomFor(isLocal),
  );
  return files
    .map((file, index) => fileLines(file, texts[index] ?? '', rooms[index] ?? 0, seesImages))
    .join('\n');
}

function fileLines(
  { name, kind, mimeType, width, height }: PreparedAttachment,
  text: string,
  room: number,
  seesImages: boolean,
): string {
  // The content may be empty although the file has an entry. An image then gets a line on whether
  // the model sees it, and another kind of file a line saying that nothing could be read; an image
  // with text gets neither.
  const content = maskedStart(text, room).trim();
  // Used when the text is longer than its share: a room of 1,000 for 2,500 characters reads "Only
  // the first 1,000 of 2,500 characters".
  const [shown, all] = [room, text.length].map((count) => count.toLocaleString('en-US'));
  return [
    `- ${name} (${kind}, ${mimeType})`,
    ...(width && height ? [`  Dimensions: ${width}x${height}`] : []),
    ...(content ? ['  Extracted content:', indented(content)] : []),
    ...(room < text.length ? [`  … (Only the first ${shown} of ${all} characters.)`] : []),
    ...(!content && kind === 'image' ? [imageLine(seesImages)] : []),
    ...(!content && kind !== 'image'
      ? ['  No text could be read from it. Tell the user, if it matters.']
      : []),
  ].join('\n');
}

/**
 * With the `m` flag, `^` matches at the start of every line, so that a text of several lines stays
 * below the entry of its file.
 */
const indented = (text: string) => text.replace(/^/gm, '  ');

const imageLine = (seesImages: boolean) =>
  seesImages
    ? '  Image supplied as native vision input.'
    : '  Image content unavailable: the configured models accept text input only. Select a Vision-capable model to inspect it.';
