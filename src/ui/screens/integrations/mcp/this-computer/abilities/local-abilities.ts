import type { McpServerConfig, McpServerStatus } from '#shared/records/mcp-server';

import type { IconName } from '../../../../../kit/icon/icons';

/** Something that Orvane can do on this computer. */
export interface LocalAbility {
  readonly id: string;
  readonly name: string;
  readonly description: string;
  readonly icon: IconName;
  /** Starts the local server that gives it. Without one, it is part of Orvane. */
  readonly command?: string;
  /** The server works in a folder that the user chooses. */
  readonly needsFolder?: true;
}

export const LOCAL_ABILITIES: readonly LocalAbility[] = [
  {
    id: 'files',
    name: 'Workspace files',
    description: 'Read, search and change the files that a run works on.',
    icon: 'file-text',
  },
  {
    id: 'git',
    name: 'Git',
    description: 'See what changed, commit it and switch branches in the workspace of a run.',
    icon: 'git',
  },
  {
    id: 'memory',
    name: 'Memory',
    description: 'Remember facts from earlier conversations and runs, and recall them later.',
    icon: 'history',
    command: 'npx -y @modelcontextprotocol/server-memory',
  },
  {
    id: 'folder',
    name: 'A folder of yours',
    description: 'Read and change the files in one folder that you choose, and nowhere else.',
    icon: 'folder-open',
    command: 'npx -y @modelcontextprotocol/server-filesystem',
    needsFolder: true,
  },
];

/** Each has a record of its own, so that switching it off removes no server of the user. */
export const serverIdOf = ({ id }: LocalAbility): string => `ability-${id}`;

export interface AbilityRow {
  readonly ability: LocalAbility;
  readonly state: 'builtin' | 'off' | 'starting' | 'ready' | 'error';
  readonly label: string;
  readonly error: string | null;
}

const LABELS = {
  builtin: 'Built in',
  ready: 'Ready',
  starting: 'Starting…',
  error: 'Needs attention',
  off: 'Off',
} as const;

export function abilityRow(
  ability: LocalAbility,
  servers: readonly McpServerConfig[],
  statuses: ReadonlyMap<string, McpServerStatus>,
): AbilityRow {
  const id = serverIdOf(ability);
  const isOn = servers.some((server) => server.id === id);
  const state = ability.command ? stateOf(isOn, statuses.get(id)) : 'builtin';
  const error = state === 'error' ? (statuses.get(id)?.error ?? null) : null;
  return { ability, state, label: LABELS[state], error };
}

function stateOf(isOn: boolean, status: McpServerStatus | undefined): AbilityRow['state'] {
  if (!isOn) return 'off';
  if (status?.connected) return 'ready';
  return status?.error ? 'error' : 'starting';
}
