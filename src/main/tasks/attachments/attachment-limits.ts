import { type Attachment, ATTACHMENT_LIMITS } from '#shared/records/attachment';

/** Fails with a sentence for the user when a task cannot take these files. */
export function validateAttachments(attachments: readonly Attachment[] = []): void {
  let total = 0;
  for (const attachment of attachments) {
    const { name, dataBase64, textContent } = attachment;
    if (!dataBase64 && !textContent) throw new Error(`"${name}" has no readable content.`);
    const bytes = bytesOf(attachment);
    if (bytes > ATTACHMENT_LIMITS.each) {
      throw new Error(`"${name}" exceeds the 10 MB attachment limit.`);
    }
    total += bytes;
  }
  if (total > ATTACHMENT_LIMITS.together) {
    throw new Error('Attachments exceed the 25 MB total limit.');
  }
}

/** The size that a file says, or the one that it has, whichever is greater. */
export function bytesOf({ size, dataBase64, textContent }: Attachment): number {
  const actual = dataBase64
    ? Buffer.byteLength(dataBase64, 'base64')
    : Buffer.byteLength(textContent ?? '');
  return Math.max(actual, size);
}
