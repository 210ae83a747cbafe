/*
 * Builds the chat messages for four requests to a model: questions before planning, a new plan, a
 * change to an existing plan and a single draft. Each passes through one helper that puts the
 * shared architect role in the system message and joins the lines into one user message. JSON
 * schemas describe the answers to the first two, and the prompts repeat their limits and shapes in
 * words and samples. A change to a schema therefore has to be made in the matching sample and
 * sentence as well.
 */
import type { AiChatMessage } from '#shared/ai/chat';

// What is asked of the model that plans projects, and the shapes of its answers.

const text = { type: 'string' };

/**
 * Marks all properties as required and forbids others, so a value that may be missing has to be
 * given as an empty one, as with the `options` of a text question.
 */
const record = (properties: Readonly<Record<string, object>>) => ({
  type: 'object',
  properties,
  required: Object.keys(properties),
  additionalProperties: false,
});
/**
 * Without a limit `maxItems` is undefined, and `JSON.stringify` leaves such a key out, so the
 * schema then sets no maximum.
 */
const list = (items: object, maxItems?: number) => ({ type: 'array', items, maxItems });

const GENERATED_FILE_SCHEMA = record({ title: text, content: text });

/**
 * The limit of 250 specs is also stated in the text of `planMessages`. The limit of 50 rules is
 * only an upper bound, since the prompt asks for 2 to 5.
 */
export const PROJECT_PLAN_JSON_SCHEMA = record({
  name: text,
  description: text,
  rules: list(text, 50),
  specs: list(GENERATED_FILE_SCHEMA, 250),
  skills: list(GENERATED_FILE_SCHEMA, 250),
});

/**
 * The three kinds and the maximum of 5 questions are repeated in words in `clarifyMessages`, so
 * that a model that is not held to the schema still learns them.
 */
export const PROJECT_CLARIFY_JSON_SCHEMA = record({
  questions: list(
    record({
      id: text,
      label: text,
      hint: text,
      kind: { type: 'string', enum: ['text', 'textarea', 'select'] },
      required: { type: 'boolean' },
      options: list(text),
    }),
    5,
  ),
});

const ARCHITECT = "You are Orvane's expert software architect.";

/**
 * Lines are joined with single line breaks, so an empty string among them becomes a blank line
 * between two parts of the prompt.
 */
const ask = (system: string, lines: readonly string[]): AiChatMessage[] => [
  { role: 'system', content: `${ARCHITECT} ${system}` },
  { role: 'user', content: lines.join('\n') },
];

/**
 * Has all six fields that the schema requires. `options` is there though empty, because a question
 * of kind "text" may not leave it out either.
 */
const SAMPLE_QUESTION = {
  id: 'stack',
  label: 'Which language or framework do you prefer?',
  hint: 'Leave it blank to let Orvane choose.',
  kind: 'text',
  required: false,
  options: [],
};

/**
 * The user's text comes last, under its own heading, after all instructions and the sample.
 * `prompt` is put in as it is, so trimming and the check for a blank one are up to the caller.
 */
export const clarifyMessages = (prompt: string): AiChatMessage[] =>
  ask('You answer with valid JSON only.', [
    "Orvane's agentic builder is about to plan a software project. Name only the important decisions that the request below does not give and that nobody could reasonably infer.",
    '',
    '- Ask about concrete choices with a large effect only: the main language or framework, the target platform (web, CLI, desktop, mobile, API), the data store, authentication, must-have features.',
    '- No vague or open questions, and nothing that the request already says.',
    '- At most 5 questions. An empty list when the request is clear enough.',
    '- The kind of a question is "text", "textarea" or "select", which has options.',
    '',
    'Answer with this JSON object only:',
    JSON.stringify({ questions: [SAMPLE_QUESTION] }, null, 2),
    '',
    '# Request',
    prompt,
  ]);

/**
 * Follows the rules that `planMessages` sets for a spec: a title, a summary of one line, the five
 * sections in their order, paths in backticks and at least two criteria that can be checked. A
 * sample that broke one of them would contradict the instructions beside it.
 */
const SAMPLE_SPEC = `# Project scaffolding

> Set up the application so that every later spec has a place to add to.

## Goal

A web server that starts and answers.

## Implementation Files

- Create \`package.json\`.
- Create \`src/server.js\`.

## Requirements

- \`npm start\` starts the server on port 3000.
- \`GET /health\` answers with the text "ok".

## Acceptance Criteria

- [ ] \`npm start\` prints the address of the server.
- [ ] A request for /health gets status 200.

## Notes

- Plain JavaScript modules, no framework.
`;

/**
 * Serves as the sample content of a skill, which has a different form from a spec: a line on when
 * to use it, then instructions.
 */
const SAMPLE_SKILL = `# Coding conventions

> **When to use:** whenever code is written or changed.

## Instructions

- Use named exports.
- Put each test beside the file that it tests.
`;

