/*
 * Builds the input schemas for an agent's policy, taking the permitted modes, scopes and command
 * rules from the shared policy lists.
 */
import { APPROVAL_ORDER, COMMAND_ORDER, SCOPE_ORDER } from '#shared/agent/policy';
import { z } from '#shared/commands/schema-language';

export const approvalModeSchema = () => z.enum(APPROVAL_ORDER);

/**
 * Every field is required, so a caller sends the whole policy and not just the part that changed.
 */
export const agenticPolicySchema = () =>
  z.object({
    approvalMode: approvalModeSchema(),
    toolScope: z.enum(SCOPE_ORDER),
    customTools: z.string(),
    commandPolicy: z.enum(COMMAND_ORDER),
    commandAllowlist: z.string(),
    protectedPaths: z.string(),
  });
