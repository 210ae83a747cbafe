export const ATTACHMENT_KINDS = [
  'image',
  'text',
  'pdf',
  'spreadsheet',
  'document',
  'file',
] as const;
export type AttachmentKind = (typeof ATTACHMENT_KINDS)[number];

const MEGABYTE = 1024 * 1024;

/** How many bytes the files of a task may have. */
export const ATTACHMENT_LIMITS = { each: 10 * MEGABYTE, together: 25 * MEGABYTE };

/** A file that goes with a prompt. Which content it has depends on its kind. */
export interface Attachment {
  readonly name: string;
  readonly mimeType: string;
  /** In bytes. */
  readonly size: number;
  readonly kind: AttachmentKind;
  readonly dataBase64?: string;
  /** The text found in the file. */
  readonly textContent?: string;
  /** Of an image, in pixels. */
  readonly width?: number;
  readonly height?: number;
}
