/*
 * Checks how a webhook request becomes a message and how that message fills a prompt. The two
 * helpers parse without trigger paths, so the reader of the named service decides; the third test
 * calls the parser directly to show when paths take over. An undefined result stands for a
 * delivery that yields no message.
 */
import { expect, it } from 'vitest';

import type { WebhookProvider, WebhookRequest } from '#shared/records/webhook';

import { parseWebhook, renderWebhookPrompt, samplePayload } from './webhook-services';

/**
 * The spread comes last, so a test names just the parts it needs and the rest stays empty. The
 * closing null means no paths.
 */
const read = (provider: WebhookProvider, request: Partial<WebhookRequest>) =>
  parseWebhook(provider, { headers: {}, body: null, raw: '', ...request }, null);

const github = (event: string, body: object) =>
  read('github', {
    headers: { 'x-github-event': event },
    body: { sender: { login: 'ann' }, ...body },
  });

it('reads what people wrote out of the deliveries of each service', () => {
  const readBody = (provider: WebhookProvider, body: object) => read(provider, { body });
  expect(read('generic', { raw: ' Deploy ' })).toEqual({ text: 'Deploy', sender: 'webhook' });
  // The empty prompt gives way to the next field, and the numeric user becomes the string "7".
  expect(readBody('generic', { prompt: '', text: 'hi', user: 7 })).toMatchObject({
    text: 'hi',
    sender: '7',
  });
  // Form encoding is undone: "now+please" becomes "now please". The command itself stays out of
  // the text.
  expect(read('slack', { raw: 'command=%2Fgo&text=now+please&channel_id=C1' })).toEqual({
    text: 'now please',
    sender: 'slack',
    chatId: 'C1',
  });
  expect(read('slack', { raw: 'command=%2Fgo&text=' })).toBeUndefined();
  const event = { text: '<@U123> deploy  now', user: 'U9', channel: 'C2' };
  expect(readBody('slack', { event })).toEqual({ text: 'deploy now', sender: 'U9', chatId: 'C2' });
  expect(readBody('slack', { event: { ...event, bot_id: 'B1' } })).toBeUndefined();
  expect(readBody('discord', { type: 1 })).toBeUndefined();
  // The 0 guards against a truthiness check on option values, which would shorten the result to
  // "/deploy prod".
  const options = [{ value: 'prod' }, { value: 0 }];
  const member = { user: { username: 'bo' } };
  expect(readBody('discord', { type: 2, data: { name: 'deploy', options }, member })).toMatchObject(
    {
      text: '/deploy prod 0',
      sender: 'bo',
    },
  );
});

it('reads the events of a repository', () => {
  const issue = { title: 'Crash', body: 'On start' };
  expect(github('issues', { issue })).toEqual({ text: 'Issue: Crash\n\nOn start', sender: 'ann' });
  expect(github('ping', { issue })).toBeUndefined();
  expect(github('issue_comment', { issue, comment: { body: ' ' } })).toBeUndefined();
  expect(github('issue_comment', { issue, comment: { body: 'Me too' } })?.text).toBe(
    'Comment on "Crash": Me too',
  );
  const push = {
    ref: 'refs/heads/main',
    repository: { full_name: 'ann/app' },
    commits: [{ message: 'One\n\nmore' }, { message: 'Two' }],
  };
  expect(github('push', push)?.text).toBe('Push to ann/app (main)\n- One\n- Two');
  expect(github('push', { ref: push.ref })).toBeUndefined();
});

it('looks where the trigger says, whatever the service', () => {
  const body = { items: [{ text: 'hi' }], from: null };
  const request = { headers: {}, body, raw: '' };
  const paths = { text: 'items.0.text', sender: 'from.name' };
  // `from` is null, so `from.name` finds nothing and the sender falls back to "webhook". `toEqual`
  // ignores the key `chatId`, which is present but undefined.
  expect(parseWebhook('slack', request, paths)).toEqual({ text: 'hi', sender: 'webhook' });
  // Paths that find no text end in undefined; the service's own reader is not tried afterwards.
  expect(parseWebhook('generic', request, { text: 'data.msg' })).toBeUndefined();
  // An empty paths object counts as no paths, so the service reads its own sample.
  expect(parseWebhook('generic', samplePayload('generic'), {})?.sender).toBe('tester');
});

it('fills in a message as it stands', () => {
  // As a replacement string, `$&` would insert the matched placeholder. A replacer function keeps
  // it literal, and the single pass leaves the inner `{{ sender }}` alone.
  const message = { text: '$& {{ sender }}', sender: 'ann' };
  expect(renderWebhookPrompt('From {{sender}}: {{  text }}', message)).toBe(
    'From ann: $& {{ sender }}',
  );
  expect(renderWebhookPrompt('  ', message)).toBe(message.text);
});
