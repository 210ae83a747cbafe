/*
 * Turns an agent's request into what is shown of it: a name for its surface, an icon with a title,
 * and the remaining time as clock text.
 */
import { isAgentActionName } from '#shared/agent/actions';
import { AGENT_TOOLS } from '#shared/agent/agent-tools';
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

const approvalOf = (action: string): Heading | undefined =>
  isAgentActionName(action) ? AGENT_TOOLS[action].approval : undefined;

/**
 * A question is its own title. An action takes the approval entry of its tool; an unknown name, or
 * a tool without such an entry, gets the general shield heading.
 */
export function requestHeading(request: AgentRequest): Heading {
  return request.kind === 'question'
    ? { icon: 'help-circle', title: request.question }
    : (approvalOf(request.action) ?? { icon: 'shield', title: 'Allow this action?' });
}

/** 0:59 or 75:00 */
export function formatRemaining(seconds: number): string {
  // Expects whole seconds: 65 gives 1 and 5, padded to 1:05.
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`;
}