/**
 * Encoding the whole plan turns the line breaks of the Markdown samples into \n within their
 * strings, which is the very form that `SHAPE` asks the model for.
 */
const SAMPLE_PLAN = JSON.stringify({
  name: 'Status page',
  description: 'A small web server that tells whether it works.',
  rules: ['Keep all code in src.', 'Add no dependency without a need.'],
  specs: [{ title: 'Project scaffolding', content: SAMPLE_SPEC }],
  skills: [{ title: 'Coding conventions', content: SAMPLE_SKILL }],
});

/**
 * Shared by planning and refining, so both ask for the same answer. In `planMessages` it is
 * followed by the known details, whose heading is left out when there are none, and then by the
 * request.
 */
const SHAPE = [
  'Answer with the JSON object only, in this shape. Each content is one string of Markdown with its line breaks encoded:',
  SAMPLE_PLAN,
];

/** `details` has a line for each question that the user answered. */
export const planMessages = (prompt: string, details: string): AiChatMessage[] =>
  ask('You are precise, and always answer with valid and complete JSON.', [
    'Plan a software project for Orvane. A project is an ordered set of Markdown specs. A coding agent implements them one at a time, in their order, in one shared workspace: it reads the others for context, but implements only its own. Optional skills are documents that every build of a spec is given.',
    '',
    'Give a short name, a description of one sentence, a few guardrail rules, and the specs that together deliver the whole project.',
    '',
    '- Foundations come first: scaffolding and tooling, data model, core features, API and UI, tests.',
    '- Each spec is focused and has a clear outcome. Most projects need 3 to 7. When the request asks for a large program, write every spec that it needs, up to 250.',
    '- Each spec is real Markdown with a title, a summary of one line, "## Goal", "## Implementation Files", "## Requirements", "## Acceptance Criteria" and "## Notes". It is concrete and leaves no blanks to fill in.',
    '- Each spec names in backticks the exact files, relative to the workspace, that it owns or updates. The first one fixes the one root of the application, and the others use it: no parallel copies. When two specs touch one file, both name the same path, so that they are built one after the other.',
    '- "## Acceptance Criteria" has at least two items. Each is an outcome that passes or fails and can be checked without reading the code, never "works correctly" or "is well tested". No spec is built without them.',
    '- 2 to 5 rules, short and imperative.',
    '- Skills only for conventions that several specs share, and only when they truly help. Otherwise an empty list.',
    '- Titles are short, readable and unique in the project. Plan nothing that the request does not need.',
    '',
    ...SHAPE,
    ...(details ? ['', '# Known details, to be honoured exactly', details] : []),
    '',
    '# Request',
    prompt,
  ]);

/** A project's plan as it is, for the model that is to change it. */
export interface CurrentPlan {
  readonly name: string;
  readonly description: string;
  readonly rules: readonly string[];
  readonly specs: readonly CurrentSpec[];
  readonly skills: readonly CurrentFile[];
}

/**
 * Used as it is for skills. Specs add their status to it.
 */
export interface CurrentFile {
  readonly title: string;
  readonly fileName: string;
  readonly content: string;
}

export interface CurrentSpec extends CurrentFile {
  readonly status: string;
}

/**
 * Hands over the whole plan as JSON, file names and statuses included, while the shape asked for
 * has just a title and content for each file. The title is thus what ties a returned spec to the
 * one it came from, hence the instruction to keep it. Because the answer is a full plan, the
 * prompt also has to say that leaving a spec out removes it.
 */
export const refineMessages = (plan: CurrentPlan, request: string): AiChatMessage[] =>
  ask('You answer with valid JSON only.', [
    'Edit the specs of this project as the request asks, as its architect. Return the complete updated plan, not a patch: a spec that is left out is removed.',
    '',
    '- Keep the identity, the stack and the intent of the project unless the request changes them.',
    '- Keep useful requirements, and strengthen them. Never delete an important spec casually. Keep the title of a spec that stays.',
    '- Change the order only when that makes a better order of building.',
    '- Specs are concrete, focused and can be implemented: 3 to 9, unless the request asks for a larger plan.',
    '- Each spec has a title, a summary, "## Goal", "## Implementation Files", "## Requirements", "## Acceptance Criteria" and "## Notes", with the exact paths of its files in backticks, below one root of the application.',
    '',
    ...SHAPE,
    '',
    '# Current project plan',
    JSON.stringify(plan, null, 2),
    '',
    '# Requested update',
    request,
  ]);

/**
 * Unlike the others it asks for no JSON and adds no instructions of its own to the user message:
 * `request` has to say all that is wanted.
 */
export const draftMessages = (request: string): AiChatMessage[] =>
  ask('You write precise specifications that can be built.', [request]);
