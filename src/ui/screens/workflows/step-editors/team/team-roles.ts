import { lines, splitAtColon } from '#shared/steps/input-rules';
import type { WorkflowStep } from '#shared/workflow/definition';
import { type JsonRecord, isRecord, parseJson, plainText } from '#shared/workflow/json-value';

import { agentIdOf } from '../../agents/agent-choice';
import type { ConfiguredAgent } from '../../agents/workflow-agents';

/** One specialist of a team. */
export interface Role {
  readonly name: string;
  readonly instructions: string;
  /** The configured agent that it works with. */
  readonly providerId?: string | undefined;
  /** Instead of the agent's own model. */
  readonly model?: string | undefined;
}

/** A team can be made of so many roles. Steps that were written by hand may hold others. */
export const TEAM_SIZE = { min: 2, max: 6 };
const MOST_ROLES = 12;

export const teamText = ({ inputs: { agents } }: WorkflowStep): string =>
  (isRecord(agents) || Array.isArray(agents) ? JSON.stringify(agents) : plainText(agents)).trim();

/** The team from JSON, or from lines such as "Critic: look for mistakes | model=m1 | agent=a1". */
export function parseRoles(text: string): Role[] {
  const list = text.startsWith('[') ? parseJson(text) : undefined;
  const roles = Array.isArray(list)
    ? list.filter(isRecord).map(fromRecord)
    : text.startsWith('[')
      ? []
      : lines(text).map(fromLine);
  return roles.filter(({ name, instructions }) => name && instructions).slice(0, MOST_ROLES);
}

/** The same fields as a run reads. */
function fromRecord(agent: JsonRecord): Role {
  const first = (...fields: readonly string[]) =>
    fields.map((field) => plainText(agent[field]).trim()).find(Boolean);
  return {
    name: first('name', 'role') ?? '',
    instructions: first('instructions', 'prompt', 'description') ?? '',
    providerId: first('providerId', 'agentId'),
    model: first('model'),
  };
}

const MODEL = /^model\s*=\s*(.+)$/i;
const PROVIDER = /^(?:provider|agent)(?:Id)?\s*=\s*(.+)$/i;

function fromLine(line: string): Role {
  const [name, rest = ''] = splitAtColon(line);
  const parts = rest
    .split('|')
    .map((part) => part.trim())
    .filter(Boolean);
  const setting = (form: RegExp) => parts.map((part) => form.exec(part)?.[1]).find(Boolean);
  return {
    name,
    instructions: parts.filter((part) => !MODEL.test(part) && !PROVIDER.test(part)).join(' | '),
    providerId: setting(PROVIDER),
    model: setting(MODEL),
  };
}

export function serialiseRoles(roles: readonly Role[]): string {
  const written = roles.map(({ name, instructions, providerId, model }) => ({
    name: name.replace(/\s+/g, ' ').replaceAll(':', ' -').trim(),
    instructions: instructions.trim(),
    ...(providerId && { providerId }),
    ...(model && { model }),
  }));
  return JSON.stringify(
    written
      .filter(({ name, instructions }) => name || instructions)
      .map((role) => ({
        ...role,
        name: role.name || 'Specialist',
        instructions: role.instructions || 'Review the task and provide a useful contribution.',
      })),
  );
}

/** The agent of a role that names none: the step's own one, or else one after the other. */
export function agentForRole(
  step: WorkflowStep,
  position: number,
  agents: readonly ConfiguredAgent[],
): string | undefined {
  const own = agents.find(({ id }) => id === agentIdOf(step));
  return (own ?? agents[position % agents.length])?.id;
}

/** Every role gets its agent here, so that the step needs none of its own. */
export function storeRoles(
  step: WorkflowStep,
  roles: readonly Role[],
  agents: readonly ConfiguredAgent[],
): void {
  const { inputs, metadata } = step;
  inputs['agents'] = serialiseRoles(
    roles.map((role, position) => ({
      ...role,
      providerId: role.providerId || agentForRole(step, position, agents),
    })),
  );
  if (modeOf(step) === 'parallel') {
    inputs['maxConcurrency'] = String(Math.min(Math.max(roles.length, 1), TEAM_SIZE.max));
  }
  delete metadata['providerId'];
  delete metadata['model'];
}

/** One of a few words, as it is compared. */
export const settingOf = ({ inputs }: WorkflowStep, key: string): string =>
  plainText(inputs[key]).trim().toLowerCase();

/** For what is on unless somebody switches it off. */
export const isSwitchedOff = (step: WorkflowStep, key: string): boolean =>
  settingOf(step, key) === 'false';

export const modeOf = (step: WorkflowStep): 'parallel' | 'sequential' =>
  settingOf(step, 'mode') === 'sequential' ? 'sequential' : 'parallel';
