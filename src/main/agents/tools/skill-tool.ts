import { truncate } from '#shared/agent/texts';

import { logAgent } from '../log-agent';
import type { AgentTool, ToolOutcome, ToolRun } from '../tool';
import { MAX_OBSERVATION, observe } from './outcome';

const NO_SKILLS = { ok: false, error: 'No skills are available in this session.' } as const;
const SHOWN_ARGUMENTS_CHARS = 160;

export const applySkill: AgentTool = ({ context, action }) => {
  const { name, arguments: given } = action;
  if (!name) return observe('use_skill requires "name".');
  const skill = context.skills?.load(name, given ?? '') ?? NO_SKILLS;
  if (!skill.ok) return observe(skill.error);
  const detail = given && `arguments: ${truncate(given, SHOWN_ARGUMENTS_CHARS)}`;
  logAgent(context, 'tool', `Using skill ${name}`, detail);
  context.observeAgent?.({
    category: 'memory',
    name: 'Skill loaded',
    status: 'ok',
    attributes: { skill: name },
  });
  return observe(truncate(skill.text, MAX_OBSERVATION));
};

/** Skills bring files that lie outside the workspace. */
export function readSkillFile({ context }: ToolRun, reference: string): ToolOutcome {
  logAgent(context, 'tool', 'Reading skill file', reference);
  const file = context.skills?.readFile(reference) ?? NO_SKILLS;
  return observe(file.ok ? truncate(file.content, MAX_OBSERVATION) : file.error);
}
