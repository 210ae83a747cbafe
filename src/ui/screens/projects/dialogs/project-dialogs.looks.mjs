/**
 * Describes the states in which the project dialogs are looked at, with made-up data in place of a
 * backend. The small builders at the top each return a complete record and accept overrides.
 * `answers` gathers the records under the names of the channels that the screens ask. Each entry
 * of `looks` pairs such a set of answers with an `act` that may click and type until the wanted
 * dialog is on screen. The acts depend on visible labels and on the data here, so a changed text
 * or name can stop them from finding their target.
 */
const MEMORY = `## Decisions

- Money is stored in cents, never as a fraction.
- Every list of the API is paged.

## 01 Data model
Verified: 6 of 6 checks passed.
Files: src/db/schema.ts, src/db/migrate.ts, tests/schema.test.ts

## 02 Catalogue
Verified: 9 of 9 checks passed.
Files: src/catalogue/routes.ts, src/catalogue/search.ts
`;
/**
 * Overrides are spread last, so they win over the defaults. One rule is long on purpose of layout:
 * it has to wrap in the list.
 */
const project = (more) => ({
  id: 'p',
  name: 'Bookstore API',
  description: 'A REST API for a bookstore with sign-in, a catalogue and orders.',
  status: 'draft',
  workspaceRoot: '/home/ada/projects/bookstore-api',
  parentProjectId: null,
  aiRules: [
    'Use TypeScript with strict types.',
    'Every route has a test that calls it as a client would, with a real database behind it, and none that only repeats what the code says.',
  ],
  agentProviderId: null,
  agentModel: null,
  memory: MEMORY,
  updatedAt: '2027-01-01T08:00:00.000Z',
  ...more,
});
/**
 * The index gives the id, the title and the file: 0 becomes "s0", "Data model" and "specs/01.md".
 * There are four titles, so it has to stay between 0 and 3.
 */
const spec = (index, more) => ({
  id: `s${index}`,
  title: ['Data model', 'Catalogue', 'Orders', 'Sign-in'][index],
  fileName: `specs/0${index + 1}.md`,
  status: 'queued',
  errorMessage: null,
  ...more,
});
/**
 * The counts are written out and not derived from `specs`. A look that changes the specs has to
 * pass the matching counts as well, as `decision` does.
 */
const state = (more) => ({
  status: 'ready',
  label: '4 specs ready',
  detail: 'Specs are written and nothing is built yet.',
  reason: null,
  action: 'start',
  actionLabel: 'Start build',
  total: 4,
  built: 0,
  failed: 0,
  changed: 0,
  pending: 4,
  currentSpec: null,
  verification: null,
  specs: [0, 1, 2, 3].map((index) => spec(index)),
  ...more,
});
/**
 * A hosted provider that is active and has a key. It has no `capabilityProfile` unless a caller
 * passes one.
 */
const agent = (more) => ({
  id: 'A',
  providerName: 'ANTHROPIC',
  baseUrl: 'https://api.example.com/v1',
  hasApiKey: true,
  active: true,
  model: 'claude-next',
  models: ['claude-next', 'claude-small'],
  modelClassifications: { 'claude-next': ['general', 'coding'], 'claude-small': ['general'] },
  agenticPolicy: { approvalMode: 'auto' },
  ...more,
});
/**
 * The result of testing an agent. "verified" makes the one check pass, and any other status makes
 * it fail.
 */
const measured = (status) => ({
  capabilities: [{ capability: 'coding', status, detail: '' }],
  checks: [{ id: 'file_edit', passed: status === 'verified', latencyMs: 1, detail: '' }],
});
/**
 * The second provider, on the user's machine and without a key. Its id "B" is the one that
 * `decision` saves with the project.
 */
const local = agent({
  id: 'B',
  providerName: 'OLLAMA',
  baseUrl: 'http://localhost:11434',
  hasApiKey: false,
  active: false,
  model: 'qwen2.5-coder:3b',
  models: ['qwen2.5-coder:3b'],
  modelClassifications: { 'qwen2.5-coder:3b': ['coding'] },
});

/**
 * A blocker unless overridden. The index keeps the ids apart, while the fingerprint is the same
 * for all of them.
 */
const finding = (index, more) => ({
  id: `f${index}`,
  fingerprint: 'f'.repeat(64),
  category: 'acceptance_criteria',
  severity: 'blocker',
  title: 'Orders has no acceptance criteria',
  detail: 'Without outcomes that can be checked, nobody can tell when this spec is done.',
  recommendation: 'Add a list of outcomes under “Acceptance criteria”.',
  specIds: ['s2'],
  sources: ['specs/03-orders.md'],
  waiver: null,
  ...more,
});
/**
 * The counts are fixed and fit the list `findings` below: two open blockers, one warning and one
 * waived. They do not follow the `findings` argument, so an empty list keeps them.
 */
