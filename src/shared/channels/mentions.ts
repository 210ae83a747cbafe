import { commandGroup, eventGroup, takes } from '#shared/commands/declare';
import { mentionRefsSchema } from '#shared/commands/inputs/mention-refs';
import { z } from '#shared/commands/schema-language';
import { MENTION_KINDS, type MentionItem, type ResolvedMention } from '#shared/records/mention';

export const events = eventGroup({});

/** What prompts can name with "@": workflows, apps, templates and connectors. */
export const commands = commandGroup('mentions', {
  catalog: {},
  resolve: {},
});

export const contracts = () => ({
  /** Of all kinds, unless some are given. */
  catalog: takes(() =>
    z.object({ kinds: z.array(z.enum(MENTION_KINDS)).max(MENTION_KINDS.length).optional() }),
  ).answers<readonly MentionItem[]>(),
  /** Describes each item once, in the order of the references. */
  resolve: takes(() => z.object({ refs: mentionRefsSchema() })).answers<
    readonly ResolvedMention[]
  >(),
});
