/*
 * Passes deliveries to `handleIncoming` and checks what comes of them: the answer to the sender,
 * the task in `taskRepo` and the entry in the delivery log. A delivery that starts no task may
 * stay as a dead letter, which tests then retry through `webhookService`, often after switching
 * the workflow back on. The triggers lead to the workflow `sample`, and the queue is muted, so
 * tasks are stored but not run.
 */
import { createHmac } from 'node:crypto';

import { beforeEach, expect, it, vi } from 'vitest';

import type { WebhookProvider, WebhookRequest } from '#shared/records/webhook';
import { sampleStep, sampleWorkflow } from '#shared/workflow/samples';

import { encryptSecret } from '../../core/crypto';
import { useTemporaryDatabase } from '../../database/database.fixture';
import { settingsRepo } from '../../database/repos/settings-repo';
import { taskRepo } from '../../database/repos/task-repo';
import { taskQueue } from '../../engine/task-queue';
import { workflowService } from '../../workflows/workflow-service';
import { signatureSettings } from '../signatures/signature-settings';
import { webhookService } from '../webhook-service';
import { handleIncoming, noteOversized } from './handle-incoming';
import { ownCommits } from './own-commits';
import { webhookDeliveryStore } from './webhook-delivery-store';

useTemporaryDatabase();

const SECRET = 'a secret of both sides';

beforeEach(() => {
  vi.spyOn(taskQueue, 'enqueue').mockReturnValue();
  workflowService.create(sampleWorkflow([sampleStep('wait', 'DELAY', { duration: 1 })]));
});

/**
 * The `secret` of the returned trigger is the key by which `handleIncoming` finds it, not the one
 * that signs. Without a second argument no signature settings are saved, and unsigned deliveries
 * are let in, as the generic triggers below show.
 */
function trigger(provider: WebhookProvider, secret?: string) {
  const created = webhookService.create({ name: 'Inbox', provider, workflowId: 'sample' });
  if (secret) signatureSettings.configure(created.id, provider, { secret });
  return created;
}

/**
 * The signature covers `raw`, so a changed `raw` breaks it. The delivery id is the same each time,
 * yet two deliveries with different contents both count as new.
 */
const ofGithub = (event: string, content: object): WebhookRequest => {
  const raw = JSON.stringify(content);
  const signature = createHmac('sha256', SECRET).update(raw).digest('hex');
  return {
    headers: {
      'x-github-event': event,
      'x-github-delivery': 'one',
      'x-hub-signature-256': `sha256=${signature}`,
    },
    body: content,
    raw,
  };
};

const ofTelegram = (chat: number, text: string, fields: object = {}): WebhookRequest => ({
  headers: { 'x-telegram-bot-api-secret-token': 'bot' },
  body: {
    message: { message_id: 5, chat: { id: chat }, from: { username: 'ann' }, text, ...fields },
  },
  raw: `${chat} ${text}`,
});

/**
 * Newest entry first, each as its status and its number of attempts.
 */
const log = () =>
  webhookDeliveryStore.list().map(({ status, attempts }) => `${status} ${attempts}`);

it('makes one task of each signed delivery', async () => {
  const { secret, id } = trigger('github', SECRET);
  const request = ofGithub('issues', { issue: { title: 'Crash' }, sender: { login: 'ann' } });
  // Both start before either ends. `checkSender` waits for nothing, so the first takes the
  // fingerprint and the second gets 409.
  const answers = await Promise.all([
    handleIncoming(secret, request),
    handleIncoming(secret, request),
  ]);
  expect(answers).toMatchObject([
    { ok: true, created: true, taskName: 'Issue: Crash' },
    { ok: false, statusCode: 409 },
  ]);
  expect(await handleIncoming(secret, { ...request, raw: `${request.raw} ` })).toMatchObject({
    statusCode: 401,
  });
  expect(await handleIncoming('nobody', request)).toMatchObject({ statusCode: 404 });
  expect(taskRepo.list()).toMatchObject([
    {
      source: 'webhook:github',
      prompt: 'Issue: Crash',
      input: { sender: 'ann', channel: { provider: 'github', triggerId: id } },
    },
  ]);
  // The 409 and the 401 are logged; the unknown secret belongs to no trigger and leaves no entry.
  // Sorting makes the order of the entries irrelevant.
  expect(log().toSorted()).toEqual(['accepted 1', 'rejected 1', 'rejected 1']);
  // The same event of a repository may start two workflows.
  const other = trigger('github', SECRET);
  expect(await handleIncoming(other.secret, request)).toMatchObject({ created: true });
});

