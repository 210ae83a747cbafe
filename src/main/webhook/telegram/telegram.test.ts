/*
 * Follows Telegram messages in both directions with a fake fetch: from an update to the input of a
 * task, and from the reply step to the requests that reach the Bot API. The database is a
 * temporary one, and its folder also serves as the workspace. Before each test fetch is set to a
 * plain success and its record of calls is emptied. Tests that need other answers queue them in
 * the order in which the code will ask.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { beforeEach, expect, it, vi } from 'vitest';

import { outboundFetch } from '#node/network/outbound-fetch';
import { extractTelegramMessage } from '#shared/triggers/services/telegram-message';
import { sampleStep } from '#shared/workflow/samples';

import { encryptSecret } from '../../core/crypto';
import { useTemporaryDatabase } from '../../database/database.fixture';
import { webhookTriggerRepo } from '../../database/repos/webhook-trigger-repo';
import { sampleContext } from '../../step-kit/step-context.fixture';
import { handler } from '../../steps/message/channel-reply';
import { telegramMessageToTaskInput } from './telegram-task';

const folder = useTemporaryDatabase();

const TOKEN = '123456:a-token-of-a-bot';
const fetched = vi.spyOn(globalThis, 'fetch');
/**
 * Builds a new Response at each call, because the body of a Response can be read just once.
 */
