import { answers, commandGroup, eventGroup, takes } from '#shared/commands/declare';
import { z } from '#shared/commands/schema-language';
import type { WorkflowDefinition } from '#shared/workflow/definition';

export const events = eventGroup({});

/** Encrypted sharing of workflows from person to person. */
export const commands = commandGroup('workflow', {
  p2pPublicKey: {},
  exportEncrypted: {},
  importEncrypted: {},
});

/** In characters. */
const LONGEST_KEY = 500;
export const LONGEST_SHARED_TEXT = 5_000_000;

export const contracts = () => ({
  /** The key for which others seal workflows, so that only this profile can open them. */
  p2pPublicKey: answers<{ readonly publicKey: string }>(),
  /** The workflow as a text that only the holder of the key can open. */
  exportEncrypted: takes(() =>
    z
      .object({ id: z.string().min(1), recipientPublicKey: z.string().min(1) })
      .refine(({ recipientPublicKey }) => recipientPublicKey.length <= LONGEST_KEY, {
        error: 'That public key is not a valid Orvane sharing key.',
      }),
  ).answers<{ readonly payload: string }>(),
  /** Stores the workflow of such a text as a new one. */
  importEncrypted: takes(() =>
    z
      .object({ payload: z.string().min(1) })
      .refine(({ payload }) => payload.length <= LONGEST_SHARED_TEXT, {
        error: 'That text is too long to be an encrypted workflow.',
      }),
  ).answers<WorkflowDefinition>(),
});
