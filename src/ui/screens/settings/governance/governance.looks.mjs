import { stored } from '../settings.looks.mjs';

export { stored };

const time = (minutesAgo) =>
  new Date(Date.UTC(2027, 2, 5, 13, 3) - minutesAgo * 60_000).toISOString();

const KINDS = [
  {
    action: 'network.request',
    outcome: 'deny',
    reason: 'Outbound host "tracker.example" is outside the allowed host list.',
    matchedRule: 'network.allowedHosts',
    context: { host: 'tracker.example', method: 'GET', taskId: 'TK1' },
  },
  {
    action: 'network.request',
    outcome: 'allow',
    reason: 'No configured rule blocks this action.',
    matchedRule: 'default.allow',
    context: { host: 'api.example.test', method: 'GET', taskId: 'TK1' },
  },
  {
    action: 'workflow.step.destructive',
    outcome: 'audit',
    reason: 'Destructive step "Push the monthly figures" requires an audit decision.',
    matchedRule: 'workflow.destructiveActions',
    context: { stepType: 'GIT_PUSH', stepName: 'Push the monthly figures' },
  },
  {
    action: 'provider.use',
    outcome: 'allow',
    reason: 'No configured rule blocks this action.',
    matchedRule: 'default.allow',
    context: { providerId: 'P1', providerName: 'Local models', model: 'qwen3-coder:30b' },
  },
];
const decision = (index) => ({
  ...KINDS[index % KINDS.length],
  id: `PD${index}`,
  timestamp: time(index * 37),
  dryRun: index % 5 === 3,
});

const event = (index) => ({
  id: `AE${index}`,
  timestamp: time(index * 11),
  actor: index % 3 ? 'system' : 'ada@office.example',
  action: ['Policy Denied', 'Task Created', 'Workflow Updated', 'Backup Created'][index % 4],
  oldValue: index % 4 === 2 ? '{"name":"Invoices","enabled":true}' : null,
  newValue: '{"name":"Invoices of the month","enabled":false,"steps":12}',
  source: index % 4 ? null : 'policy-engine',
});

const collector = {
  configuration: {
    enabled: true,
    protocol: 'syslog-tls',
    endpoint: 'logs.office.example',
    port: 6514,
    service: 'orvane-desktop',
    environment: 'desktop',
    batchSize: 50,
    flushIntervalSeconds: 10,
    hasApiKey: false,
  },
  queued: 12,
  dropped: 0,
  lastSuccessAt: time(3),
  lastError: 'connect ECONNREFUSED 10.0.0.7:6514',
};

const answers = {
  'policy:decisions': () => Array.from({ length: 120 }, (_, index) => decision(index)),
  'policy:dryRun': () => decision(0),
  'audit:list': () => Array.from({ length: 1000 }, (_, index) => event(index)),
  'audit:export-status': () => collector,
};

export const address = '/settings?tab=security';

export const looks = {
  policy: { answers },
  decided: {
    answers,
    act: async (page) => {
      await page.getByRole('button', { name: 'Evaluate' }).click();
      await page.getByText('Recent decisions').scrollIntoViewIfNeeded();
      await page.mouse.move(700, 400);
      await page.mouse.wheel(0, 450);
    },
  },
  collector: {
    answers,
    act: (page) => page.getByRole('button', { name: 'Set up…' }).click(),
  },
  trail: {
    answers,
    act: async (page) => {
      await page.getByText('Workflow Updated').first().click();
      await page.mouse.move(700, 400);
      await page.mouse.wheel(0, 250);
    },
  },
  empty: {
    answers: { 'policy:decisions': () => [], 'audit:list': () => [] },
    act: (page) => page.getByText('No policy decisions').scrollIntoViewIfNeeded(),
  },
};
