import { oneOf } from '#shared/one-of';

import { CONFIGURABLE_AGENT_TOOLS, MUTATING_AGENT_TOOLS } from './actions';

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

export const isApprovalMode = (value: unknown): value is ApprovalMode =>
  APPROVAL_ORDER.some((mode) => mode === value);

export const stricterApprovalMode = (a: ApprovalMode, b: ApprovalMode): ApprovalMode =>
  stricter(APPROVAL_ORDER, a, b);

const stricter = <Choice>(order: readonly Choice[], a: Choice, b: Choice): Choice =>
  order.indexOf(b) > order.indexOf(a) ? b : a;

/** The items of a list, or of a text with commas or line breaks between them. Each comes once. */
export const splitPolicyList = (value: string | readonly string[]): string[] => {
  const items = typeof value === 'string' ? value.split(/[,\r\n]/) : value;
  return [...new Set(items.map((item) => item.trim()).filter(Boolean))];
};

/** Commands may have commas of their own, so that a whole line is one more entry. */
export const splitCommandList = (value: string): string[] =>
  splitPolicyList(value.split(/[\r\n]+/).flatMap((line) => [line, ...splitPolicyList(line)]));

/** What both policies allow. */
export function intersectAgentPolicies(a: AgentPolicy, b: AgentPolicy): AgentPolicy {
  return {
    approvalMode: stricterApprovalMode(a.approvalMode, b.approvalMode),
    ...commonTools(a, b),
    commandPolicy: stricter(COMMAND_ORDER, a.commandPolicy, b.commandPolicy),
    commandAllowlist: commonCommands(a, b).join('\n'),
    protectedPaths: splitPolicyList(
      [a, b].flatMap(({ protectedPaths }) => splitPolicyList(protectedPaths)),
    ).join('\n'),
  };
}

function commonCommands(a: AgentPolicy, b: AgentPolicy): string[] {
  const inA = splitCommandList(a.commandAllowlist);
  const inB = splitCommandList(b.commandAllowlist);
  if (a.commandPolicy !== 'allowlist') return inB;
  return b.commandPolicy === 'allowlist' ? inA.filter((entry) => inB.includes(entry)) : inA;
}

const READ_ONLY_TOOLS: readonly string[] = CONFIGURABLE_AGENT_TOOLS.filter(
  ({ mutating }) => !mutating,
).map(({ id }) => id);

/** The tools that a policy is restricted to, if it is. */
const toolsOf = ({ toolScope, customTools }: AgentPolicy): readonly string[] | undefined =>
  ({ all: undefined, readOnly: READ_ONLY_TOOLS, custom: splitPolicyList(customTools) })[toolScope];

function commonTools(
  a: AgentPolicy,
  b: AgentPolicy,
): Pick<AgentPolicy, 'toolScope' | 'customTools'> {
  const [inA, inB] = [toolsOf(a), toolsOf(b)];
  const tools = inA && inB ? inA.filter((tool) => inB.includes(tool)) : (inA ?? inB);
  if (!tools) return { toolScope: 'all', customTools: '' };
  const changesNothing = !MUTATING_AGENT_TOOLS.some((tool) => tools.includes(tool));
  return changesNothing && READ_ONLY_TOOLS.every((tool) => tools.includes(tool))
    ? { toolScope: 'readOnly', customTools: '' }
    : { toolScope: 'custom', customTools: tools.join(',') };
}