it('hands on all that a service says, and keeps it out of the list of tasks', async () => {
  const { secret } = trigger('github', SECRET);
  const issue = { action: 'closed', issue: { title: 'Crash on save', body: '' } };
  const { taskId = '' } = await handleIncoming(secret, ofGithub('issues', issue));
  expect(taskRepo.get(taskId)?.input).toMatchObject({ payload: { action: 'closed' } });
  expect(taskRepo.list()[0]?.input).not.toHaveProperty('payload');
});

it('says that a message corrects an earlier one, and lists what was too long', async () => {
  const { secret } = trigger('telegram', 'bot');
  const { body, ...rest } = ofTelegram(1, 'Pay 100');
  const { message } = Object(body);
  const { taskId = '' } = await handleIncoming(secret, {
    ...rest,
    body: { edited_message: message },
  });
  // The note about the correction goes into the prompt; `input.text` stays as the sender wrote it.
  expect(taskRepo.get(taskId)).toMatchObject({
    prompt: expect.stringMatching(/corrects an earlier message.*Pay 100/s),
    input: { text: 'Pay 100' },
  });
  noteOversized(secret);
  expect(log()[0]).toBe('rejected 1');
});

it('refuses deliveries when the settings of their signatures are damaged or foreign', async () => {
  const { secret, id } = trigger('generic', SECRET);
  const request = { headers: {}, body: null, raw: 'Deploy' };
  const reason = 'Webhook signature configuration is invalid.';
  // Settings that cannot be read throw inside `verify`, which turns that into a 401. They must not
  // count as absent, since a trigger without settings takes unsigned deliveries.
  settingsRepo.set(`webhook.security.v1.${id}`, 'damaged');
  expect(await handleIncoming(secret, request)).toMatchObject({ statusCode: 401, reason });
  expect(signatureSettings.status(id, 'generic').configured).toBe(false);
  signatureSettings.configure(id, 'github', { secret: SECRET });
  expect(await handleIncoming(secret, request)).toMatchObject({ statusCode: 401, reason });
});

it('keeps what could not start a task, until a retry does', async () => {
  const { secret } = trigger('generic');
  const workflow = workflowService.get('sample')!;
  workflowService.update('sample', { ...workflow, enabled: false });
  const request = { headers: { cookie: 'private' }, body: { text: 'Deploy' }, raw: '' };
  expect(await handleIncoming(secret, request)).toMatchObject({ ok: false, created: false });
  const [{ id } = { id: '' }] = webhookDeliveryStore.list();
  // The kept copy has lost the cookie header; body and raw text stay for the retry.
  expect(webhookDeliveryStore.deadLetter(id)?.request).toEqual({ ...request, headers: {} });
  await webhookService.retryDelivery(id);
  expect(log()).toEqual(['dead-letter 2']);
  workflowService.update('sample', { ...workflow, enabled: true });
  // Two clicks at once make one task. The attempts go from 2 to 3, so the losing click is not
  // counted, and success removes the dead letter.
  const clicks = [webhookService.retryDelivery(id), webhookService.retryDelivery(id)];
  expect((await Promise.all(clicks)).filter(({ created }) => created)).toHaveLength(1);
  expect(log()).toEqual(['accepted 3']);
  expect(webhookDeliveryStore.deadLetter(id)).toBeUndefined();
});

