/*
 * Turns a slash request into a skill and its arguments, and renders that skill as text for the
 * agent's goal. The two halves are separate, so a caller can use the skill's name and model before
 * it asks for the text.
 */
import { messageOf } from '#shared/errors';
import type { SkillDetail } from '#shared/skills/skill-summary';
import { parseSlashInvocation, substituteSkillArguments } from '#shared/skills/slash-invocation';

import { createLogger } from '../../core/logger';
import { skillRegistry } from '../../skills/skill-registry';

const log = createLogger('vibe-agentic-service');

const MAX_LISTED_FILES = 50;

export interface SkillInvocation {
  readonly skill: SkillDetail;
  readonly args: string;
}

/** The skill that a request like "/code-review src" starts. Null for every other request. */
export function resolveSkillInvocation(
  instruction: string,
  workspaceRoot: string,
): SkillInvocation | null {
  const call = parseSlashInvocation(instruction);
  if (!call) return null;
  try {
    // The skill is looked up by its exact name among those active for this workspace. An unknown
    // name or a skill that users may not invoke gives null, and the request then counts as plain
    // text.
    const skill = skillRegistry.active(workspaceRoot).find(({ name }) => name === call.name);
    return skill?.userInvocable ? { skill, args: call.args } : null;
  } catch (error) {
    log.warn('Skills cannot be read, so a request is taken as it stands', {
      skill: call.name,
      error: messageOf(error),
    });
    return null;
  }
}

/** The instructions of the skill, for the agent's goal. */
export function invokedSkillSection({ skill, args }: SkillInvocation): string {
  const { name, body, files } = skill;
  const lines = [
    `# Skill invoked by the user: /${name}`,
    'The user started this skill explicitly. Follow its instructions for this request; the request above is its input.',
    '',
    substituteSkillArguments(body, args).trim(),
  ];
  // The list stops at 50 names without saying so: with 60 files, the last 10 are not mentioned.
  if (files.length > 0) {
    lines.push(
      '',
      `Bundled files (read with read_file, path skill://${name}/<file>):`,
      ...files.slice(0, MAX_LISTED_FILES).map((file) => `- ${file}`),
    );
  }
  return lines.join('\n');
}
