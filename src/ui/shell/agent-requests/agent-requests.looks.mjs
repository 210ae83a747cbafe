/**
 * Sample agent requests and the scenes that show them in the dock. Each look names the answers to
 * the page's commands and, where needed, an act on the page before it is looked at.
 */
const soon = () => new Date(Date.now() + 290_000).toISOString();
const about = { scopeId: 'T7', surface: 'workflow', context: 'Build the landing page' };

const question = {
  ...about,
  id: 'Q1',
  kind: 'question',
  question: 'Which address should the form send its answers to?',
  detail: 'The page has a form, and the request names no place for what people write.',
  options: [
    { id: 'mail', label: 'An e-mail address', description: 'You get one message for each answer.' },
    { id: 'file', label: 'A file beside the page' },
  ],
  allowFreeText: true,
  multiSelect: false,
};
const approval = {
  ...about,
  id: 'Q2',
  kind: 'approval',
  action: 'run_command',
  description: 'Install what the form needs.',
  command: 'npm install --save-exact express@5',
  similarLabel: '`npm install` commands',
  alwaysLabel: '`npm install`',
};

/**
 * The times are made when the command is answered, not when the module loads, so each answer gives
 * requests that still have 290 seconds left.
 */
const answers = (...requests) => ({
  'task:list': () => [],
  'task:recentFolders': () => [],
  'workflow:list': () => [],
  'scheduler:list': () => [],
  'workflow:pendingApprovals': () => [],
  'agent:pendingRequests': () =>
    requests.map((request) => ({ ...request, createdAt: soon(), expiresAt: soon() })),
});

export const address = '/tasks?new';

/**
 * The approval look passes two requests, so that the dock also shows its count.
 */
export const looks = {
  question: { answers: answers(question) },
  approval: { answers: answers(approval, question) },
  folded: { answers: answers(approval), act: (page) => page.getByLabel('Minimise').click() },
};
