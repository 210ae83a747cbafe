/**
 * Sets up the looks of the triggers screen: each pairs answers, keyed by IPC channel, with an
 * optional `act` that clicks the page into the state to show. Small factories build the records,
 * and the answer sets grow by spreading, from `none` through `connected` to `full`, where a later
 * key replaces an earlier one. Times count back from now, so `time(1)` is an hour ago whenever the
 * looks are opened and the ages shown stay the same.
 */
const time = (hours) => new Date(Date.now() - hours * 3_600_000).toISOString();

/**
 * The index sets id, workflow and age: 1 gives WH1, "report" and 4 hours ago, 2 gives WH2,
 * "review" and 7 hours ago. `extra` is spread last, so it overrides any of these.
 */
const webhook = (index, provider, name, extra = {}) => ({
  id: `WH${index}`,
  name,
  provider,
  secret: `s${index}`,
  workflowId: index % 2 ? 'report' : 'review',
  enabled: true,
  promptTemplate: null,
  payloadPaths: null,
  lastTriggeredAt: time(index * 3 + 1),
  createdAt: time(200),
  updatedAt: time(200),
  url: `https://relay.example.com/hooks/7c1d0e5a94b24f3c8d5be${index}f0a6c2d9`,
  autoReconnect: provider === 'telegram',
  ...extra,
});
/**
 * A mailbox that works unless `extra` says otherwise; index 2 last ran 10 hours ago.
 */
const mailbox = (index, provider, name, extra = {}) => ({
  id: `EM${index}`,
  name,
  provider,
  workflowId: 'report',
  enabled: true,
  host: 'imap.example.com',
  port: 993,
  secure: true,
  username: 'jobs@example.com',
  hasPassword: true,
  folder: 'INBOX',
  filterFrom: '',
  filterSubject: 'job, hiring',
  dateFrom: '2026-12-01',
  dateTo: null,
  attachmentPath: null,
  referenceFiles: [{ variableName: 'cvPath', path: '/home/ada/cv.pdf' }],
  pollSeconds: 120,
  lastTriggeredAt: time(index * 5),
  lastError: null,
  createdAt: time(300),
  updatedAt: time(300),
  ...extra,
});
/**
 * The id has to equal that of a webhook in the list, as it is what ties the figures to a trigger.
 * It is repeated inside the signature.
 */
const health = (triggerId, extra = {}) => ({
  triggerId,
  signature: { triggerId, mode: 'slack-v0', configured: true, toleranceSeconds: 300 },
  subscription: 'connected',
  status: 'healthy',
  lastDeliveryAt: null,
  lastDeliveryStatus: null,
  deadLetterCount: 0,
  ...extra,
});
/**
 * A higher index is older, so listing them from 1 upwards keeps the newest-first order that the
 * store's records promise. Each belongs to WH1 unless `extra` names another trigger.
 */
const delivery = (index, status, extra = {}) => ({
  id: `DL${index}`,
  triggerId: 'WH1',
  triggerName: 'Ask the team bot',
  provider: 'telegram',
  eventId: `81${index}204`,
  status,
  test: false,
  attempts: 1,
  createdAt: time(index),
  updatedAt: time(index),
  reason: null,
  taskId: null,
  taskName: null,
  ...extra,
});

/**
 * Shared by the closed `info` and by the "access" look, which spreads it and turns the tunnel on.
 */
const off = { status: 'off', url: null, error: null, reclaiming: false };
const info = {
  baseUrl: 'http://127.0.0.1:4280',
  localUrl: 'http://127.0.0.1:4280',
  mode: 'local',
  port: 4280,
  running: true,
  tunnel: off,
  tunnelStableUrl: null,
};
const relay = {
  enabled: false,
  connected: false,
  polling: false,
  pollInFlight: false,
  apiBaseUrl: 'https://api.example.com',
  publicBaseUrl: null,
  deviceId: 'ada-laptop-3f9c',
  lastSyncAt: null,
  lastPollAt: null,
  lastError: null,
};

const workflow = (id, name) => ({
  id,
  name,
  version: '1.0.0',
  category: 'General',
  enabled: true,
  stepCount: 3,
  requiresAi: true,
  updatedAt: time(0),
});

/**
 * Answers are functions and not plain values, so that a look can also throw or return a promise
 * that never settles.
 */
const none = {
  'workflow:list': () => [
    workflow('report', 'Write a report'),
    workflow('review', 'Review a change'),
  ],
  'provider:list': () => [],
  'session:status': () => ({ signedIn: false }),
  'webhook:info': () => info,
  'webhook:relayInfo': () => relay,
  'webhook:list': () => [],
  'webhook:health': () => [],
  'webhook:deliveries': () => [],
  'webhook:connectorTemplates': () => [],
  'emailTrigger:list': () => [],
};
/**
 * Spreading is shallow, so `info` and `relay` are spread again inside their answers; otherwise the
 * fields not named here would be lost.
 */
const connected = {
  ...none,
  'session:status': () => ({ signedIn: true, email: 'ada@example.com', displayName: 'Ada' }),
  'webhook:info': () => ({ ...info, mode: 'relay' }),
  'webhook:relayInfo': () => ({
    ...relay,
    enabled: true,
    connected: true,
    polling: true,
    publicBaseUrl: 'https://relay.example.com/hooks',
    lastPollAt: time(0),
  }),
};
/**
 * Between them the four cover a trigger that has run, one with a long name that never ran, one
 * switched off and one without an address.
 */
