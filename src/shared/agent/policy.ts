import { oneOf } from '#shared/one-of';

/** The choices of an agent policy, loosest first. */
export const APPROVAL_ORDER = ['auto', 'review', 'readOnly'] as const;
export const SCOPE_ORDER = ['all', 'custom', 'readOnly'] as const;
export const COMMAND_ORDER = ['any', 'safe', 'allowlist', 'none'] as const;

export type ApprovalMode = (typeof APPROVAL_ORDER)[number];

/** What an agent may do, and when it must ask. Lists are texts, split at commas and line breaks. */
export interface AgentPolicy {
  readonly approvalMode: ApprovalMode;
  readonly toolScope: (typeof SCOPE_ORDER)[number];
  /** The allowed tools when the scope is "custom". */
  readonly customTools: string;
  readonly commandPolicy: (typeof COMMAND_ORDER)[number];
  readonly commandAllowlist: string;
  readonly protectedPaths: string;
}

export const DEFAULT_PROTECTED_PATHS = [
  '.env',
  '.env.*',
  '*.pem',
  '*.key',
  'secrets/**',
  '.git/**',
] as const;

export const DEFAULT_AGENT_POLICY: AgentPolicy = {
  approvalMode: 'auto',
  toolScope: 'all',
  customTools: '',
  commandPolicy: 'safe',
  commandAllowlist: '',
  protectedPaths: DEFAULT_PROTECTED_PATHS.join('\n'),
};

/** A complete policy from anything: what is missing or unknown takes the default. */
export function normalizeAgentPolicy(policy: unknown): AgentPolicy {
  const given: Partial<Record<keyof AgentPolicy, unknown>> = Object(policy);
  const text = (name: 'customTools' | 'commandAllowlist' | 'protectedPaths') => {
    const value = given[name];
    return typeof value === 'string' ? value : DEFAULT_AGENT_POLICY[name];
  };
  return {
    approvalMode: oneOf(given.approvalMode, APPROVAL_ORDER, DEFAULT_AGENT_POLICY.approvalMode),
    toolScope: oneOf(given.toolScope, SCOPE_ORDER, DEFAULT_AGENT_POLICY.toolScope),
    customTools: text('customTools'),
    commandPolicy: oneOf(given.commandPolicy, COMMAND_ORDER, DEFAULT_AGENT_POLICY.commandPolicy),
    commandAllowlist: text('commandAllowlist'),
    protectedPaths: text('protectedPaths'),
  };
}
