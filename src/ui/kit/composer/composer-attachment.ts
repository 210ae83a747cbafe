import type { z } from 'zod';

import type { attachmentSchema } from '#shared/commands/inputs/attachment';

/** A file in a prompt field. `id` and `previewUrl` stay in the window. */
export interface ComposerAttachment extends z.output<typeof attachmentSchema> {
  readonly id: string;
  /** A data URL, for images. */
  readonly previewUrl?: string;
}
