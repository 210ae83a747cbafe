import type { AgentRequest } from '#shared/agent/requests';

import type { IconName } from '../../icon/icons';

export const SURFACES: Record<AgentRequest['surface'], string> = {
  vibe: 'Vibe',
  project: 'Project build',
  workflow: 'Workflow',
  assistant: 'Assistant',
  refine: 'Task refinement',
};

interface Heading {
  readonly icon: IconName;
  readonly title: string;
}

const APPROVALS: Readonly<Record<string, Heading>> = {
  run_command: { icon: 'terminal', title: 'Run this command?' },
  write_file: { icon: 'file-text', title: 'Write this file?' },
  patch_file: { icon: 'edit', title: 'Edit this file?' },
  delete_file: { icon: 'trash', title: 'Delete this file?' },
  rename_file: { icon: 'file', title: 'Rename this file?' },
  create_directory: { icon: 'folder', title: 'Create this folder?' },
  call_mcp_tool: { icon: 'plug', title: 'Use this tool?' },
};

export function requestHeading(request: AgentRequest): Heading {
  return request.kind === 'question'
    ? { icon: 'help-circle', title: request.question }
    : (APPROVALS[request.action] ?? { icon: 'shield', title: 'Allow this action?' });
}

/** 0:59 or 75:00 */
export function formatRemaining(seconds: number): string {
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`;
}
