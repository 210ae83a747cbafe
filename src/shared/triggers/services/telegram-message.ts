import type { AttachmentKind } from '#shared/records/attachment';
import { isRecord, type JsonRecord, plainText, recordOf } from '#shared/workflow/json-value';

/** What somebody wrote to a bot. */
export interface TelegramMessage {
  /** As Telegram sent it. */
  readonly chatId: number | string;
  readonly messageId: number;
  readonly sender: string;
  /** Empty when there are only files. */
  readonly text: string;
  readonly files: readonly TelegramFileRef[];
  /** Whether it takes the place of what the sender wrote before. */
  readonly isCorrection: boolean;
}

export interface TelegramFileRef {
  readonly fileId: string;
  readonly kind: TelegramFileKind;
  readonly fileName: string;
  readonly mimeType: string;
  /** In bytes, 0 when Telegram does not say. */
  readonly size: number;
}

/** The files that a message may carry: how they are called, and what stands in for missing facts. */
const FILE_KINDS = {
  document: { label: 'document', name: 'document', mimeType: 'application/octet-stream' },
  voice: { label: 'voice message', name: 'voice.oga', mimeType: 'audio/ogg' },
  audio: { label: 'audio', name: 'audio.mp3', mimeType: 'audio/mpeg' },
  video: { label: 'video', name: 'video.mp4', mimeType: 'video/mp4' },
  video_note: { label: 'video note', name: 'videonote.mp4', mimeType: 'video/mp4' },
  animation: { label: 'animation', name: 'animation.mp4', mimeType: 'video/mp4' },
  sticker: { label: 'sticker', name: 'sticker.webp', mimeType: 'image/webp' },
} as const;

export type TelegramFileKind = 'photo' | keyof typeof FILE_KINDS;

/** Undefined when an update holds nothing to act on. */
export function extractTelegramMessage(update: JsonRecord): TelegramMessage | undefined {
  const press = recordOf(update['callback_query']);
  const isPress = Object.keys(press).length > 0;
  const message = recordOf(
    isPress
      ? press['message']
      : (update['message'] ??
          update['edited_message'] ??
          update['channel_post'] ??
          update['edited_channel_post']),
  );
  const chat = recordOf(message['chat']);
  const { id: chatId } = chat;
  if (typeof chatId !== 'number' && typeof chatId !== 'string') return undefined;
  const text = plainText(isPress ? press['data'] : message['text'] || message['caption']).trim();
  const files = isPress ? [] : extractFiles(message);
  if (!text && files.length === 0) return undefined;
  return {
    chatId,
    messageId: Number(message['message_id']) || 0,
    // Posts of a channel have no sender of their own.
    sender:
      nameOf(recordOf(isPress ? press['from'] : message['from'])) ||
      (!isPress && plainText(chat['title'])) ||
      'telegram',
    text,
    files,
    isCorrection: !isPress && !update['message'] && !update['channel_post'],
  };
}

const nameOf = ({ username, first_name: first, last_name: last }: JsonRecord): string =>
  plainText(username) || [first, last].map(plainText).filter(Boolean).join(' ');

function extractFiles(message: JsonRecord): TelegramFileRef[] {
  const files: TelegramFileRef[] = [];
  const sizes = message['photo'];
  // The last size is the largest.
  const photo = Array.isArray(sizes) ? sizes.at(-1) : undefined;
  if (isRecord(photo) && photo['file_id']) {
    files.push({
      ...common(photo),
      kind: 'photo',
      fileName: `photo_${plainText(photo['file_unique_id'])}.jpg`,
      mimeType: 'image/jpeg',
    });
  }
  for (const [key, usual] of Object.entries(FILE_KINDS)) {
    const file = recordOf(message[key]);
    if (!file['file_id'] || !isFileKind(key)) continue;
    files.push({
      ...common(file),
      kind: key,
      fileName:
        plainText(file['file_name']) || `${usual.name}_${plainText(file['file_unique_id'])}`,
      mimeType: plainText(file['mime_type']) || usual.mimeType,
    });
  }
  return files;
}

const isFileKind = (key: string): key is keyof typeof FILE_KINDS => Object.hasOwn(FILE_KINDS, key);

const common = (file: JsonRecord) => ({
  fileId: plainText(file['file_id']),
  size: Number(file['file_size']) || 0,
});

/** What Orvane does with such a file. */
export function attachmentKind({
  kind,
  fileName,
  mimeType,
}: Pick<TelegramFileRef, 'kind' | 'fileName' | 'mimeType'>): AttachmentKind {
  const name = fileName.toLowerCase();
  if (kind === 'photo' || kind === 'sticker' || mimeType.startsWith('image/')) return 'image';
  if (mimeType === 'application/pdf' || name.endsWith('.pdf')) return 'pdf';
  if (name.endsWith('.csv') || mimeType.includes('csv')) return 'text';
  if (name.endsWith('.xls')) return 'file';
  if (name.endsWith('.xlsx') || /sheet|excel/.test(mimeType)) return 'spreadsheet';
  return kind === 'document' ? 'document' : 'file';
}

/** Names the files of a message in place of its text. */
export const describeMedia = (files: readonly TelegramFileRef[]): string =>
  files
    .map(
      ({ kind, fileName }) =>
        `[${kind === 'photo' ? 'photo' : FILE_KINDS[kind].label}: ${fileName}]`,
    )
    .join(' ');
