import type { Attachment } from '#shared/records/attachment';

import { desktop } from '../../desktop/desktop';

const MAX_BYTES = 5 * 1024 * 1024;
const LARGEST = { maxWidth: 2560, maxHeight: 1440 };

/** The smaller format comes second, for what is too large in the first. */
const FORMATS = [
  { type: 'image/png', ending: 'png' },
  { type: 'image/jpeg', ending: 'jpg', quality: 0.82 },
] as const;

/** Takes a picture of the primary screen, small enough to go along with a message. */
export async function capturePrimaryScreen(): Promise<Attachment> {
  const { system } = desktop();
  const screen = await system.captureScreen();
  if (screen.length === 0) {
    throw new Error(
      'No screen image is available. Check the operating-system screen recording permission.',
    );
  }
  const time = new Date().toISOString().replace(/[:.]/g, '-');
  for (const { ending, ...format } of FORMATS) {
    const { data, width, height } = await system.redrawImage(screen, { ...format, ...LARGEST });
    if (data.length > MAX_BYTES) continue;
    return {
      name: `screen-${time}.${ending}`,
      mimeType: format.type,
      size: data.length,
      kind: 'image',
      dataBase64: Buffer.from(data).toString('base64'),
      width,
      height,
    };
  }
  throw new Error('The captured image exceeds the 5 MB attachment limit.');
}
