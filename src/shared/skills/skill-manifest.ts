import { textOf } from '#shared/workflow/drafting/loose-values';
import { recordOf } from '#shared/workflow/json-value';

import { isValidSkillName, SKILL_NAME_MAX } from './skill-file';

/** What the front matter of a SKILL.md says. */
export interface SkillManifest {
  readonly name: string;
  /** What it does and when to use it. Agents choose a skill by this alone. */
  readonly description: string;
  /** What an agent may do unasked while it uses the skill. */
  readonly allowedTools: readonly string[];
  /** The model that it was written for. */
  readonly model: string | null;
  /** Only the user starts it, with a slash command. */
  readonly disableModelInvocation: boolean;
  readonly userInvocable: boolean;
  readonly argumentHint: string | null;
  readonly license: string | null;
  /** All that Orvane does not know. */
  readonly extra: Readonly<Record<string, unknown>>;
}

/** Something that is wrong with a skill. With an error, nobody can use it. */
export interface SkillIssue {
  readonly severity: 'error' | 'warning';
  readonly message: string;
}

export const SKILL_DESCRIPTION_MAX = 1024;

const KNOWN_KEYS = new Set([
  'name',
  'description',
  'allowed-tools',
  'allowed_tools',
  'model',
  'disable-model-invocation',
  'user-invocable',
  'argument-hint',
  'license',
]);

/** Reads a parsed front matter, which is null when there was none. */
export function readSkillManifest(
  data: unknown,
  folderName: string,
): { readonly manifest: SkillManifest; readonly issues: readonly SkillIssue[] } {
  const fields = recordOf(data);
  const name = textOf(fields['name']).trim();
  const description = textOf(fields['description']).trim();
  const issues = [
    data === null
      ? error('SKILL.md must start with front matter (--- name / description ---).')
      : null,
    nameIssue(name, folderName),
    descriptionIssue(description),
  ];
  return {
    manifest: {
      name: name || folderName,
      description: description.slice(0, SKILL_DESCRIPTION_MAX),
      allowedTools: readTools(fields['allowed-tools'] ?? fields['allowed_tools']),
      model: textOf(fields['model']).trim() || null,
      disableModelInvocation: fields['disable-model-invocation'] === true,
      userInvocable: fields['user-invocable'] !== false,
      argumentHint: textOf(fields['argument-hint']) || null,
      license: textOf(fields['license']) || null,
      extra: Object.fromEntries(Object.entries(fields).filter(([key]) => !KNOWN_KEYS.has(key))),
    },
    issues: issues.filter((issue) => issue !== null),
  };
}

const error = (message: string): SkillIssue => ({ severity: 'error', message });
const warning = (message: string): SkillIssue => ({ severity: 'warning', message });

function nameIssue(name: string, folder: string): SkillIssue | null {
  if (!name) return error('The front matter needs a "name".');
  if (!isValidSkillName(name)) {
    return error(
      `"${name}" is not a valid name: use lowercase letters, numbers and hyphens (max ${SKILL_NAME_MAX}).`,
    );
  }
  return folder && name !== folder
    ? warning(`The name "${name}" differs from its folder "${folder}". Rename one so they match.`)
    : null;
}

function descriptionIssue(description: string): SkillIssue | null {
  if (!description) {
    return error(
      'The front matter needs a "description" saying what the skill does and when to use it.',
    );
  }
  return description.length > SKILL_DESCRIPTION_MAX
    ? warning(
        `The description is longer than ${SKILL_DESCRIPTION_MAX} characters; only the start is shown to the agent.`,
      )
    : null;
}

/** Lists inside the list are left out: a few bytes of YAML can nest them to gigabytes of text. */
function readTools(value: unknown): string[] {
  if (typeof value === 'string') return splitToolList(value);
  if (!Array.isArray(value)) return [];
  return value
    .filter((item) => ['string', 'number', 'boolean'].includes(typeof item))
    .map((item) => String(item).trim())
    .filter(Boolean);
}

/** Splits "Bash(git status:*), Read" at blanks and commas, though not within parentheses. */
export function splitToolList(text: string): string[] {
  const tools = [''];
  let depth = 0;
  for (const sign of text) {
    if (sign === '(') depth++;
    if (sign === ')') depth = Math.max(0, depth - 1);
    if (depth === 0 && /[,\s]/.test(sign)) tools.push('');
    else tools.push((tools.pop() ?? '') + sign);
  }
  return tools.map((tool) => tool.trim()).filter(Boolean);
}
