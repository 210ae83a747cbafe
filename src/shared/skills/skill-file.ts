// A skill is a folder with instructions for agents. This is the text of its SKILL.md: a front matter
// in YAML between two lines of "---", and the instructions below it.

export const SKILL_FILE = 'SKILL.md';
export const SKILL_NAME_MAX = 64;

const FRONT_MATTER = /^---[ \t]*\r?\n([^]*?)\r?\n---[ \t]*(?:\r?\n|$)/;

export function splitFrontMatter(text: string): {
  readonly frontMatter: string | null;
  readonly body: string;
} {
  const content = text.replace(/^\uFEFF/, '');
  const [block, frontMatter] = FRONT_MATTER.exec(content) ?? [];
  if (block === undefined || frontMatter === undefined) return { frontMatter: null, body: content };
  return { frontMatter, body: content.slice(block.length) };
}

export const isValidSkillName = (name: string): boolean =>
  name.length <= SKILL_NAME_MAX && /^[a-z0-9]+(?:-[a-z0-9]+)*$/.test(name);

/** A skill's name made of any text; empty when it has no letter or digit. */
export function toSkillName(text: string): string {
  const words =
    text
      .toLowerCase()
      .normalize('NFKD')
      .match(/[a-z0-9]+/g) ?? [];
  return words.join('-').slice(0, SKILL_NAME_MAX).replace(/-$/, '');
}

const DESCRIPTION = 'Describe what this skill does and when the agent should use it.';

const starterBody = (name: string): string => `# ${name}

## When to use
Describe the situations where this skill applies.

## Instructions
1. Step one.
2. Step two.

## Examples
Show a short example of the expected result.`;

/** Names such as "2024" and "null" are no texts in YAML without quotes. */
const NO_PLAIN_TEXT = /^(?:[\d.e-]+|0[xob][\da-f]+|true|false|null)$/;

/** The whole text of a new SKILL.md. */
export function skillTemplate(name: string, description: string, body = ''): string {
  const about = description.replace(/\r?\n/g, ' ').trim() || DESCRIPTION;
  return [
    '---',
    `name: ${NO_PLAIN_TEXT.test(name) ? JSON.stringify(name) : name}`,
    `description: ${JSON.stringify(about)}`,
    '---',
    '',
    body.trim() || starterBody(name),
    '',
  ].join('\n');
}
