import { expect, it } from 'vitest';

import { attemptSelfHeal, type RejectedRequest } from './self-heal';

/**
 * The password is a number and is not listed under `secrets`, yet the first test expects it to be
 * hidden. The `pin` is expected to stay readable. Both hidden values also occur in the error text,
 * which reaches the model as well.
 */
const refused: RejectedRequest = {
  method: 'POST',
  url: 'https://x.test/',
  bodyFormat: 'json',
  requestBody: '{"name": "Ada", "note": "key s3cr3t!", "pin": 12, "password": 4711}',
  status: 422,
  statusText: 'Unprocessable',
  errorBody: 'name is now fullName. You sent s3cr3t! and 4711',
  secrets: ['s3cr3t!'],
};

/** Lets a model answer, and gives what came of it and what the model saw. */
async function heal(reply: string, changes: Partial<RejectedRequest> = {}) {
  let seen = '';
  const gateway = {
    chat: async (messages: readonly { content: unknown }[]) => {
      // The last message is the one that describes the request. If the model is not asked, `seen`
      // stays empty.
      seen = String(messages.at(-1)?.content);
      return reply;
    },
  };
  // The properties are evaluated in order, so `seen` is read after the awaited repair has filled
  // it. Put first, it would be empty.
  return { outcome: await attemptSelfHeal(gateway, { ...refused, ...changes }), seen };
}

it('shows no secret to the model, and puts each back where the model wants it', async () => {
  // The second placeholder returns as a text under a new key, and still has to become the number
  // it stood for.
  const body = { fullName: 'Ada', note: 'key <secret 1>', pin: 12, pass: '<secret 2>' };
  const { outcome, seen } = await heal(`Sure: ${JSON.stringify({ body })}`);
  expect(seen).not.toMatch(/s3cr3t!|4711/);
  expect(outcome).toEqual({
    healed: true,
    newBody: '{"fullName":"Ada","note":"key s3cr3t!","pin":12,"pass":4711}',
    explanation: 'Adjusted the request body to match the API’s current schema.',
  });
});

/**
 * With its placeholders filled in, this is the original body again. The different spacing does not
 * count, since both sides are serialised before they are compared.
 */
const SAME = '{"body":{"name":"Ada","note":"key <secret 1>","pin":12,"password":"<secret 2>"}}';

// Rows with an empty reply stop at a check before the model is asked. The long body is valid JSON
// of 4004 characters, so it passes the first check and fails on its length alone.
it.each<[reason: string, reply: string, changes?: Partial<RejectedRequest>]>([
  ['not a JSON-body 4xx schema failure', '', { status: 409 }],
  ['not a JSON-body 4xx schema failure', '', { requestBody: ' ' }],
  [
    'the request body is longer than 4000 characters',
    '',
    { requestBody: `["${'x'.repeat(4000)}"]` },
  ],
  // The model would write back the id of another record.
  [
    'the request body holds numbers that would lose digits',
    '{"body":{}}',
    { requestBody: '{"id": 1234567890123456789}' },
  ],
  ['AI did not return parseable JSON', 'No idea'],
  ['AI reported no safe correction', '{"changed": false, "body": {}}'],
  ['AI correction was not a JSON object', '{"body": "text"}'],
  ['AI correction was identical to the original body', SAME],
])('repairs nothing: %s', async (reason, reply, changes) => {
  expect((await heal(reply, changes)).outcome).toEqual({ healed: false, reason });
});
