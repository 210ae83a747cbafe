import { z } from '#shared/commands/schema-language';
import { ATTACHMENT_KINDS } from '#shared/records/attachment';

/** A file that goes with a prompt, a schedule or an app run. */
export const attachmentSchema = () =>
  z.object({
    name: z.string().min(1),
    mimeType: z.string().min(1),
    /** In bytes. */
    size: z.int().min(0),
    kind: z.enum(ATTACHMENT_KINDS),
    dataBase64: z.string().optional(),
    /** The text found in the file. */
    textContent: z.string().optional(),
    width: z.int().min(1).optional(),
    height: z.int().min(1).optional(),
  });
