import type { AgentActionName } from './actions';
import type { AgentPolicy, ApprovalMode } from './policy';

/** What the agent may do during one run. All sessions of the run share this object. */
export interface AgentPermissionPolicy {
  readonly approvalMode: ApprovalMode;
  readonly toolScope: AgentPolicy['toolScope'];
  /** The allowed tools when the scope is "custom". */
  readonly customTools: readonly AgentActionName[];
  readonly commandPolicy: AgentPolicy['commandPolicy'];
  /** Grows when the user always allows a command. */
  commandAllowlist: readonly string[];
  /** The agent neither reads nor changes these. Never empty. */
  readonly protectedPaths: readonly string[];
  /** The agent reads these, and changes none. */
  readonly immutablePaths: readonly string[];
  /** The mode in force now, in a run that follows its agent's stored mode. */
  liveApprovalMode?(): ApprovalMode;
  /** Keeps a command as allowed for all later runs of the agent. */
  allowCommandForAgent?(entry: string): void;
}
