/*
 * Gathers the skill texts that go with an assistant message. A skill called with a slash is loaded
 * first, and the runtime then adds others by itself within what is left of the budget.
 */
import { parseSlashInvocation } from '#shared/skills/slash-invocation';

import { createSkillRuntime } from '../skills/skill-runtime';

const MAX_SKILL_CHARS = 10_000;

export interface AppliedSkills {
  readonly names: readonly string[];
  readonly text: string;
}

/** The skill that a message starts with "/name", and those that it plainly needs. */
export function skillsForAssistantMessage(
  message: string,
  projectPath: string | null | undefined,
  budget = MAX_SKILL_CHARS,
): AppliedSkills {
  const call = parseSlashInvocation(message);
  const runtime = createSkillRuntime({
    workspaceRoot: projectPath?.trim() || null,
    preActivated: call ? [call.name] : [],
  });
  const invoked = call && runtime.load(call.name, call.args);
  const own = call && invoked?.ok ? { name: call.name, text: invoked.text } : undefined;
  // The called skill is not cut: one of 12,000 characters leaves 0 of 10,000 for the others.
  const left = Math.max(0, budget - (own?.text.length ?? 0));
  // A call without arguments is matched by the whole message.
  const found = runtime.autoLoad(call?.args || message, left);
  return {
    names: [...(own ? [own.name] : []), ...found.names],
    text: [own?.text, found.text].filter(Boolean).join('\n\n'),
  };
}