it('keeps a failed delivery in the log, whatever else comes', async () => {
  const { secret, id: triggerId } = trigger('generic');
  const workflow = workflowService.get('sample')!;
  workflowService.update('sample', { ...workflow, enabled: false });
  await handleIncoming(secret, { headers: {}, body: { text: 'Order' }, raw: '' });
  const [{ id } = { id: '' }] = webhookDeliveryStore.list();
  // As an earlier version kept it.
  const letter = webhookDeliveryStore.deadLetter(id);
  // Moves the letter out of its present place into an encrypted list in the settings; the retry at
  // the end must still find it there.
  webhookDeliveryStore.removeDeadLetter(id);
  settingsRepo.set('webhook.deadLetters.v1', encryptSecret(JSON.stringify([letter])));

  const refused = { triggerId, triggerName: 'Inbox', provider: 'generic', status: 'rejected' };
  // With the failed delivery this makes 302 records. The failed one is the oldest and must outlast
  // the newer refusals, or the user could no longer retry it.
  for (let count = 0; count < 301; count++) webhookDeliveryStore.record(refused as never);
  expect(webhookDeliveryStore.list(undefined, 300)).toHaveLength(300);
  expect(webhookDeliveryStore.list().at(-1)).toMatchObject({ id, status: 'dead-letter' });
  workflowService.update('sample', { ...workflow, enabled: true });
  expect(await webhookService.retryDelivery(id)).toMatchObject({ created: true });
});

it('keeps an equal message that nothing tells from a repeated one', async () => {
  const { secret, id } = trigger('generic');
  // This mode signs the raw text alone, so two equal rings have equal signatures and nothing shows
  // whether the second is new. It gets 409 but stays available for a retry.
  const mode = 'connector-hmac-sha256';
  signatureSettings.configure(id, 'generic', { mode, secret: SECRET, headerName: 'X-Bell' });
  const signature = createHmac('sha256', SECRET).update('Ring').digest('hex');
  const ring = { headers: { 'x-bell': signature }, body: null, raw: 'Ring' };
  expect(await handleIncoming(secret, ring)).toMatchObject({ created: true });
  expect(await handleIncoming(secret, ring)).toMatchObject({ created: false, statusCode: 409 });
  const [second] = webhookDeliveryStore.list();
  expect(await webhookService.retryDelivery(second?.id ?? '')).toMatchObject({ created: true });
});

it('hears a delivery again of which nothing could be kept, but starts no second task', async () => {
  const { secret } = trigger('github', SECRET);
  const record = vi.spyOn(webhookDeliveryStore, 'record');
  const full = () => {
    throw new Error('The disk is full.');
  };
  const issue = (title: string) => ofGithub('issues', { issue: { title } });
  // The task exists although its entry could not be written, so the fingerprint stays and the
  // repeat gets 409.
  record.mockImplementationOnce(full);
  expect(await handleIncoming(secret, issue('One'))).toMatchObject({ created: true });
  expect(await handleIncoming(secret, issue('One'))).toMatchObject({ statusCode: 409 });

  const workflow = workflowService.get('sample')!;
  workflowService.update('sample', { ...workflow, enabled: false });
  record.mockImplementationOnce(full);
  // Here there is neither a task nor a dead letter. The call fails and the fingerprint is given
  // up, so that the same delivery passes when the service sends it again.
  await expect(handleIncoming(secret, issue('Two'))).rejects.toThrow('The disk is full.');
  workflowService.update('sample', { ...workflow, enabled: true });
  expect(await handleIncoming(secret, issue('Two'))).toMatchObject({ created: true });
});

