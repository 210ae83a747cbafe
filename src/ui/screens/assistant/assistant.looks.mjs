/**
 * Describes states of the assistant page, from an empty one to a running workflow, as data for
 * whoever opens `address` and shows them. Each entry of `looks` has `answers`, functions by the
 * name of the channel they reply to, and some have an `act` that operates the page afterwards. The
 * entries build on `empty` and `full` by spreading them and replacing single channels. Records
 * refer to each other by ids such as `O1`, `T1`, `W1` and `PV1`, so an id has to change everywhere
 * at once. Times are relative to the moment the module is loaded or an answer is given.
 */
const ago = (hours) => new Date(Date.now() - hours * 3_600_000).toISOString();
const TITLES = [
  'Why is the build slow?',
  'Compare the offers of the three suppliers and tell which of them is the cheapest',
  'Letter',
  'New Chat',
  'Numbers of last week',
];
/**
 * Titles repeat after five, so chat 7 is called "Letter" again. Chats 0 and 1 are pinned, and each
 * chat is nine hours older than the one before, which spreads the list over several days.
 */
const chat = (index) => ({
  id: `C${index}`,
  title: TITLES[index % TITLES.length],
  isPinned: index < 2,
  projectPath: null,
  knowledgeDocumentId: null,
  contextKind: null,
  contextId: null,
  createdAt: ago(index * 9),
  updatedAt: ago(index * 9),
});

/**
 * Puts bold text, a numbered list, inline code, a table and a code block into one answer, so that
 * one look covers how they are all drawn.
 */
const ANSWER = `The build spends most of its time on **type checks**, which run twice:

1. once in the bundler
2. once more in \`npm run check\`

| step | before | after |
| --- | --- | --- |
| Types | 48 s | 21 s |
| Bundle | 12 s | 12 s |

\`\`\`json
{ "incremental": true, "skipLibCheck": true }
\`\`\`

Keep the cache between two runs, and the second one takes a few seconds.`;
const PAGE = `Here is a page with the numbers.

\`\`\`html
<!doctype html><title>Build times</title>
<style>body{font:16px system-ui;margin:2rem}div{background:#4f7cff;color:#fff;margin:.3rem 0;padding:.4rem}</style>
<h1>Build times</h1><div style="width:80%">Types</div><div style="width:25%">Bundle</div>
\`\`\``;

/**
 * Eight columns and one very long line of code, both wider than a usual column of text. The last
 * cell of Tailspin is empty on purpose of the table's shape: the row still needs its bar.
 */
const OFFERS = `Tailspin is the cheapest up to 400 pieces.

| Supplier | Country | Contact | Price per piece | Delivery time | Minimum order | Warranty | Remarks |
| --- | --- | --- | --- | --- | --- | --- | --- |
| Northwind Precision Components | Netherlands | sales@northwind-precision.example | €12.40 | 3 weeks | 500 | 24 months | Ships on pallets, needs a loading dock |
| Tailspin | Poland | info@tailspin.example | €13.10 | 1 week | 50 | 36 months | |

\`\`\`typescript
export const cheapest = (offers: readonly Offer[], pieces: number): Offer | undefined => offers.filter(({ minimum }) => minimum <= pieces).toSorted((one, other) => one.price - other.price)[0];
\`\`\``;
/**
 * The fence makes its content code, so the heading and the list inside are to appear as written
 * and not as a heading and a list.
 */
const NOTES = '````markdown\n# Release notes\n\n- **Faster** start\n- New `export` command\n````';

/**
 * Belongs to chat `C0`, the first that `full` lists. A `taskId` ties the message to a run, as the
 * `run` look does with `T1`.
 */
const message = (id, role, content, taskId = null) => ({
  id,
  role,
  content,
  taskId,
  sessionId: 'C0',
  createdAt: ago(1),
});
const TALK = [
  message('M1', 'user', 'Why is the build slow? It took a minute yesterday, and nothing was new.'),
  message('M2', 'assistant', ANSWER),
  message('M3', 'user', 'Draw it'),
  message('M4', 'assistant', PAGE),
];
/**
 * Questions and answers alternate: index 0 is "Question 1" and index 198 is "Question 100". Each
 * answer is repeated six times, which makes the conversation long in height as well as in number.
 */
const LONG = Array.from({ length: 200 }, (_, index) =>
  message(
    `L${index}`,
    index % 2 ? 'assistant' : 'user',
    index % 2 ? `${ANSWER}\n\n`.repeat(6) : `Question ${index / 2 + 1}`,
  ),
);

/**
 * `scopeId` equals the `operationId` that `waiting` gives for the open turn. That ties the
 * approval to the question still being answered.
 */
const BOOKING = {
  id: 'A1',
  kind: 'approval',
  scopeId: 'O1',
  surface: 'assistant',
  context: '',
  action: 'call_mcp_tool',
  description: 'running "create_invoice", which changes data',
  command: JSON.stringify(
    { customer: 'Ada Lovelace', items: [{ text: 'Engine', price: 1200 }] },
    null,
    2,
  ),
  createdAt: ago(0),
  expiresAt: null,
};
/** The last question waits for its answer. */
const waiting = (rejoin) => ({
  ...full,
  'assistant:session:messages': () => TALK.slice(0, 3),
  'assistant:turns': () => [{ operationId: 'O1', question: TALK[2] }],
  'assistant:rejoin': rejoin,
});

/**
 * `T1` is shared with the steps, the checkpoint, the pending approval and the message that started
 * the run.
 */
