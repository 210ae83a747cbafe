// The chat beside the code: what was said, an agent at work, its questions, and a project's build.

const agent = {
  id: 'PV1',
  providerName: 'OLLAMA',
  apiProtocol: 'OLLAMA_NATIVE',
  baseUrl: 'http://127.0.0.1:11434',
  hasApiKey: false,
  model: 'trial-coder',
  models: ['trial-coder'],
  modelClassifications: { 'trial-coder': ['coding', 'reasoning'] },
  agenticPolicy: { approvalMode: 'review' },
  purposes: [],
  active: true,
};
/**
 * The id has to match the one in the address, in the history records and in the events told below.
 */
const task = { id: 'TK1', name: 'Shop', status: 'COMPLETED', workspaceRoot: '/home/ada/shop' };
const files = ['README.md', 'cart.test.ts', 'package.json'].map((name) => ({
  name,
  path: name,
  type: 'file',
}));

/**
 * Ends up as the detail of the last log entry. Its first line follows " -- ", and as no later line
 * begins with a "[kind]" head, parseRunLog appends them to that same entry.
 */
const ANSWER = `The cart now adds up **discounts before tax**. Two things to know:

- \`src/cart.ts\` rounds once, at the end. Before, each line was rounded.
- The old behaviour stays for orders from before May.

\`\`\`ts
export function total(lines: readonly Line[]): number {
  return round(lines.reduce((sum, { price, count }) => sum + price * count, 0));
}
\`\`\`

All 48 tests pass.`;
/**
 * Written in the form that parseRunLog reads. "[command] Command [exit 1] -- npm test" becomes
 * kind "command", title "Command [exit 1]" and detail "npm test". The last entry is not an error,
 * so Conversation gives the run the status "done".
 */
const log = [
  '[status] Starting standalone coding session.',
  '[thought] The totals are rounded line by line. I look at where that happens first.',
  '[tool] Searching project -- round(',
  '[tool] Reading file -- src/cart.ts',
  '[edit] Changed file -- src/cart.ts (412 chars)',
  '[edit] Created file -- src/discounts.ts (1204 chars)',
  '[command] Command [exit 1] -- npm test',
  '[edit] Patched file -- src/cart.ts (13 → 21 chars)',
  '[command] Command [exit 0] -- npm test',
  '[model] Turn 9 tokens: ~900 in / ~80 out (session total: ~48213)',
  `[success] Agentic coding session complete. -- ${ANSWER}`,
].join('\n');
/**
 * Ends with an error entry, which is what makes Conversation give the stored run the status
 * "error".
 */
const failure =
  '[tool] Reading file -- src/cart.ts\n[error] The model did not answer in time. Choose another one, or try again.';
/**
 * Pairs of role and content in the order they were said; the first two alone make one prompt with
 * its finished run.
 */
const talk = [
  ['user', 'Take discounts off before tax, and keep old orders as they are.'],
  ['assistant', log],
  ['user', 'Now show the discount in the receipt'],
  ['assistant', failure],
];
/**
 * Gives back a handler, as the answers are functions. Ids come from the position, so they stay
 * distinct even where the same talk is repeated: VM0, VM1 and so on.
 */
const history = (messages) => () =>
  messages.map(([role, content], index) => ({ id: `VM${index}`, taskId: 'TK1', role, content }));

/**
 * Answers by channel that the looks start from. A look spreads these first and then names its own,
 * so that its own win.
 */
const common = {
  'provider:list': () => [agent],
  'task:get': () => task,
  'task:tree': () => ({ nodes: files, truncated: false }),
  'git:repositories': () => [{ path: '', name: 'shop' }],
  'git:status': () => ({ hasGit: true, changes: [], staged: [] }),
  'git:branches': () => ({ current: 'main', branches: ['main'] }),
  'git:history': () => ({ commits: [], hasMore: false }),
  'task:vibeHistory': () => [],
  'task:vibeMemory': () => [],
  'task:vibeSave': () => ({ id: 'VM99' }),
  'task:vibeAgentic': () => ({ taskId: 'TK1', status: 'running', message: '' }),
  'agent:pendingRequests': () => [],
};