const contract = (findings, more) => ({
  projectId: 'p',
  fingerprint: '3fa94c0be1d7'.padEnd(64, '0'),
  specCount: 12,
  skillCount: 2,
  ruleCount: 5,
  dependencyCount: 17,
  blockerCount: 2,
  warningCount: 1,
  waivedCount: 1,
  ready: false,
  findings,
  glossary: ['order', 'basket', 'customer', 'ISBN'].map((term) => ({ term, occurrences: 4 })),
  ...more,
});
/**
 * One case for each way a finding can appear: blockers with one and with two sources, a warning,
 * an information, and a blocker that was waived with a reason.
 */
const findings = [
  finding(0),
  finding(1, {
    category: 'file_ownership_conflict',
    title: 'Two specs write src/server.ts',
    detail: 'Catalogue and Orders both name this file among what they deliver.',
    recommendation: 'Let one of them own the file, and have the other one depend on it.',
    sources: ['specs/02-catalogue.md', 'specs/03-orders.md'],
  }),
  finding(2, {
    category: 'ambiguous_requirement',
    severity: 'warning',
    title: '“Fast” says no number',
    detail: 'Search answers fast.',
    recommendation: 'Say how long it may take.',
  }),
  finding(3, {
    severity: 'info',
    category: 'duplicate_specification',
    title: 'Sign-in and Accounts are much alike',
  }),
  finding(4, {
    title: 'Sign-in has no acceptance criteria',
    waiver: {
      reason: 'The prototype stays on my machine.',
      actor: 'local-user',
      createdAt: '2027-01-01T08:00:00.000Z',
    },
  }),
];

/**
 * Gives 64 characters, the length of a SHA-256 hash in hexadecimal, so that the layout meets text
 * of a real width.
 */
const hash = (letter) => letter.repeat(64);
/**
 * A function, so that each call gives a new object with the same content. It answers the export
 * and is also what `verify` pastes. The checksum is a fixed text and is not computed from the
 * rest.
 */
const capsule = () => ({
  schemaVersion: '1.0.0',
  capsuleId: 'capsule-p-1',
  projectId: 'p',
  projectName: 'Bookstore API',
  contractHash: hash('a'),
  specManifest: [0, 1, 2].map((index) => ({ specId: `s${index}`, hash: hash('b') })),
  fileChangeLedger: [{ path: 'src/db/schema.ts', hash: hash('c'), action: 'create', bytes: 910 }],
  verificationEvidence: [],
  sbom: [{ name: 'express', version: '^5.0.0', type: 'library' }],
  integrityChecksum: '0011f9f91ac18c8d',
});
/**
 * Mandatory and run after each spec, unless overridden; "Lint" below is the case that differs in
 * stage, severity and folder.
 */
const gate = (id, label, command, more) => ({
  id,
  label,
  command,
  moduleRoot: '.',
  stage: 'spec',
  severity: 'mandatory',
  ...more,
});

/**
 * `facts` changes the project and `states` its build state, in the list and in the single answer
 * alike, so the two agree. `more` comes last and replaces whole answers by channel. A folder
 * exists here when its path contains "old", and it then has files and no owner, which leads to the
 * verdict "adopt"; any other path is "new".
 */
const answers = ({ facts, states, more } = {}) => ({
  'provider:list': () => [agent({ capabilityProfile: measured('verified') }), local],
  'project:list': () => [project(facts)],
  'project:states': () => ({ p: state(states) }),
  'project:state': () => state(states),
  'project:intakePrepare': () => ({ contract: { ready: true }, drafted: [], repaired: [] }),
  'project:intakeCompile': () => contract(findings),
  'project:observabilityModelHistory': () => [
    { model: 'claude-next', completed: 4, failed: 1, modelFailures: 0, lastFailureMessage: null },
  ],
  'project:defaultRoot': () => ({ path: '/home/ada/projects' }),
  'project:inspectFolder': ({ path }) => ({
    path,
    exists: path.includes('old'),
    isDirectory: true,
    empty: false,
    hasSpecs: false,
    projectName: null,
  }),
  'project:buildCapsule': capsule,
  'project:qualityProfile': () => ({
    stacks: ['Node.js', 'TypeScript'],
    reviewedAt: null,
    gates: [
      gate('types', 'Types', 'npm run typecheck'),
      gate('tests', 'Tests', 'npm test'),
      gate('lint', 'Lint', 'npm run lint -- --max-warnings 0', {
        stage: 'project',
        severity: 'advisory',
        moduleRoot: 'packages/server',
      }),
    ],
  }),
  'project:qualityEvidence': () => [
    { runId: 'r', status: 'passed', completedAt: '2027-01-01T08:00:00.000Z' },
    { runId: 'r', status: 'failed', completedAt: '2027-01-01T08:00:00.000Z' },
  ],
  ...more,
});

