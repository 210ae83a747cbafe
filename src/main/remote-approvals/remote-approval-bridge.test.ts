import { afterAll, beforeEach, expect, test, vi } from 'vitest';

import { startCloudServer } from '../../../tests/peers/cloud/cloud-server';
import { agentRequestService } from '../agents/requests/agent-request-service';
import { accountIdentity } from '../core/account';
import { useTemporaryDatabase } from '../database/database.fixture';
import { settingsRepo } from '../database/repos/settings-repo';
import { requestWorkflowApproval } from '../human-work/approval-gate';
import { notificationService } from '../notifications/notification-service';

useTemporaryDatabase();

const cloud = await startCloudServer();
vi.stubEnv('ORVANE_API_BASE_URL', cloud.address);
const { webhookRelayClient } = await import('../webhook/relay/relay-client');
const { remoteApprovalBridge } = await import('./remote-approval-bridge');

const { asked, answer } = cloud.approvals;
const signal = new AbortController().signal;
const gate = (message: string) => requestWorkflowApproval('T1', message, signal);

/** The newest request at the relay, once both sides know of it. */
const arrived = () =>
  vi.waitFor(() => {
    const newest = asked.at(-1);
    expect(settingsRepo.get('remoteApprovals.tracked')).toContain(newest?.id);
    return newest!;
  });

beforeEach(async () => {
  const account = cloud.accounts.add('ada@example.org');
  const code = cloud.accounts.issue(account, 'M1');
  accountIdentity.set({ ...account, credential: { code, machineId: 'M1' } });
  expect(() => remoteApprovalBridge.configure({ enabled: true })).toThrow(
    'Connect the Orvane relay first',
  );
  expect(remoteApprovalBridge.status()).toMatchObject({ enabled: false, relayConnected: false });
  webhookRelayClient.setIncomingHandler(async () => {});
  await webhookRelayClient.connect();
  // The test polls.
  webhookRelayClient.stop();
  settingsRepo.set('remoteApprovals.tracked', '["left"]');
  remoteApprovalBridge.start();
  remoteApprovalBridge.configure({ enabled: true });
});
afterAll(() => {
  webhookRelayClient.stop();
  accountIdentity.set(undefined);
  cloud.stop();
  vi.unstubAllEnvs();
});

test('an answer from afar releases what it was given for, and a late one nothing', async () => {
  await vi.waitFor(() =>
    expect(cloud.calls.at(-1)?.name).toBe('POST /api/v1/relay/approvals/left/withdraw'),
  );

  const first = gate('Deploy with password=hunter2hunter2?');
  const firstAsked = await arrived();
  expect(JSON.stringify(firstAsked.request)).not.toContain('hunter2');
  answer(firstAsked, { decision: 'approve', text: 'Go' });
  await webhookRelayClient.poll();
  expect(await first).toEqual({ approved: true, reason: 'user', note: 'Go' });
  expect(firstAsked.status).toBe('delivered');

  // The relay offers the answer again while the same task asks for something else.
  const second = gate('Delete everything?');
  const secondAsked = await arrived();
  firstAsked.status = 'answered';
  await webhookRelayClient.poll();
  expect(firstAsked.status).toBe('delivered');
  expect(remoteApprovalBridge.status().waiting).toBe(1);
  answer(secondAsked, { decision: 'whatever' });
  await webhookRelayClient.poll();
  expect(await second).toMatchObject({ approved: false });
  expect(remoteApprovalBridge.status()).toMatchObject({ waiting: 0, lastError: null });
});

test('asks the questions of agents, and withdraws what ends here first', async () => {
  const told = vi.spyOn(notificationService, 'dispatch').mockResolvedValue();
  remoteApprovalBridge.configure({ forwardToChannels: true });
  const facts = { scopeId: 'T1', surface: 'workflow', context: 'Release' } as const;
  const options = Array.from({ length: 8 }, (_, index) => `Way ${index}`);
  const question = agentRequestService.askQuestion({
    ...facts,
    question: 'x'.repeat(400),
    options,
  });
  const questionAsked = await arrived();
  expect(questionAsked.request.title).toBe(`${'x'.repeat(299)}…`);
  await vi.waitFor(() => expect(told).toHaveBeenCalledOnce());
  expect(told.mock.lastCall?.[1].body).toMatch(/^Release\nAnswer here \(works once\): http/);
  answer(questionAsked, { choices: ['option-2'], text: 'Please' });
  await webhookRelayClient.poll();
  expect(await question).toMatchObject({ choices: [{ label: 'Way 1' }], text: 'Please' });

  // This one ends while it is on its way to the relay.
  const { promise, resolve } = Promise.withResolvers<undefined>();
  cloud.intercept = ({ name }) => (name.endsWith('/relay/approvals') ? promise : undefined);
  const approval = agentRequestService.requestApproval({
    ...facts,
    action: 'run_command',
    description: 'Run the tests',
  });
  await vi.waitFor(() => expect(agentRequestService.pending()).toHaveLength(1));
  const [pending] = agentRequestService.pending();
  agentRequestService.answer({ requestId: pending!.id, decision: 'approve' });
  expect(await approval).toBe('approve');
  resolve(undefined);
  await vi.waitFor(() =>
    expect(asked.at(-1)).toMatchObject({ request: { kind: 'approval' }, status: 'withdrawn' }),
  );
  expect(told).toHaveBeenCalledOnce();

  cloud.intercept = () => 'break';
  void gate('Still here?');
  await vi.waitFor(() =>
    expect(remoteApprovalBridge.status().lastError).toMatch(/^Could not reach the managed relay/),
  );
  expect(remoteApprovalBridge.status().waiting).toBe(0);
  cloud.intercept = undefined;
});
