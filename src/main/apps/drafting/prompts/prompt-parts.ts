import { COMMON_TEMPLATE_HELPERS } from '#shared/templates/helper-names';

/** The parts that the prompts for forms, templates and apps share. */

export const json = (value: unknown): string => JSON.stringify(value, null, 2);

/** A part with a heading of its own, or nothing when there is nothing to say. */
export const section = (heading: string, content: string): string =>
  content && `# ${heading}\n${content}`;

export const bullets = (lines: readonly string[]): string =>
  lines.map((line) => `- ${line}`).join('\n');

export const numbered = (lines: readonly string[]): string =>
  lines.map((line, index) => `${index + 1}. ${line}`).join('\n');

const HELPERS = COMMON_TEMPLATE_HELPERS.join(', ');

/** What templates can do beside printing values. */
export const TEMPLATE_SYNTAX: readonly string[] = [
  'Loops: `{{#each listValue}} ... {{/each}}`. Inside, `{{this}}` is the current item and `{{this.fieldName}}` one of its fields; a bare field name is looked up in the current item, `{{../otherValue}}` reaches the values around the loop, and what follows `{{else}}` stands in place of an empty list.',
  'Conditions: `{{#if value}} ... {{else}} ... {{/if}}` and `{{#unless value}} ... {{/unless}}`, which has no else',
  `Helpers: \`{{ helperName argument }}\`, with ${HELPERS}. \`{{ number amount 2 }}\` prints two decimals. One helper does not take the result of another.`,
];

/** The type "currency" knows one currency only. */
export const MONEY_RULE =
  'An amount of money is a "decimal" field with the currency in its label, unless it is in SAR: "currency" always shows that.';

/** Parts in their order, with a line between them. */
export const prompt = (...parts: readonly string[]): string => parts.filter(Boolean).join('\n\n');

interface Clarification {
  /** What is to be built, as in "a form for …". */
  readonly wanted: string;
  /** What may be asked about. */
  readonly topics: readonly string[];
  /** Where the request may say all. */
  readonly mayBeComplete: boolean;
  readonly example: object;
  /** What the user has, so that nobody asks for it. */
  readonly surroundings?: string;
}

/** Has a model ask for what it cannot know. */
export const clarifyPrompt = (
  { wanted, topics, mayBeComplete, example, surroundings = '' }: Clarification,
  request: string,
): string =>
  prompt(
    `You prepare to build ${wanted} from the user's request.`,
    `Find the REQUIRED details that the user did not give and that cannot reasonably be inferred. Ask about concrete matters only:\n${bullets(topics)}`,
    [
      'Ask no vague, strategic or open-ended questions, and nothing that the request already says. Ask at most 5 questions.',
      mayBeComplete ? ' When the request is complete, return an empty list.' : '',
    ].join(''),
    'Each question has a "kind": "text" for a line, "textarea" for a longer text, or "select" with its choices in "options".',
    `Respond with ONLY this JSON (no prose, no markdown fences):\n${json({ questions: [example] })}`,
    surroundings,
    section('User request', request),
  );

/** Has a model change a record that the user has open. */
export const refinePrompt = (
  { noun, rules }: { readonly noun: string; readonly rules: readonly string[] },
  current: unknown,
  request: string,
): string =>
  prompt(
    section(`Current ${noun} JSON`, json(current)),
    section('Requested update', request),
    section('Requirements', bullets(rules)),
  );
