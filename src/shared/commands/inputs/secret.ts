import { z } from '#shared/commands/schema-language';

export const secretNameSchema = () =>
  z
    .string()
    .min(1)
    .max(128)
    .regex(
      /^[A-Za-z][A-Za-z0-9_.-]*$/,
      'Secret name must start with a letter and contain only letters, numbers, underscore, dot, or dash.',
    );

/** The secrets of one workflow, or the global ones when none is named. */
export const workflowSecretScopeSchema = () =>
  z.object({
    workflowId: z.string().min(1).max(200).optional(),
  });