it('lets in the first chat, and any other only when the user says so', async () => {
  const { secret, id } = trigger('telegram', 'bot');
  // The trial leaves an accepted entry but does not take the place of the first chat, which 42
  // gets next.
  await webhookService.test(id);
  expect(await handleIncoming(secret, ofTelegram(42, 'Hello'))).toMatchObject({ created: true });
  for (const text of ['Let me in', 'Please']) {
    // Telegram repeats what is not answered with a success.
    const answer = await handleIncoming(secret, ofTelegram(666, text));
    expect(answer).toMatchObject({ ok: true, created: false });
  }
  // "Please" has no entry of its own: the waiting chat is listed once, with its first message. The
  // retry below makes a task of "Let me in" and admits chat 666.
  expect(log()).toEqual(['dead-letter 1', 'accepted 1', 'accepted 1']);
  await webhookService.retryDelivery(webhookDeliveryStore.list()[0]?.id ?? '');
  expect(await handleIncoming(secret, ofTelegram(666, 'Thanks'))).toMatchObject({ created: true });
  expect(taskRepo.list().map(({ prompt }) => prompt)).toContain('Let me in');
});

it('keeps a message while its files are on their way, and starts one task for it', async () => {
  const { secret } = trigger('telegram', 'bot');
  const voice = { file_id: 'v', file_unique_id: 'u' };
  // Not awaited: the entry must be there as soon as the call returns its promise, so that the
  // message is not lost while its file is fetched.
  const answer = handleIncoming(secret, ofTelegram(42, '', { voice }));
  const [{ id, status } = { id: '', status: '' }] = webhookDeliveryStore.list();
  expect(status).toBe('dead-letter');
  // The first run still owns the delivery, so this retry starts nothing and does not raise the
  // attempts.
  expect(await webhookService.retryDelivery(id)).toMatchObject({ created: false });
  expect(await answer).toMatchObject({ created: true });
  expect(log()).toEqual(['accepted 1']);
  expect(webhookDeliveryStore.deadLetter(id)).toBeUndefined();
});

it('starts no workflow for commits that it pushed itself', async () => {
  const { secret } = trigger('github', SECRET);
  // A commit counts as own for the workflow it is remembered under. `abc` belongs to `sample`,
  // which the trigger starts, and is skipped; `def` belongs to `other` and starts a task.
  ownCommits.remember('sample', 'abc');
  ownCommits.remember('other', 'def');
  const push = (after: string) =>
    ofGithub('push', { after, commits: [{ message: 'Mend it' }], ref: 'refs/heads/main' });
  expect(await handleIncoming(secret, push('abc'))).toMatchObject({ ok: true, created: false });
  const request = ofGithub('pull_request', {
    pull_request: { title: 'Mend', head: { sha: 'abc' } },
  });
  expect(await handleIncoming(secret, request)).toMatchObject({ ok: true, created: false });
  expect(await handleIncoming(secret, push('def'))).toMatchObject({ created: true });
});

it('takes what the relay held for hours, if it came in time', async () => {
  const { id } = trigger('generic');
  signatureSettings.configure(id, 'generic', { mode: 'generic-sha256', secret: SECRET });
  // The time is signed together with the text, and is compared with when the relay took the
  // delivery, not with now. Two seconds pass; an hour is refused with 401 and not kept. Without
  // `receivedAt` the delay cannot be judged, so the delivery is held as a dead letter for the
  // user.
  const held = (raw: string, receivedAt?: string) => {
    const sent = Math.floor(Date.parse('2026-05-01T10:00:00Z') / 1000);
    const signature = createHmac('sha256', SECRET).update(`${sent}.${raw}`).digest('hex');
    const headers = {
      'X-Orvane-Timestamp': String(sent),
      'X-Orvane-Signature': `sha256=${signature}`,
    };
    return webhookService.handleRelayIncoming(id, {
      headers,
      body: null,
      raw,
      ...(receivedAt && { receivedAt }),
    });
  };
  expect(await held('One', '2026-05-01T10:00:02Z')).toMatchObject({ created: true });
  expect(await held('Two', '2026-05-01T11:00:00Z')).toMatchObject({ statusCode: 401 });
  expect(await held('Three')).toMatchObject({ created: false });
  expect(log()).toEqual(['dead-letter 1', 'rejected 1', 'accepted 1']);
});
