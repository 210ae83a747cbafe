import type { Attachment } from '#shared/records/attachment';

/** The largest file that a prompt takes: 5 MB. */
export const MAX_COMPOSER_ATTACHMENT_BYTES = 5 * 1024 * 1024;

/** A file in a prompt field. `id` and `previewUrl` stay in the window. */
export interface ComposerAttachment extends Attachment {
  readonly id: string;
  /** A data URL, for images. */
  readonly previewUrl?: string;
}

/** What commands carry of it. */
export function toWireAttachment(attachment: ComposerAttachment): Attachment {
  const { name, mimeType, size, kind, dataBase64, textContent, width, height } = attachment;
  return { name, mimeType, size, kind, dataBase64, textContent, width, height };
}

export function fromWireAttachment(attachment: Attachment): ComposerAttachment {
  const { mimeType, kind, dataBase64 } = attachment;
  const hasPreview = kind === 'image' && dataBase64;
  return {
    ...attachment,
    id: newAttachmentId(),
    previewUrl: hasPreview ? `data:${mimeType};base64,${dataBase64}` : undefined,
  };
}

/** Whether two lists hold the same files in the same order. */
export function isSameContent(one: readonly Attachment[], other: readonly Attachment[]): boolean {
  return (
    one.length === other.length &&
    one.every((file, index) => {
      const { name, dataBase64, textContent } = other[index] ?? {};
      return (
        file.name === name && file.dataBase64 === dataBase64 && file.textContent === textContent
      );
    })
  );
}

export function newAttachmentId(): string {
  return crypto.randomUUID?.() ?? Math.random().toString(36).slice(2);
}
