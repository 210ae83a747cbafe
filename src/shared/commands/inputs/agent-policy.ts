import { z } from 'zod';

export const approvalModeSchema = z.enum(['auto', 'review', 'readOnly']);

export const agenticPolicySchema = z.object({
  approvalMode: approvalModeSchema,
  toolScope: z.enum(['all', 'readOnly', 'custom']),
  customTools: z.string(),
  commandPolicy: z.enum(['any', 'safe', 'allowlist', 'none']),
  commandAllowlist: z.string(),
  protectedPaths: z.string(),
});