const json = (value: object) => async () => Response.json(value);
/** The methods that were called, with their values. */
const calls = () =>
  fetched.mock.calls.map(([url, init]) => {
    // Documents are sent as a form and other calls as JSON. A request without a body, such as a
    // file download, would make JSON.parse throw, so this suits tests that only send.
    const { body } = init ?? {};
    const fields = body instanceof FormData ? Object.fromEntries(body) : JSON.parse(String(body));
    // Keeps what follows the last slash of the address, which is the method, and so drops the
    // token as well.
    return [String(url).replace(/^.*\//, ''), fields];
  });

const trigger = () => {
  const created = webhookTriggerRepo.create({
    id: 'trigger',
    name: 'Bot',
    provider: 'telegram',
    secret: 'address',
    workflowId: 'sample',
    enabled: true,
    promptTemplate: null,
  });
  // Stored as triggerToken reads it: an encrypted JSON object with the token under "token".
  webhookTriggerRepo.setCredentials('trigger', encryptSecret(JSON.stringify({ token: TOKEN })));
  return created;
};

beforeEach(async () => {
  // The first request loads what the platform needs for all.
  fetched.mockReset().mockImplementation(json({ ok: true, result: {} }));
  await outboundFetch('https://example.org');
  // Clearing forgets the request above but keeps the fake answer, so the counts in the tests start
  // at zero.
  fetched.mockClear();
});

const from = { first_name: 'Ann', last_name: 'Lee' };
const chat = { id: -7, title: 'News' };
/**
 * Two sizes of one photo, as Telegram lists them. The larger, "l", is the one expected below.
 */
const sizes = [
  { file_id: 's', file_unique_id: 'u' },
  { file_id: 'l', file_unique_id: 'u', file_size: 3 },
];

// The sender comes from different places: the person's full name, the title of the chat for a post
// without a sender, and for a button whoever pressed it.
it.each([
  [
    'a photo',
    { message: { chat, from, message_id: 3, photo: sizes, caption: ' Look ' } },
    'Ann Lee',
    'Look',
    'l',
  ],
  ['a changed post', { edited_channel_post: { chat, text: 'Hi' } }, 'News', 'Hi', undefined],
  [
    'a button',
    { callback_query: { data: 'approve', from: { username: 'bo' }, message: { chat } } },
    'bo',
    'approve',
    undefined,
  ],
])('reads %s', (_, update, sender, text, fileId) => {
  const message = extractTelegramMessage(update);
  expect(message).toMatchObject({ chatId: -7, sender, text });
  expect(message?.files[0]?.fileId).toBe(fileId);
});

it('acts on nothing else', () => {
  // An empty update, a message with neither text nor files, and a button without data give no
  // message to act on.
  for (const update of [
    {},
    { message: { chat } },
    { callback_query: { data: '', message: { chat } } },
  ]) {
    expect(extractTelegramMessage(update)).toBeUndefined();
  }
});

it('brings the files of a message along, and names those that it cannot have', async () => {
  const voice = { file_id: 'v', file_unique_id: 'u1' };
  // At 11 MB the document is over the limit for one attachment, so it is refused by its stated
  // size before any request.
  const document = { file_id: 'd', file_name: 'big.zip', file_size: 11 * 1024 * 1024 };
  const message = extractTelegramMessage({ message: { chat, from, voice, document } })!;
  // The first answer is for getFile and the second for the download, whose five bytes give the
  // size of 5 below. The voice message has no name of its own, so one is made from its unique id.
  fetched
    .mockImplementationOnce(json({ ok: true, result: { file_path: 'voice/file 1.oga' } }))
    .mockImplementationOnce(async () => new Response('sound'));
  const task = await telegramMessageToTaskInput(message, trigger(), TOKEN);
  expect(task).toMatchObject({
    prompt: '[document: big.zip] [voice message: voice.oga_u1]',
    attachments: [{ name: 'voice.oga_u1', size: 5, kind: 'file' }],
    input: { voicePath: 'attachments/voice.oga_u1', channel: { chatId: -7, triggerId: 'trigger' } },
  });
  // Two requests for the voice message and none for the document.
  expect(fetched).toHaveBeenCalledTimes(2);
});

it('answers in the chat that started the run, with its files', async () => {
  trigger();
  writeFileSync(join(folder, 'report.pdf'), 'pdf');
  const params = { channel: { provider: 'telegram', triggerId: 'trigger', chatId: -7 } };
  // The reply has 5003 characters, more than the 4096 that Telegram takes in one message, so it
  // has to go out in two parts.
  const context = sampleContext(
    { replyBody: `${'word '.repeat(1000)}end` },
    {},
    { workspaceDir: folder },
  );
  context.bag.input.params = params;
  const step = sampleStep('reply', 'CHANNEL_REPLY', { attachments: 'report.pdf' });
  await handler.execute(step, context);
  expect(context.bag.results['replied']).toBe(true);
  const sent = calls();
  // The order matters: both parts of the text come first, then the file.
  expect(sent.map(([method]) => method)).toEqual(['sendMessage', 'sendMessage', 'sendDocument']);
  expect(sent[0]?.[1]).toMatchObject({ chat_id: '-7' });
  expect(sent[0]?.[1].text.length).toBeLessThanOrEqual(4096);
  expect(sent[1]?.[1].text).toMatch(/end$/);
  expect(sent[2]?.[1].document.name).toBe('report.pdf');

  // What has arrived is not sent again.
  fetched.mockImplementationOnce(json({ ok: true }));
  // The first part is accepted and everything after it refused. The error must be one that is not
  // retried, since another attempt would send the first part again.
  fetched.mockImplementation(json({ ok: false, description: 'Too many requests' }));
  const failure = handler.execute(step, context);
  await expect(failure).rejects.toMatchObject({
    name: 'NonRetryableError',
    message: 'Telegram reply failed: Too many requests',
  });
  // The run before left true here, so this also shows that a failure overwrites the old result.
  expect(context.bag.results['replied']).toBe(false);
});

it('says why it cannot answer', async () => {
  // The context is a fresh one without a channel, so the step has nothing but its own inputs to
  // find out where to answer.
  const reply = (inputs: object) =>
    handler.execute(
      sampleStep('reply', 'CHANNEL_REPLY', { message: 'Hi', ...inputs }),
      sampleContext(),
    );
  await expect(reply({})).rejects.toThrow('requires a channel provider');
  await expect(reply({ provider: 'slack' })).rejects.toThrow('"slack" isn\'t supported yet');
  await expect(reply({ provider: 'telegram', triggerId: 'x' })).rejects.toThrow('no connected bot');
  // The mistakes are found before any request goes out.
  expect(fetched).not.toHaveBeenCalled();
});