const run = {
  id: 'T1',
  name: 'Letter submission',
  status: 'EXECUTING',
  source: 'assistant',
  createdAt: ago(0),
  input: null,
};
/**
 * The running step is the one that waits for a person. A finished step started 36 seconds ago
 * (0.01 hours) and ended 18 seconds ago, so it shows a duration of 18 seconds.
 */
const step = (id, stepName, status, order) => ({
  id,
  taskId: 'T1',
  stepName,
  stepType: status === 'RUNNING' ? 'HUMAN_APPROVAL' : 'TEMPLATE_RENDER',
  status,
  order,
  attempt: 1,
  startedAt: ago(0.01),
  completedAt: status === 'SUCCEEDED' ? ago(0.005) : null,
  logs: [],
});
/**
 * The pending approval in the `run` look names this id as its `workItemId`. Both have to be there
 * to describe one and the same decision.
 */
const checkpoint = {
  id: 'W1',
  taskId: 'T1',
  title: 'Letter: check the text',
  description: '',
  status: 'pending',
  comments: [],
  createdAt: ago(0),
};

const agent = {
  id: 'PV1',
  providerName: 'OLLAMA',
  hasApiKey: false,
  active: true,
  model: 'llama3.2:3b',
  models: ['llama3.2:3b', 'qwen2.5:14b'],
  modelClassifications: { 'llama3.2:3b': ['general'], 'qwen2.5:14b': ['general'] },
};
/**
 * The provider id is that of `agent`, so the documents count as indexed with a provider that
 * exists in the list.
 */
const index = { status: 'indexed', indexEmbeddingProviderId: 'PV1' };
const document = (id, title) => ({
  id,
  title,
  enhanceWithAi: true,
  index: { ...index, indexEmbeddingModel: 'nomic-embed-text' },
});

/**
 * The base of the other looks. A channel that a look doesn't replace gets its reply from here.
 */
const empty = {
  'assistant:sessions:list': () => ({ sessions: [], total: 0, hasMore: false }),
  'assistant:session:update': () => null,
  'assistant:session:create': () => chat(3),
  'assistant:session:messages': () => [],
  'workflow:list': () => [],
  'apps:list': () => [],
  'apps:categories:list': () => [],
  'task:recentFolders': () => [{ name: 'orvane', path: '/home/ada/work/orvane' }],
  'knowledge:list': () => [document('D1', 'Travel policy 2027'), document('D2', 'Price list')],
  'provider:list': () => [agent],
  'agent:pendingRequests': () => [],
};
/**
 * Lists 24 chats but reports 80 with `hasMore`, so the list is shown as one that has further
 * pages.
 */
const full = {
  ...empty,
  'assistant:sessions:list': () => ({
    sessions: Array.from({ length: 24 }, (_, each) => chat(each)),
    total: 80,
    hasMore: true,
  }),
  'assistant:session:messages': () => TALK,
};
/**
 * Takes the name first and the page second, so that it can be made ahead and used inside any
 * `act`. The name must match exactly, and the first of several buttons is clicked.
 */
const click = (name) => (page) => page.getByRole('button', { name, exact: true }).first().click();

export const address = '/assistant';

export const looks = {
  empty: { answers: empty },
  talk: { answers: full, act: (page) => page.getByRole('button', { name: /^History/ }).click() },
  beginning: {
    answers: { ...full, 'assistant:session:messages': () => TALK.slice(0, 2) },
  },
  full: { answers: { ...full, 'assistant:session:messages': () => LONG } },
  wide: {
    answers: {
      ...full,
      'assistant:session:messages': () => [
        message('W1', 'user', 'Compare the offers'),
        message('W2', 'assistant', OFFERS),
        message('W3', 'user', 'Write the notes'),
        message('W4', 'assistant', NOTES),
      ],
    },
  },
  asks: {
    answers: {
      ...waiting(() => new Promise(() => undefined)),
      'agent:pendingRequests': () => [BOOKING],
    },
  },
  failed: {
    answers: waiting(() => {
      // Thrown while `assistant:rejoin` is answered, so the last question, which still waits, ends
      // in this error instead of a reply.
      throw new Error('Ollama did not answer. Check that it is running, then ask again.');
    }),
  },
  run: {
    answers: {
      ...full,
      'assistant:session:messages': () => [message('R', 'user', 'Write the letter', 'T1')],
      'task:get': () => run,
      'task:steps': () => [
        step('1', 'Write the letter', 'SUCCEEDED', 1),
        step('2', 'Check the text', 'RUNNING', 2),
        step('3', 'Send it', 'PENDING', 3),
      ],
      'humanWork:list': () => [checkpoint],
      'workflow:pendingApprovals': () => [
        {
          taskId: 'T1',
          workItemId: 'W1',
          message: 'Is the letter right?',
          expiresAt: Date.now() + 240_000,
        },
      ],
    },
  },
  document: {
    answers: empty,
    async act(page) {
      await click('Add context')(page);
      await page.getByRole('menuitem', { name: 'Knowledge' }).click();
      await page.getByRole('menuitemradio').last().click();
    },
  },
  folder: {
    answers: empty,
    async act(page) {
      await click('Set project folder')(page);
      // Needs no `first()`, since `task:recentFolders` offers a single folder.
      await page.getByRole('menuitemradio').click();
      await page.getByLabel('Message', { exact: true }).fill('Where does the window start?');
      // The button now carries the name of the chosen folder, so this click also depends on the
      // choice having been taken over.
      await click('Project: orvane')(page);
    },
  },
};
