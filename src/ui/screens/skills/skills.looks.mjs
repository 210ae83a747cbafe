/**
 * Describes the states in which the skills page can be looked at, with made-up data in place of
 * the real backend. The rows here are turned into full skills, `answersFor` wraps a list of them
 * as replies by channel, and `looks` pairs such replies with the steps that lead to a state. Each
 * row holds a name, a description and, if needed, what differs from an ordinary skill. Long names,
 * an empty description and a name used twice are there to strain the layout.
 */
const KNOWN = [
  ['code-review', 'Reviews a diff for correctness and security. Use before merging a change.'],
  [
    'release',
    'Builds, signs and publishes a release, and writes its notes.',
    { modelInvocable: false },
  ],
  [
    'api-conventions',
    'How our APIs name things, page through lists and report errors.',
    { shadowed: true },
  ],
  ['api-conventions', 'How the APIs of the shop differ from all others.', { source: 'project' }],
  [
    'accessibility-review-of-user-interface-components-in-all-themes',
    'Checks names, focus, contrast and keyboard use of components, in dark and in light themes, and at every font size that people choose.',
  ],
  ['broken', '', { issues: 1 }],
  ['invoices', 'Reads invoices and sorts them by month.', { enabled: false }],
  ['pdf', 'Reads, fills in and writes PDF files.', { source: 'claude-user' }],
];

const ISSUE = {
  severity: 'error',
  message: 'The front matter needs a "description" saying what the skill does and when to use it.',
};
const FILES = ['references/checklist.md', 'references/languages/typescript.md', 'scripts/lint.py'];

/**
 * `source` and `issues` are taken out because they feed other fields; the rest goes in last and
 * overrides the defaults. The row "broken" becomes "global:broken" with one issue in its list.
 * Only index 0 gets files and an argument hint.
 */
const skill = ([name, description, { source = 'global', issues = 0, ...rest } = {}], index) => ({
  id: `${source}:${name}`,
  name,
  description,
  source,
  dir: `/home/ada/.orvane/skills/${index}`,
  enabled: true,
  shadowed: false,
  userInvocable: true,
  modelInvocable: true,
  argumentHint: index === 0 ? '[branch]' : null,
  model: null,
  allowedTools: [],
  issues: issues ? [ISSUE] : [],
  files: index === 0 ? FILES : [],
  updatedAt: '2027-01-02T08:00:00.000Z',
  ...rest,
});

const several = KNOWN.map(skill);
/**
 * There are 8 rows, and 5 shares no factor with 8, so the steps 0, 5, 2, 7, 4, 1, 6, 3 visit them
 * all before repeating. Index 1 takes row 5 and becomes "broken-1". The suffix keeps ids apart,
 * and adding 10 keeps the index off 0, so none of these has files.
 */
const many = Array.from({ length: 1000 }, (_, index) => {
  const [name, description, rest] = KNOWN[(index * 5) % KNOWN.length];
  return skill([`${name}-${index}`, description, rest], index + 10);
});

/**
 * The description is written as a JSON string, so quotes and colons in it do not upset the front
 * matter.
 */
const textOf = ({ name, description }) => `---
name: ${name}
description: ${JSON.stringify(description)}
---

# ${name}

## When to use
Before a change is merged, and whenever somebody asks whether one is safe.

## Instructions
1. Read the diff as a whole before you judge a line of it.
2. For each file, ask what happens with nothing, with too much, and with a second click.
3. Name the worst thing first. Leave taste to the linter.

## Examples
> \`save()\` answers before the file is written: a crash loses the last edit.
`;

/**
 * The functions run at each request, so a single one can be replaced by spreading the object and
 * naming its channel again.
 */
const answersFor = (skills) => ({
  'skills:list': () => skills,
  'skills:settings': () => ({ includeClaude: true, globalDir: '/home/ada/.orvane/skills' }),
  'skills:detail': ({ id }) => {
    const found = skills.find((each) => each.id === id);
    return { ...found, content: textOf(found), body: '' };
  },
  'skills:readFile': () => ({ content: 'import sys\n\nprint(sys.argv)\n' }),
  'project:list': () => [{ id: 'shop', name: 'Bookstore', parentProjectId: null }],
  'provider:list': () => [
    { id: 'a', providerName: 'OLLAMA', models: ['m'], modelClassifications: { m: ['chat'] } },
  ],
});
const answers = answersFor(several);
/**
 * Gives back a function that waits for a page, so it can serve as an `act` itself or be called
 * within one. The exact match keeps longer names out, and `first` settles names that occur twice.
 */
const choose = (name) => (page) => page.getByText(`/${name}`, { exact: true }).first().click();
const pause = (page) => page.waitForTimeout(400);

export const address = '/skills';

export const looks = {
  content: { answers },
  many: { answers: answersFor(many) },
  open: { answers, act: choose('code-review') },
  edited: {
    answers,
    // Leaves unsaved text in the editor and the input for a new file open at once.
    act: async (page) => {
      await choose('code-review')(page);
      await page.locator('.cm-content').click();
      await page.keyboard.type('Also: ');
      await page.getByText('Add file').click();
      await pause(page);
    },
  },
  script: {
    answers,
    act: async (page) => {
      await choose('code-review')(page);
      await page.getByText('scripts/lint.py').click();
      await pause(page);
    },
  },
  broken: { answers, act: choose('broken') },
  'read-only': {
    answers,
    // The source of this skill is not an editable one, so its menu offers copies and no deletion.
    act: async (page) => {
      await choose('pdf')(page);
      await page.getByLabel('Skill actions').click();
    },
  },
  gone: {
    answers: () => {
      // Taken from the end: the first request gets the full list and pops it, and later ones get
      // the list without "code-review". Being made inside the function, the pair starts afresh
      // whenever `answers` is called.
      const lists = [several.slice(1), several];
      return { ...answers, 'skills:list': () => (lists.length > 1 ? lists.pop() : lists[0]) };
    },
    act: async (page, tell) => {
      await choose('code-review')(page);
      await page.locator('.cm-content').click();
      await page.keyboard.type('Also: ');
      // Sent after the typing, because a skill that vanishes while it has edits is marked as gone,
      // whereas a clean one would just be closed.
      await tell('event:skills-changed', { at: 1 });
      await pause(page);
    },
  },
  menu: {
    answers,
    // A right click on a row that was not opened before.
    act: (page) => page.getByText('/release', { exact: true }).click({ button: 'right' }),
  },
  'no-match': {
    answers,
    act: (page) => page.getByRole('textbox', { name: 'Search' }).fill('nothing like this'),
  },
  create: { answers, act: (page) => page.getByRole('button', { name: 'New skill' }).click() },
  'create-wrong': {
    answers,
    // A capital and a space make a name that the dialog does not accept.
    act: async (page) => {
      await page.getByRole('button', { name: 'New skill' }).click();
      await page.getByLabel('Name', { exact: true }).fill('Code Review');
    },
  },
  loading: { answers: { ...answers, 'skills:list': () => new Promise(() => {}) } },
  empty: { answers: answersFor([]) },
  failed: {
    answers: {
      ...answers,
      'skills:list': () => {
        // Fails the request for the list, so the page has to show the message.
        throw new Error('That project no longer exists.');
      },
    },
  },
};
