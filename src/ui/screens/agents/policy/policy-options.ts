/*
 * Gives the choices of an agent policy the words that the screens show. The texts are kept by id,
 * and the exported lists put them in the order that the shared policy module sets. summarizePolicy
 * joins the labels of the three main choices into one line.
 */
import { type AgentPolicy, COMMAND_ORDER, SCOPE_ORDER } from '#shared/agent/policy';

import { APPROVAL_MODE_OPTIONS } from '../../../kit/agent/approval-modes';

type ToolScope = AgentPolicy['toolScope'];
type CommandPolicy = AgentPolicy['commandPolicy'];

/**
 * The Record type demands an entry for each scope, so a new scope without words does not compile.
 * The order of entries here has no effect on the screens.
 */
const SCOPES: Readonly<Record<ToolScope, { label: string; description: string }>> = {
  all: { label: 'All tools', description: 'The agent may use every tool.' },
  custom: { label: 'Chosen tools', description: 'The agent may use only the tools ticked here.' },
  readOnly: {
    label: 'Looking only',
    description: 'The agent may list, read, search and fetch, and change nothing.',
  },
};

const COMMANDS: Readonly<
  Record<CommandPolicy, { label: string; short: string; description: string }>
> = {
  any: {
    label: 'Any command',
    short: 'Any',
    description:
      'Every command runs, also those that delete files, publish or change this machine. Use it only where nothing can be lost.',
  },
  safe: {
    label: 'Safe commands',
    short: 'Safe',
    description:
      "The project's own tools run: build, test, lint, format and restoring dependencies. What deletes, publishes or never ends is refused, and you are asked about the rest. This is no wall: an agent that may edit package.json and run npm test can run anything.",
  },
  allowlist: {
    label: 'Listed commands',
    short: 'Listed',
    description: 'Only the commands listed here run.',
  },
  none: { label: 'No commands', short: 'None', description: 'The agent runs no command at all.' },
};

/** The choices of a policy in the words of the screens, loosest first. */
export const approvalModes = APPROVAL_MODE_OPTIONS;
/**
 * Each item joins an id with its texts, as in id "all" with the label "All tools".
 */
export const toolScopes = SCOPE_ORDER.map((id) => ({ id, ...SCOPES[id] }));
export const commandPolicies = COMMAND_ORDER.map((id) => ({ id, ...COMMANDS[id] }));

/** "Work without asking · All tools · Safe commands" */
export function summarizePolicy({ approvalMode, toolScope, commandPolicy }: AgentPolicy): string {
  // An approval mode without an option shows its bare id. The scope and the command policy have no
  // such fallback and must be known ids.
  const approval = approvalModes.find(({ id }) => id === approvalMode)?.label ?? approvalMode;
  return [approval, SCOPES[toolScope].label, COMMANDS[commandPolicy].label].join(' · ');
}
