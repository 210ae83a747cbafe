/*
 * Draws the region onto a canvas of its own size, so it is neither enlarged nor reduced, and
 * encodes it in one format after the other until the decoded size fits the attachment limit. PNG
 * loses nothing, so JPEG is used only when the PNG is too large. Failures come back as strings,
 * which callers tell from an attachment by their type.
 */
import type { Attachment } from '#shared/records/attachment';

import { base64DecodedSize, stripDataUrlPrefix } from '../../kit/composer/attachments/base64';
import { MAX_COMPOSER_ATTACHMENT_BYTES } from '../../kit/composer/attachments/composer-attachment';
import type { PixelRect } from '../../kit/composer/attachments/crop-rect';

/** The smaller format comes second, for what is too large in the first. */
const formats = [
  { mimeType: 'image/png', ending: 'png' },
  { mimeType: 'image/jpeg', ending: 'jpg', quality: 0.85 },
];

/** Cuts a region, given in the image's own pixels, out of an image. */
export function cropImage(
  image: HTMLImageElement,
  { x, y, width, height }: PixelRect,
): Attachment | 'no-canvas' | 'too-large' {
  const canvas = document.createElement('canvas');
  canvas.width = width;
  canvas.height = height;
  const context = canvas.getContext('2d');
  if (!context) return 'no-canvas';
  context.drawImage(image, x, y, width, height, 0, 0, width, height);

  for (const { mimeType, ending, quality } of formats) {
    const dataBase64 = stripDataUrlPrefix(canvas.toDataURL(mimeType, quality));
    const size = base64DecodedSize(dataBase64);
    if (size > MAX_COMPOSER_ATTACHMENT_BYTES) continue;
    // Colons are not allowed in file names on Windows, so 12:30:45.678Z becomes 12-30-45-678Z.
    const time = new Date().toISOString().replace(/[:.]/g, '-');
    const name = `screen-region-${time}.${ending}`;
    return { name, mimeType, size, kind: 'image', dataBase64, width, height };
  }
  return 'too-large';
}
