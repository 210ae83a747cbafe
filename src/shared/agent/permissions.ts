import {
  type AgentActionName,
  CONFIGURABLE_AGENT_TOOLS,
  MUTATING_AGENT_TOOLS,
  UNRESTRICTED_AGENT_ACTIONS,
} from './actions';
import { commandFamily } from './commands/command-family';
import {
  classifyCommand,
  type CommandVerdict,
  SAFE_COMMANDS_SUMMARY,
} from './commands/command-safety';
import { hasShellSigns } from './commands/plain-words';
import { isFolderOfPattern, isProtectedPath } from './path-patterns';
import {
  type AgentPolicy,
  type ApprovalMode,
  DEFAULT_AGENT_POLICY,
  DEFAULT_PROTECTED_PATHS,
  normalizeAgentPolicy,
  splitCommandList,
  splitPolicyList,
} from './policy';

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

/** What a stored policy means for a run. Without one, the default policy does. */
export function toPermissionPolicy(
  policy: AgentPolicy = DEFAULT_AGENT_POLICY,
): AgentPermissionPolicy {
  const tools = splitPolicyList(policy.customTools);
  const protectedPaths = splitPolicyList(policy.protectedPaths);
  return {
    approvalMode: policy.approvalMode,
    toolScope: policy.toolScope,
    customTools: CONFIGURABLE_AGENT_TOOLS.map(({ id }) => id).filter((id) => tools.includes(id)),
    commandPolicy: policy.commandPolicy,
    commandAllowlist: splitCommandList(policy.commandAllowlist),
    protectedPaths: protectedPaths.length > 0 ? protectedPaths : DEFAULT_PROTECTED_PATHS,
    immutablePaths: [],
  };
}

export function isToolAllowed(
  { toolScope, customTools }: AgentPermissionPolicy,
  tool: AgentActionName,
): boolean {
  if (toolScope === 'all' || UNRESTRICTED_AGENT_ACTIONS.includes(tool)) return true;
  if (toolScope === 'readOnly') return !MUTATING_AGENT_TOOLS.includes(tool);
  return (
    customTools.includes(tool) || (tool === 'patch_file' && customTools.includes('write_file'))
  );
}

/** What "safe" makes of a command of this agent: what it may not read, no command shows it unasked. */
export function judgeCommand(
  { protectedPaths }: Pick<AgentPermissionPolicy, 'protectedPaths'>,
  command: string,
): CommandVerdict {
  const verdict = classifyCommand(command);
  if (verdict.verdict !== 'safe') return verdict;
  const named = command
    .split(/[\s:=,]+/)
    .find(
      (path) => isProtectedPath(path, protectedPaths) || isFolderOfPattern(path, protectedPaths),
    );
  return named ? { verdict: 'unknown', reason: `"${named}" is a protected path.` } : verdict;
}

/** Whether a command runs without anybody being asked. */
export function isCommandAllowed(
  policy: Pick<AgentPermissionPolicy, 'commandPolicy' | 'commandAllowlist' | 'protectedPaths'>,
  line: string,
): boolean {
  const { commandPolicy, commandAllowlist } = policy;
  const command = line.trim();
  if (!command || commandPolicy === 'none') return false;
  if (commandPolicy === 'any') return true;
  if (commandPolicy === 'safe' && judgeCommand(policy, command).verdict === 'safe') return true;
  if (hasShellSigns(command)) return false;
  return commandAllowlist.some((entry) => command === entry || command.startsWith(`${entry} `));
}

/** Tells the model which commands it can use. */
export function describeCommandPolicy({
  commandPolicy,
  commandAllowlist,
}: AgentPermissionPolicy): string {
  switch (commandPolicy) {
    case 'any':
      return 'Commands are unrestricted, so this was refused for another reason — check the message above.';
    case 'none':
      return 'This project runs no commands at all. Complete the work with file actions (write_file, patch_file) and call finish; verification runs separately afterwards.';
    case 'allowlist':
      return commandAllowlist.length > 0
        ? `Only these commands are permitted: ${commandAllowlist.join(', ')}. Use one of them exactly, or continue with file actions.`
        : 'The allowlist for this project is empty, so no command can run. Complete the work with file actions and call finish.';
    case 'safe':
      return `${SAFE_COMMANDS_SUMMARY} Restore with the manifest's own command, with no package named (npm install|ci, pnpm/yarn/bun install, pip install -r <file>, go mod download, cargo fetch, dotnet restore, composer install, bundle install). To add a dependency, write it into the manifest with a file action, then restore. Send one command per action (no && or |), in plain words: the user is asked about quotes, wildcards and unusual options. Make source changes with file actions (write_file, patch_file).`;
  }
}

/** Says what a policy, as somebody edits it, makes of a command. */
export function checkCommandAgainstPolicy(
  edited: unknown,
  command: string,
): { readonly allowed: boolean; readonly reason: string } {
  if (!command.trim()) {
    return { allowed: false, reason: 'Type a command to check it against this policy.' };
  }
  const policy = toPermissionPolicy(normalizeAgentPolicy(edited));
  const { approvalMode, commandPolicy } = policy;
  if (isCommandAllowed(policy, command)) return ALLOWED[approvalMode];
  const { verdict, reason } = judgeCommand(policy, command);
  if (commandPolicy === 'safe' && verdict === 'unknown' && approvalMode !== 'readOnly') {
    const choices = commandFamily(command)
      ? 'you can allow it once, for the run, or always'
      : 'each time anew';
    return {
      allowed: false,
      reason: `Not covered by Safe: ${reason} The agent will ask you before running it — ${choices}.`,
    };
  }
  const why = commandPolicy === 'safe' ? reason : describeCommandPolicy(policy);
  return { allowed: false, reason: `Blocked: ${why}` };
}

/** What the approval mode makes of a command that the command policy allows. */
const ALLOWED = {
  auto: { allowed: true, reason: 'Allowed — the agent can run this without asking.' },
  review: { allowed: true, reason: 'Allowed — the agent will ask you before running it.' },
  readOnly: {
    allowed: false,
    reason:
      'The command policy permits it, but read-only mode stops the agent running any command.',
  },
} as const;
