import { type AgentPermissionPolicy, toPermissionPolicy } from '#shared/agent/permissions';
import {
  type AgentPolicy,
  intersectAgentPolicies,
  isApprovalMode,
  normalizeAgentPolicy,
  stricterApprovalMode,
} from '#shared/agent/policy';
import { type JsonRecord, plainText } from '#shared/workflow/json-value';

import { allowCommandForAgent, getAgenticPolicyForProvider } from '../../policy/stored-policies';

/** Fields of a policy as somebody wrote them. */
export type PolicyRestriction = Readonly<Partial<Record<keyof AgentPolicy, string>>>;

interface RunPolicyInput {
  /** The agent that works. Without one, the default policy counts. */
  readonly providerId?: string;
  /** Chosen for this run. It replaces the agent's own mode, also by a looser one. */
  readonly approvalMode?: unknown;
  /** What this run may do at most. */
  readonly restrictTo?: PolicyRestriction;
}

/** What the agent may do in one run: its stored policy, with what the run brings. */
export function agentPermissionPolicy({
  providerId,
  approvalMode,
  restrictTo,
}: RunPolicyInput): AgentPermissionPolicy {
  const stored = () => getAgenticPolicyForProvider(providerId);
  const isFixed = isApprovalMode(approvalMode);
  const own = isFixed ? { ...stored(), approvalMode } : stored();
  const restriction = restrictTo && normalizeAgentPolicy({ ...own, ...restrictTo });
  const policy = restriction ? intersectAgentPolicies(own, restriction) : own;
  return {
    ...toPermissionPolicy(policy),
    ...(!isFixed && {
      liveApprovalMode: () =>
        restriction && restrictTo?.approvalMode
          ? stricterApprovalMode(stored().approvalMode, restriction.approvalMode)
          : stored().approvalMode,
    }),
    ...(providerId && {
      allowCommandForAgent: (entry) => void allowCommandForAgent(providerId, entry),
    }),
  };
}

/** What a workflow step allows at most, by its inputs. Undefined when it restricts nothing. */
export function stepPolicyRestriction(inputs: JsonRecord): PolicyRestriction | undefined {
  const choice = (value: unknown) => (typeof value === 'string' ? value : undefined);
  const list = (value: unknown, separator: string) =>
    Array.isArray(value) ? value.join(separator) : (value ?? undefined) && plainText(value);
  const fields: readonly (readonly [keyof AgentPolicy, string | undefined])[] = [
    ['approvalMode', choice(inputs.approvalMode)],
    ['toolScope', choice(inputs.allowedTools)],
    ['commandPolicy', choice(inputs.commandPolicy)],
    ['customTools', list(inputs.customTools, ',')],
    ['commandAllowlist', list(inputs.commandAllowlist, '\n')],
    ['protectedPaths', list(inputs.protectedPaths, '\n')],
  ];
  const given = fields.filter(([, value]) => value !== undefined);
  return given.length > 0 ? Object.fromEntries(given) : undefined;
}
