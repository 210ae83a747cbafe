import type { MentionRef } from '#shared/records/mention';
import { redactSensitiveData } from '#shared/redaction/sensitive-text';
import { appendReferencedItems } from '#shared/referenced-items';
import type { PreparedAttachment } from '#shared/workflow/step-context';

import { mentionResolverService } from '../mentions/mention-resolver-service';
import { maskedStart } from './masked-start';

const MAX_FILE_CHARS = 4000;

interface MessageParts {
  readonly message: string;
  readonly files: readonly PreparedAttachment[];
  /** Whether the model can look at images. */
  readonly seesImages: boolean;
  /** What the message names with "@". */
  readonly mentions?: readonly MentionRef[] | undefined;
}

/** The user's message as the model reads it: with the files, and with what its names stand for. */
export function buildUserMessage({ message, files, seesImages, mentions }: MessageParts): string {
  const text =
    files.length === 0
      ? message
      : [message, '', 'Attached files:', ...files.map((file) => fileLines(file, seesImages))].join(
          '\n',
        );
  const items = mentionResolverService.resolve(mentions ?? []);
  return appendReferencedItems(
    text,
    items.map((item) => ({ ...item, detail: redactSensitiveData(item.detail) })),
  );
}

function fileLines(file: PreparedAttachment, seesImages: boolean): string {
  const { name, kind, mimeType, width, height } = file;
  const content = maskedStart(
    (file.extractedText || file.textContent || '').trim(),
    MAX_FILE_CHARS,
  ).trim();
  return [
    `- ${name} (${kind}, ${mimeType})`,
    ...(width && height ? [`  Dimensions: ${width}x${height}`] : []),
    ...(content ? ['  Extracted content:', indented(content)] : []),
    ...(!content && kind === 'image' ? [imageLine(seesImages)] : []),
  ].join('\n');
}

const indented = (text: string) => text.replace(/^/gm, '  ');

const imageLine = (seesImages: boolean) =>
  seesImages
    ? '  Image supplied as native vision input.'
    : '  Image content unavailable: the configured models accept text input only. Select a Vision-capable model to inspect it.';
