import { z } from '#shared/commands/schema-language';
import { MENTION_KINDS, MENTION_MAX_REFS } from '#shared/records/mention';

/** What a prompt names with "@". */
export const mentionRefsSchema = () =>
  z
    .array(
      z.object({
        kind: z.enum(MENTION_KINDS),
        id: z.string().min(1).max(200),
        label: z.string().max(300).default(''),
      }),
    )
    .max(MENTION_MAX_REFS);
