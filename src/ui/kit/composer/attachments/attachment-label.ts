/*
 * Puts the facts of a file into one line of text, shortening `spreadsheet` to `sheet`; an image
 * with a missing or zero side goes without pixels.
 */
import { formatBytes } from '#shared/text/byte-size';

import type { ComposerAttachment } from './composer-attachment';

/** Kind, size and, for images, pixels: "image - 1.5 KB - 640x480". */
export function attachmentLabel({
  kind,
  size,
  width,
  height,
}: Pick<ComposerAttachment, 'kind' | 'size' | 'width' | 'height'>): string {
  const pixels = kind === 'image' && width && height ? ` - ${width}x${height}` : '';
  return `${kind === 'spreadsheet' ? 'sheet' : kind} - ${formatBytes(size)}${pixels}`;
}
