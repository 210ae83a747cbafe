import { z } from 'zod';

import { answers, commandGroup, eventGroup, takes } from '#shared/commands/declare';
import type { WorkflowDefinition } from '#shared/workflow/definition';

export const events = eventGroup({});

/** Encrypted sharing of workflows from person to person. */
export const commands = commandGroup('workflow', {
  p2pPublicKey: {},
  exportEncrypted: {},
  importEncrypted: {},
});

export const contracts = () => ({
  /** The key for which others seal workflows, so that only this profile can open them. */
  p2pPublicKey: answers<{ readonly publicKey: string }>(),
  /** The workflow as a text that only the holder of the key can open. */
  exportEncrypted: takes(() =>
    z.object({ id: z.string().min(1), recipientPublicKey: z.string().min(1).max(500) }),
  ).answers<{ readonly payload: string }>(),
  /** Stores the workflow of such a text as a new one. */
  importEncrypted: takes(() =>
    z.object({ payload: z.string().min(1).max(5_000_000) }),
  ).answers<WorkflowDefinition>(),
});
