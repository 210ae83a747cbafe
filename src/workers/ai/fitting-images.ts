import { hash } from 'node:crypto';

import type { AiAttachment } from '#shared/worker-calls/ai';

/** In Base64. Services take 5 million for one image, and only so many for a whole request. */
const MOST_CHARACTERS = 1_400_000;
/** In pixels. Models look at no more than that. */
const LONGEST_SIDE = 2048;
const QUALITY = 85;

/** A conversation sends its images again with each question. */
const MOST_KEPT = 24;
const kept = new Map<string, Promise<AiAttachment>>();

/** The attachments with large images, such as photographs from phones, made smaller. */
export const withFittingImages = (attachments: readonly AiAttachment[]): Promise<AiAttachment[]> =>
  Promise.all(
    attachments.map((attachment) => {
      const { kind, dataBase64 } = attachment;
      if (kind !== 'image' || !dataBase64 || dataBase64.length <= MOST_CHARACTERS) {
        return attachment;
      }
      const key = hash('sha1', dataBase64);
      const smaller = kept.get(key) ?? shrink(attachment, dataBase64);
      kept.delete(key);
      kept.set(key, smaller);
      if (kept.size > MOST_KEPT) kept.delete(kept.keys().next().value ?? '');
      return smaller;
    }),
  );

/** What cannot be drawn stays as it is: the service may know it. */
async function shrink(attachment: AiAttachment, dataBase64: string): Promise<AiAttachment> {
  try {
    const { createCanvas, loadImage } = await import('@napi-rs/canvas');
    const image = await loadImage(Buffer.from(dataBase64, 'base64'));
    const scale = Math.min(1, LONGEST_SIDE / Math.max(image.width, image.height));
    const canvas = createCanvas(Math.round(image.width * scale), Math.round(image.height * scale));
    const drawing = canvas.getContext('2d');
    // JPEG has no transparent parts, and would show them black.
    drawing.fillStyle = 'white';
    drawing.fillRect(0, 0, canvas.width, canvas.height);
    drawing.drawImage(image, 0, 0, canvas.width, canvas.height);
    const jpeg = await canvas.encode('jpeg', QUALITY);
    return { ...attachment, mimeType: 'image/jpeg', dataBase64: jpeg.toString('base64') };
  } catch {
    return attachment;
  }
}
