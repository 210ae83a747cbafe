/*
 * Turns a need in the user's words into the text of a SKILL.md. The model is asked for three plain
 * strings, and the front matter is put together here, so its form does not depend on the model.
 * Input and answer are both checked, and a `SkillError` tells of what is missing.
 */
import { SKILL_NAME_MAX, skillTemplate, toSkillName } from '#shared/skills/skill-file';
import { extractJson } from '#shared/text/extract-json';
import { textOf } from '#shared/workflow/drafting/loose-values';
import { recordOf } from '#shared/workflow/json-value';

import { createAiGateway } from '../providers/gateway/ai-gateway';
import { resolveGenerationProviders } from '../providers/generation-providers';
import { SkillError } from './skill-error';

const TEXT = { type: 'string' };
/**
 * Each field is required and no other is allowed, matching what the request asks for in words.
 */
const SKILL_DRAFT_SCHEMA = {
  type: 'object',
  properties: { name: TEXT, description: TEXT, instructions: TEXT },
  required: ['name', 'description', 'instructions'],
  additionalProperties: false,
};

const SYSTEM =
  'You write agent skills: concise, reusable instructions that an AI coding agent loads when a task matches them. Answer with JSON only.';

const request = (need: string): string => `Write a skill for this need:

${need}

Answer with a JSON object that has:
- "name": a lowercase identifier with hyphens, at most ${SKILL_NAME_MAX} characters.
- "description": one or two sentences that say what the skill does and when to use it. The agent decides from them alone whether to load it.
- "instructions": Markdown without front matter, with the sections "When to use", "Instructions" (numbered, concrete steps that can be checked) and "Examples".`;

/** Has a model write a skill. Nothing is stored. */
export async function draftSkill(
  { prompt, providerId, model }: { prompt: string; providerId?: string; model?: string },
  signal?: AbortSignal,
): Promise<{ name: string; description: string; content: string }> {
  const need = prompt.trim();
  // Checked before a provider is resolved, so an empty prompt costs no call.
  if (!need) throw new SkillError('Describe what the skill should help the agent do.');
  const gateway = createAiGateway(resolveGenerationProviders(providerId, model), { signal });
  const messages = [
    { role: 'system', content: SYSTEM },
    { role: 'user', content: request(need) },
  ] as const;
  // The schema goes along with the request, yet the answer comes back as text. Its fields are
  // therefore read loosely and checked again below.
  const answer = await gateway.chat(messages, [], undefined, true, SKILL_DRAFT_SCHEMA);
  const draft = recordOf(extractJson(answer));
  // A name is never a reason to fail: "API Error Handling" becomes "api-error-handling", a name
  // that leaves nothing gives way to one made from the need, and that to a fixed one.
  const name = toSkillName(textOf(draft['name'])) || toSkillName(need) || 'new-skill';
  const description = textOf(draft['description']).trim();
  const instructions = textOf(draft['instructions']).trim();
  // Without a description an agent could not tell when to load the skill, and without instructions
  // it would gain nothing. Both are trimmed first, so blanks count as missing.
  if (!description || !instructions) {
    throw new SkillError('The AI returned an incomplete skill. Try again with more detail.');
  }
  return { name, description, content: skillTemplate(name, description, instructions) };
}
