import { attachmentKindOf, fallbackMimeType, isTextLikeFile } from '#shared/attachment-kind';
import { startOf } from '#shared/text/start-of';

import { stripDataUrlPrefix } from './base64';
import { type ComposerAttachment, newAttachmentId } from './composer-attachment';

/** Prompts stay small: of longer texts the start goes along. */
export const MAX_ATTACHMENT_TEXT_CHARS = 12_000;

/** Rejects when the file can't be read. */
export async function readAttachmentFile(file: File): Promise<ComposerAttachment> {
  const isImage = file.type.startsWith('image/');
  const about = {
    id: newAttachmentId(),
    name: file.name || (isImage ? 'pasted-image.png' : 'attachment'),
    mimeType: file.type || fallbackMimeType(file.name),
    size: file.size,
    kind: attachmentKindOf(file),
  };
  const isText = !isImage && isTextLikeFile(file);
  const text = isText ? await read(file, 'readAsText') : '';
  if (isText && !text) return { ...about, textContent: text };
  const url = await read(file, 'readAsDataURL');
  // The run gets the whole file, byte for byte.
  if (isText) return { ...about, textContent: shorten(text), dataBase64: stripDataUrlPrefix(url) };
  const content = { ...about, dataBase64: stripDataUrlPrefix(url) };
  return isImage ? { ...content, previewUrl: url, ...(await naturalSize(url)) } : content;
}

function shorten(text: string): string {
  if (text.length <= MAX_ATTACHMENT_TEXT_CHARS) return text;
  return `${startOf(text, MAX_ATTACHMENT_TEXT_CHARS)}\n...[truncated]`;
}

function read(file: File, how: 'readAsText' | 'readAsDataURL'): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => reject(reader.error ?? new Error('Could not read file.'));
    reader[how](file);
  });
}

/** Nothing for a picture that can't be drawn, or that has no size of its own. */
function naturalSize(url: string): Promise<Pick<ComposerAttachment, 'width' | 'height'>> {
  return new Promise((resolve) => {
    const image = new Image();
    image.onload = () => {
      const { naturalWidth: width, naturalHeight: height } = image;
      resolve(width && height ? { width, height } : {});
    };
    image.onerror = () => resolve({});
    image.src = url;
  });
}
