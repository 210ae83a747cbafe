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
  if (!isImage) return content;
  const preview = (await drawPreview(file)) ?? { previewUrl: url, ...(await naturalSize(url)) };
  return { ...content, ...preview };
}

/** The longer side of a preview, in pixels. */
const PREVIEW_LENGTH = 192;

/**
 * The size of a picture, and a small copy to show: the window would stand still for as long as it reads
 * the picture itself. Undefined for what has no pixels, such as SVG.
 */
async function drawPreview(
  file: File,
): Promise<Pick<ComposerAttachment, 'previewUrl' | 'width' | 'height'> | undefined> {
  let picture: ImageBitmap;
  try {
    picture = await createImageBitmap(file);
  } catch {
    return undefined;
  }
  const { width, height } = picture;
  const scale = Math.min(1, PREVIEW_LENGTH / Math.max(width, height));
  const canvas = document.createElement('canvas');
  canvas.width = Math.ceil(width * scale);
  canvas.height = Math.ceil(height * scale);
  canvas.getContext('2d')?.drawImage(picture, 0, 0, canvas.width, canvas.height);
  picture.close();
  return { previewUrl: canvas.toDataURL(), width, height };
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