const field = (page) => page.locator('qx-vibe-chat textarea');
const say = async (page, text) => {
  await field(page).fill(text);
  await field(page).press('Enter');
};
/**
 * News of a run that is still going: the first seven log lines, up to the npm test that exits with
 * 1. What is passed in comes last, so it can replace the task id or the message.
 */
const progress = (more) => ({
  taskId: 'TK1',
  status: 'running',
  message: 'Reading',
  logs: [],
  events: log
    .split('\n')
    .slice(0, 7)
    .map((line, index) => {
      // The title ends at the first " -- ". Without one the last group is undefined and the detail
      // becomes null, as for the "[thought]" line.
      const [, kind, title, detail = null] = /^\[(\w+)\] (.*?)(?: -- (.*))?$/.exec(line);
      return { id: `E${index}`, at: new Date().toISOString(), kind, title, detail };
    }),
  ...more,
});
/**
 * The times are taken when this module loads, and the request expires nine minutes later (540,000
 * ms).
 */
const approval = {
  id: 'R1',
  scopeId: 'TK1',
  kind: 'approval',
  surface: 'vibe',
  context: 'Shop',
  action: 'run_command',
  description: 'Running command "npm install stripe"',
  command: 'npm install stripe',
  similarLabel: '`npm install` commands',
  createdAt: new Date().toISOString(),
  expiresAt: new Date(Date.now() + 540_000).toISOString(),
};
const note = (id, kind, title, content) => ({
  id,
  kind,
  title,
  content,
  source: 'user',
  pinned: id === 'M1',
});
const skill = (name, description, source = 'project') => ({
  id: name,
  name,
  description,
  source,
  enabled: true,
  shadowed: false,
  userInvocable: true,
  issues: [],
});

/**
 * The index also makes the id and the file name: 2 and "Shopping cart" give "S2" and
 * "specs/02-shopping-cart.md". The zero is fixed, so this suits indexes of one digit.
 */
const spec = (index, title, status, more) => ({
  id: `S${index}`,
  projectId: 'PJ1',
  fileName: `specs/0${index}-${title.toLowerCase().replaceAll(' ', '-')}.md`,
  title,
  status,
  errorMessage: null,
  staleReason: null,
  assuranceStatus: 'not_started',
  assuranceResult: null,
  completionContract: null,
  ...more,
});
const verified = {
  assuranceStatus: 'verified',
  assuranceResult: {
    status: 'verified',
    summary: '',
    checks: [
      { id: 'C1', label: 'Files', detail: 'All 4 files exist.', mandatory: true, passed: true },
    ],
  },
};
/**
 * A workspace whose task belongs to a project. The counts come from the specs, so they cannot
 * disagree with the list: done, running and queued give a total of 3, 1 built and 0 failed. The
 * given state is spread last and can override any of them.
 */
const project = (state, specs) => ({
  ...common,
  'task:get': () => ({ ...task, projectId: 'PJ1' }),
  'project:get': () => ({ id: 'PJ1', name: 'Web shop', workspaceRoot: '/home/ada/shop' }),
  'project:state': () => ({
    reason: null,
    detail: null,
    verification: null,
    folderMissing: false,
    total: specs.length,
    built: specs.filter(({ status }) => status === 'done').length,
    failed: specs.filter(({ status }) => status === 'failed').length,
    changed: 0,
    specs,
    ...state,
  }),
  'project:specCheckpointDirection': () => ({
    cause: 'workspace_conflict',
    conflictingPaths: ['src/cart.ts', 'src/receipt.ts'],
    missingPaths: [],
    safeUserPaths: ['README.md'],
    changedIdentity: [],
    restorablePaths: ['src/cart.ts'],
    unrestorablePaths: [],
  }),
});

export const address = '/tasks/TK1/workspace';

/**
 * Each look names the answers for its channels. Where those alone do not lead to the wanted
 * picture, an act types, clicks or tells events until the page is there.
 */
