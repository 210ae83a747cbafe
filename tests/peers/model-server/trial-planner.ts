// What the trial model answers when it is asked to plan a software project: a greeting for the command
// line, in plain JavaScript. Its specs tell the trial coder what to do, so it can be built. A request
// with "ask me" gets questions first.

const json = (value: unknown) => JSON.stringify(value, null, 2);

/**
 * One question is optional with fixed choices, the other required with free text and an empty list
 * of options, so both shapes reach the application.
 */
const QUESTIONS = [
  {
    id: 'language',
    label: 'Which language shall it greet in?',
    hint: 'Leave it blank for English.',
    kind: 'select',
    required: false,
    options: ['English', 'German'],
  },
  { id: 'name', label: 'Whom shall it greet?', kind: 'text', required: true, options: [] },
];

/**
 * Spread as it stands into a write_file action by spec, so these field names are also those of the
 * action. JSON.stringify escapes the line breaks in the contents, which keeps each order on the
 * single line that the trial coder's pattern for "do" needs.
 */
interface File {
  readonly path: string;
  readonly contents: string;
}

/** A spec for the trial coder, which does what the lines with "do" say. */
const spec = (
  title: string,
  goal: string,
  criteria: readonly string[],
  files: readonly File[],
) => ({
  title,
  content: [
    `# ${title}`,
    '',
    `> ${goal}`,
    '',
    '## Goal',
    '',
    goal,
    '',
    '## Implementation Files',
    '',
    ...files.map(({ path }) => `- Create \`${path}\`.`),
    '',
    '## Requirements',
    '',
    ...criteria.map((criterion) => `- ${criterion}`),
    '',
    ...files.map((file) => `do ${JSON.stringify({ action: 'write_file', ...file })}`),
    '',
    '## Acceptance Criteria',
    '',
    ...criteria.map((criterion) => `- [ ] ${criterion}`),
    '- [ ] `npm test` passes.',
    '',
    '## Notes',
    '',
    '- Plain JavaScript modules, no packages.',
    '',
  ].join('\n'),
});

/**
 * Joins with line breaks and ends with one: lines('a', 'b') gives 'a\nb\n'.
 */
const lines = (...text: string[]) => `${text.join('\n')}\n`;

/**
 * The type "module" lets Node load the .js files with their import and export statements, and the
 * test script is what the `npm test` criterion in each spec runs.
 */
const MANIFEST = {
  name: 'greeter',
  private: true,
  type: 'module',
  scripts: { test: 'node --test' },
};

/**
 * The order of the specs counts: the first writes package.json and src/greeting.js, and the second
 * imports that greeting. Within a spec the files must differ, because the trial coder finds its
 * place by looking up its last action among the orders; two equal ones would send it back to the
 * first. The type of this constant also describes the plan that change reads back.
 */
const PLAN = {
  name: 'Greeter',
  description: 'Greets people on the command line.',
  rules: ['Keep all code in src.', 'Add no packages.'],
  specs: [
    spec(
      'Greeting',
      'A function that greets somebody by name.',
      ['`greet("Ada")` gives "Hello, Ada!".', 'Without a name it greets the world.'],
      [
        { path: 'package.json', contents: `${json(MANIFEST)}\n` },
        {
          path: 'src/greeting.js',
          contents: lines("export const greet = (name = 'world') => 'Hello, ' + name + '!';"),
        },
        {
          path: 'src/greeting.test.js',
          contents: lines(
            "import assert from 'node:assert/strict';",
            "import { test } from 'node:test';",
            '',
            "import { greet } from './greeting.js';",
            '',
            "test('greets by name, or the world', () => {",
            "  assert.equal(greet('Ada'), 'Hello, Ada!');",
            "  assert.equal(greet(), 'Hello, world!');",
            '});',
          ),
        },
      ],
    ),
    spec(
      'Command line',
      'A program that prints the greeting. It needs the Greeting spec first.',
      ['`node src/main.js Ada` prints "Hello, Ada!".'],
      [
        {
          path: 'src/main.js',
          contents: lines(
            "import { greet } from './greeting.js';",
            '',
            'console.log(greet(process.argv[2]));',
          ),
        },
        {
          path: 'src/main.test.js',
          contents: lines(
            "import assert from 'node:assert/strict';",
            "import { execFileSync } from 'node:child_process';",
            "import { join } from 'node:path';",
            "import { test } from 'node:test';",
            '',
            "test('prints the greeting', () => {",
            "  const program = join(import.meta.dirname, 'main.js');",
            "  const printed = execFileSync(process.execPath, [program, 'Ada'], { encoding: 'utf8' });",
            "  assert.equal(printed, 'Hello, Ada!\\n');",
            '});',
          ),
        },
      ],
    ),
  ],
  skills: [
    {
      title: 'Coding conventions',
      content: lines(
        '# Coding conventions',
        '',
        '> **When to use:** whenever code of this project is written or changed.',
        '',
        '## Instructions',
        '',
        '- Put each test beside the file that it tests.',
      ),
    },
  ],
};

/** Adds a spec that writes the request down. */
function change(plan: string, request: string): string {
  // The annotation is not checked at run time. Only specs has to be there as a list; whatever else
  // the plan holds passes through untouched.
  const current: typeof PLAN = JSON.parse(plan);
  // Counts what the plan holds now: with the two specs of PLAN the addition is "Change 3" and
  // writes src/notes-3.js, and a further change gets 4.
  const number = current.specs.length + 1;
  // Here json turns the request into a quoted string literal with its quotes and line breaks
  // escaped, so a request of several lines still gives a valid module.
  const added = spec(
    `Change ${number}`,
    'Notes on what was asked for.',
    ['The notes exist.'],
    [{ path: `src/notes-${number}.js`, contents: lines(`export const wish = ${json(request)};`) }],
  );
  // The new spec goes last, so those before it keep their positions.
  return json({ ...current, specs: [...current.specs, added] });
}

/** Keeps every word of the author, and says what is to be done. */
const complete = (title: string, authored = '') =>
  spec(
    title,
    `${title} works.`,
    [...authored.split('\n').filter(Boolean), `${title} is there.`],
    [
      {
        path: `src/${title.toLowerCase().replace(/[^a-z0-9]+/g, '-')}.js`,
        contents: lines(`export const title = ${json(title)};`),
      },
    ],
  ).content;

/**
 * The first rule that fits decides, so the questions come before the plans. In an update, the plan
 * ends at a closing brace at the start of a line, followed by a blank line and the heading;
 * indented braces inside it do not end it, and JSON on one line would not match. For a
 * specification, the text between two "---" lines is what the author wrote. Without such a block
 * the pattern runs to the end of the message, the second group is undefined and complete falls
 * back to an empty text. A title such as "Command line" leads to the file src/command-line.js.
 */
export const PLANNING_RULES: readonly (readonly [
  lastMessage: RegExp,
  answer: (parts: readonly string[]) => string,
])[] = [
  [
    /agentic builder is about to plan[^]*# Request\n[^]*ask me/i,
    () => json({ questions: QUESTIONS }),
  ],
  [/^Plan a software project/, () => json(PLAN)],
  [
    /\n# Current project plan\n([^]+?\n\})\n\n# Requested update\n([^]*)/,
    ([plan = '', request = '']) => change(plan, request),
  ],
  [
    /\nWrite the complete specification "(.+)" \([^]*?(?:\n---\n([^]*?)\n---\n|$)/,
    ([title = '', authored]) => complete(title, authored),
  ],
];
