import { commandGroup, eventGroup, takes } from '#shared/commands/declare';
import { secretNameSchema, workflowSecretScopeSchema } from '#shared/commands/inputs/secret';
import { z } from '#shared/commands/schema-language';
import type { SecretKeyEntry } from '#shared/records/secret';

export const events = eventGroup({});

/** Secrets for templates: those of one workflow, or without `workflowId` the global ones. */
export const commands = commandGroup('secrets', {
  list: {},
  set: {},
  delete: {},
});

const namedSecretSchema = () => workflowSecretScopeSchema().extend({ key: secretNameSchema() });

/** Values go in and never come out. */
export const contracts = () => ({
  list: takes(workflowSecretScopeSchema).answers<readonly SecretKeyEntry[]>(),
  set: takes(() => namedSecretSchema().extend({ value: z.string().min(1) })).answers<{
    readonly ok: true;
  }>(),
  delete: takes(namedSecretSchema).answers<{ readonly ok: true }>(),
});