export const looks = {
  empty: { answers: common },
  talk: { answers: { ...common, 'task:vibeHistory': history(talk) } },
  opened: {
    answers: { ...common, 'task:vibeHistory': history(talk.slice(0, 2)) },
    // A stored run is shown collapsed, so it has to be clicked open; then the list goes to its top
    // to show the beginning.
    act: async (page) => {
      await page.getByRole('button', { name: /Agentic coding session/ }).click();
      await page
        .getByRole('region', { name: 'Conversation' })
        .evaluate((list) => (list.scrollTop = 0));
    },
  },
  long: {
    answers: {
      ...common,
      'task:vibeHistory': history(Array.from({ length: 50 }, () => talk).flat()),
    },
  },
  working: {
    answers: common,
    // The prompt goes first, so that there is a run for the news to belong to.
    act: async (page, tell) => {
      await say(page, 'Take discounts off before tax');
      await tell('event:task-refine', progress());
      const since = { scopeId: 'TK1', at: new Date().toISOString() };
      await tell('event:agent-activity', {
        ...since,
        type: 'command_start',
        id: 'C',
        command: 'npm test',
      });
      const chunk = '> shop@1.0.0 test\n> vitest run\n\n ✓ src/money.test.ts (12 tests)\n';
      // Carries the same id as the command_start above, which ties this output to that command.
      await tell('event:agent-activity', { ...since, type: 'command_output', id: 'C', chunk });
      // Sent while the first run is still at work, so these two wait. The button named "2 queued"
      // depends on that count.
      for (const next of ['Show it in the receipt', 'Write a changelog entry'])
        await say(page, next);
      await page.getByRole('button', { name: /2 queued/ }).click();
    },
  },
  asking: {
    answers: { ...common, 'task:vibeHistory': history(talk.slice(0, 2)) },
    // The request comes after the prompt and its progress, and has the task as its scope, so it
    // meets a run at work.
    act: async (page, tell) => {
      await say(page, 'Let people pay by card');
      await tell('event:task-refine', progress());
      await tell('event:agent-request', approval);
    },
  },
  memory: {
    answers: {
      ...common,
      'task:vibeMemory': () => [
        note('M1', 'preference', 'Money', 'Amounts are whole cents everywhere. Never use floats.'),
        note('M2', 'summary', 'Take discounts off before tax', 'Changed src/cart.ts.'),
      ],
    },
    act: (page) => page.getByRole('button', { name: 'Project memory' }).click(),
  },
  skills: {
    answers: {
      ...common,
      'skills:list': () => [
        skill('review', 'Reads the changes like a careful colleague.'),
        skill('release-notes', 'Writes what changed since the last tag.', 'global'),
      ],
    },
    // Types without pressing Enter, so "/re" stays in the field. Both skills begin with these
    // letters.
    act: async (page) => {
      await field(page).focus();
      await page.keyboard.type('/re');
    },
  },
  building: {
    answers: project(
      { status: 'building', label: 'Building 2 of 3', action: 'pause', actionLabel: 'Pause' },
      [
        spec(1, 'Catalog', 'done', verified),
        spec(2, 'Shopping cart', 'running'),
        spec(3, 'Check out', 'queued'),
      ],
    ),
    // The events are about S2, the spec that is running, and not about the task of the workspace.
    act: async (page, tell) => {
      await tell('event:task-refine', progress({ taskId: 'S2', message: 'Running command' }));
      const step = { scopeId: 'S2', at: new Date().toISOString(), type: 'step', turn: 3 };
      await tell('event:agent-activity', {
        ...step,
        id: 'A',
        action: 'read_file',
        title: 'Read src/cart.ts',
      });
    },
  },
  decision: {
    answers: project(
      {
        status: 'paused',
        label: 'Paused · 1 / 3 built',
        reason: 'decision',
        detail:
          'Files changed since the last checkpoint. Choose which files to keep before resuming.',
        action: 'resume',
        actionLabel: 'Review and resume',
      },
      [
        spec(1, 'Catalog', 'done', verified),
        spec(2, 'Shopping cart', 'paused', {
          errorMessage: 'The saved continuation conflicts with 2 files.',
        }),
        spec(3, 'Check out', 'queued'),
      ],
    ),
  },
};
