import {
  type AgentPolicy,
  type ApprovalMode,
  normalizeAgentPolicy,
  splitCommandList,
  splitPolicyList,
} from '#shared/agent/policy';
import { IPC_EVENTS } from '#shared/channels';
import { SETTING_FIELDS } from '#shared/settings/app-settings';

import { eventBus } from '../core/event-bus';
import { safeParse } from '../database/client';
import { settingsRepo } from '../database/repos/settings-repo';

const AGENT_POLICY = SETTING_FIELDS.agenticPolicy;
const ownKey = (providerId: string) => `${AGENT_POLICY.key}.${providerId}`;

/** The policy of every agent that has none of its own. */
export function getDefaultAgenticPolicy(): AgentPolicy {
  return AGENT_POLICY.read(settingsRepo.get(AGENT_POLICY.key));
}

export function getAgenticPolicyForProvider(providerId?: string): AgentPolicy {
  const own = providerId && safeParse<unknown>(settingsRepo.get(ownKey(providerId)), null);
  return own ? normalizeAgentPolicy(own) : getDefaultAgenticPolicy();
}

export function setAgenticPolicyForProvider(providerId: string, policy: unknown): void {
  settingsRepo.set(ownKey(providerId), JSON.stringify(normalizeAgentPolicy(policy)));
}

/** Answers the agent's whole policy after the change. */
export function setAgentApprovalMode(providerId: string, approvalMode: ApprovalMode): AgentPolicy {
  return change(providerId, () => ({ approvalMode }));
}

/** From now on the agent runs commands that begin like this without asking. */
export function allowCommandForAgent(providerId: string, entry: string): AgentPolicy {
  return change(providerId, ({ commandAllowlist }) => ({
    commandAllowlist: splitPolicyList([...splitCommandList(commandAllowlist), entry]).join('\n'),
  }));
}

function change(
  providerId: string,
  changed: (policy: AgentPolicy) => Partial<AgentPolicy>,
): AgentPolicy {
  const stored = getAgenticPolicyForProvider(providerId);
  const policy = { ...stored, ...changed(stored) };
  setAgenticPolicyForProvider(providerId, policy);
  // Every window shows how much the agent may do.
  eventBus.publish(IPC_EVENTS.providersUpdated, { id: providerId });
  return policy;
}