/**
 * The button is found by the end of its label, because the words before the project name depend on
 * the build state. The pause gives the dialog time to fill after it appears.
 */
const build = async (page) => {
  await page.getByRole('button', { name: / — Bookstore API$/ }).click();
  await page.locator('.qx-dialog').waitFor();
  await page.waitForTimeout(300);
};
/**
 * Returns an act instead of running one, so it can stand in `looks` directly or be called with the
 * page as the first step of a longer act. The right click opens the menu that holds the entry.
 */
const choose = (entry) => async (page) => {
  await page.getByText('Bookstore API').first().click({ button: 'right' });
  await page.getByRole('menuitem', { name: entry }).click();
  await page.waitForTimeout(400);
};
const scroll = (page, text) => page.getByText(text).first().scrollIntoViewIfNeeded();

export const address = '/projects';

/**
 * The keys name the looks. Where `act` is `build` or a call of `choose`, opening the dialog is all
 * that is needed.
 */
export const looks = {
  new: {
    answers: answers(),
    act: async (page) => {
      await page.getByRole('button', { name: 'Blank project' }).click();
      await page.getByLabel('Project name').fill('Recipe box');
      // Longer than the typing pause of 250 milliseconds, so the folder has been looked at before
      // the picture is taken.
      await page.waitForTimeout(500);
    },
  },
  adopt: {
    answers: answers({ more: { 'provider:list': () => [] } }),
    act: async (page) => {
      await page.getByRole('button', { name: 'Blank project' }).click();
      // The "old" in this name is meant to reach the folder path, where the answers turn it into
      // an existing folder with files.
      await page.getByLabel('Project name').fill('My old shop');
      await page.waitForTimeout(600);
      // `force` skips Playwright's wait for the button to be enabled. The existing folder has not
      // been agreed to, so the press brings up the hint about it and creates nothing.
      await page.getByRole('button', { name: 'Create and open' }).click({ force: true });
    },
  },
  edit: { answers: answers(), act: choose('Edit details') },
  advanced: {
    answers: answers(),
    act: async (page) => {
      await choose('Edit details')(page);
      await page.getByRole('button', { name: 'Verification and build memory' }).click();
      await page.waitForTimeout(300);
      // These are the last lines of the memory, so the lower part of the dialog comes into view.
      await scroll(page, 'Files: src/catalogue');
    },
  },
  memory: {
    answers: answers(),
    act: async (page) => {
      await choose('Edit details')(page);
      await page.getByRole('button', { name: 'Verification and build memory' }).click();
      // Stops with the editor open and nothing changed in it.
      await page.getByRole('button', { name: 'Edit memory' }).click();
    },
  },
  run: { answers: answers(), act: build },
  decision: {
    answers: answers({
      facts: { agentProviderId: 'B', agentModel: 'qwen2.5-coder:3b' },
      states: {
        status: 'paused',
        action: 'resume',
        actionLabel: 'Review and resume',
        built: 1,
        failed: 1,
        changed: 1,
        specs: [
          spec(0, { status: 'done' }),
          spec(1, {
            status: 'paused',
            errorMessage: 'The saved continuation no longer matches the workspace.',
          }),
          spec(2, { status: 'failed' }),
          spec(3),
        ],
      },
      more: {
        'provider:list': () => [agent(), { ...local, capabilityProfile: measured('failed') }],
      },
    }),
    act: async (page) => {
      await build(page);
      // Added to the pause in `build`, as the choice scrolled to next has to be on screen first.
      await page.waitForTimeout(300);
      await scroll(page, 'Keep the files as they are now');
    },
  },
  'no-agent': { answers: answers({ more: { 'provider:list': () => [] } }), act: build },
  readiness: {
    answers: answers({
      more: {
        'project:intakePrepare': () => ({ contract: contract([]), drafted: [], repaired: [] }),
      },
    }),
    act: build,
  },
  delete: { answers: answers(), act: choose('Delete') },
  capsule: { answers: answers(), act: choose('Export build capsule') },
  verify: {
    answers: answers(),
    act: async (page) => {
      await choose('Export build capsule')(page);
      await page.getByRole('tab', { name: 'Verify External Capsule' }).click();
      // The same content that the export answers with, written as JSON, as if the user had pasted
      // an exported capsule.
      await page.getByLabel(/Paste Capsule/).fill(JSON.stringify(capsule()));
      await page.getByRole('button', { name: 'Verify Integrity' }).click();
    },
  },
};