const TRIGGERS = [
  webhook(1, 'telegram', 'Ask the team bot'),
  webhook(2, 'github', 'Review what is pushed to the web shop and tell the team', {
    lastTriggeredAt: null,
    autoReconnect: false,
  }),
  webhook(3, 'slack', 'Support questions', { enabled: false }),
  webhook(4, 'generic', 'Orders', { url: '', lastTriggeredAt: null }),
];
/**
 * The health entries carry the ids WH1 to WH4 of TRIGGERS, and the second mailbox has an error, so
 * good and bad states stand side by side.
 */
const full = {
  ...connected,
  'webhook:list': () => TRIGGERS,
  'emailTrigger:list': () => [
    mailbox(1, 'gmail', 'Job applications'),
    mailbox(2, 'imap', 'Invoices', {
      username: 'invoices@shop.example.com',
      lastError: 'The mailbox refused the sign-in. Enter a new app password.',
      filterSubject: '',
    }),
  ],
  'webhook:health': () => [
    health('WH1'),
    health('WH2', { status: 'attention', subscription: 'not-configured' }),
    health('WH3', { status: 'disabled', subscription: 'disabled' }),
    health('WH4', { status: 'attention', subscription: 'manual', deadLetterCount: 2 }),
  ],
  'webhook:deliveries': () => [
    delivery(1, 'accepted', { taskId: 'T1', taskName: 'What changed since Monday?' }),
    delivery(2, 'dead-letter', { reason: 'This chat is not let in yet. Retry lets it in.' }),
    delivery(3, 'rejected', { reason: 'The signature does not match.', provider: 'github' }),
    delivery(4, 'ignored', { test: true, reason: 'No actionable content in the payload.' }),
    delivery(5, 'dead-letter', { attempts: 5, reason: 'Choose an enabled workflow.' }),
  ],
};

/**
 * More than one card can have a Connect button, so the search is narrowed to the group that bears
 * the trigger's name.
 */
const openCard = (page, name) =>
  page.getByRole('group', { name }).getByRole('button', { name: 'Connect' }).click();
/**
 * Without a source it stops at the freshly opened dialog, which is what "new-closed" shows.
 */
const newTrigger = async (page, source) => {
  await page.getByRole('button', { name: 'New trigger' }).first().click();
  if (!source) return;
  await page.getByRole('combobox', { name: 'Trigger source' }).click();
  await page.getByRole('option', { name: source }).click();
};

export const address = '/tasks?tab=triggers';

/**
 * Keyed by the name of the look. In "many", 400 webhooks repeat the four of TRIGGERS by remainder:
 * index 5 takes the second one, and the id WH5 is set after the spread to keep ids unique.
 */
export const looks = {
  content: { answers: full },
  empty: { answers: none },
  'empty-public': { answers: connected },
  many: {
    answers: {
      ...full,
      'webhook:list': () =>
        Array.from({ length: 400 }, (_, index) => ({
          ...TRIGGERS[index % TRIGGERS.length],
          id: `WH${index}`,
        })),
    },
  },
  access: {
    answers: {
      ...full,
      'webhook:relayInfo': () => ({
        ...connected['webhook:relayInfo'](),
        lastError: 'The relay did not answer within 20 seconds.',
      }),
      'webhook:info': () => ({
        ...info,
        mode: 'tunnel',
        baseUrl: 'https://brave-otter-27.tunnel.example.com',
        tunnel: { ...off, status: 'on', url: 'https://brave-otter-27.tunnel.example.com' },
      }),
    },
    // The pattern is anchored at the start only, so the button is found whatever text follows in
    // its name.
    act: (page) => page.getByRole('button', { name: /^Public access/ }).click(),
  },
  activity: {
    answers: full,
    // The section has to be opened before its text exists; the wheel then scrolls on beyond that
    // text.
    act: async (page) => {
      await page.getByRole('button', { name: /^Delivery activity/ }).click();
      await page.getByText('Redacted event metadata').scrollIntoViewIfNeeded();
      await page.mouse.wheel(0, 2000);
    },
  },
  menu: {
    answers: full,
    act: (page) => page.getByRole('button', { name: 'Actions for Ask the team bot' }).click(),
  },
  'new-closed': { answers: none, act: (page) => newTrigger(page) },
  'new-mailbox': { answers: connected, act: (page) => newTrigger(page, 'Custom IMAP') },
  'new-outlook': { answers: connected, act: (page) => newTrigger(page, 'Outlook') },
  'new-webhook': {
    answers: connected,
    // Submits with only the source chosen, so the name is left as the form gave it.
    act: async (page) => {
      await newTrigger(page, 'Telegram');
      await page.getByRole('button', { name: 'Create trigger' }).click();
    },
  },
  'setup-telegram': { answers: full, act: (page) => openCard(page, 'Ask the team bot') },
  'setup-slack': { answers: full, act: (page) => openCard(page, 'Support questions') },
  simulator: {
    answers: {
      ...full,
      'webhook:simulate': () => ({
        ok: true,
        created: true,
        taskId: 'T1',
        taskName: 'Test message',
        latencyMs: 14,
        extractedText: 'Test message from Orvane webhook test.',
        extractedSender: 'tester',
      }),
    },
    // The dispatch is answered by the `webhook:simulate` entry above, so the result of a created
    // task is on view.
    act: async (page) => {
      await page.getByRole('button', { name: 'Simulator' }).click();
      await page.getByRole('button', { name: 'Dispatch Simulation' }).click();
    },
  },
  loading: { answers: { ...none, 'webhook:list': () => new Promise(() => {}) } },
  failed: {
    answers: {
      ...none,
      'webhook:list': () => {
        // The store catches failures of health and deliveries but not of this list, so throwing
        // here makes the whole load fail.
        throw new Error('The workspace data cannot be read.');
      },
    },
  },
};
