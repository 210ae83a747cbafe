/*
 * Checks what stands between a window and a command: who may call, how often, whether an agent is
 * needed, whether the input fits, and how a failure is reported. Most tests wrap a small function
 * with `guard` and call it directly, and one goes through `routesFor` and the fake desktop. The
 * clock is faked for each test, so waiting for the rate limit takes no real time, and the
 * handlers, the clock and the mocks are put back afterwards.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { z } from 'zod';

import type { CommandChannel } from '#shared/channels';
import * as canvas from '#shared/channels/canvas';
import { MarketplaceUnavailableError, ValidationError } from '#shared/errors';

import { installDesktop } from '../../desktop/desktop';
import { createFakeDesktop } from '../../desktop/fake-desktop';
import { useTemporaryDataFolder } from '../core/data-folder.fixture';
import { providerService } from '../providers/provider-service';
import { disposeIpcHandlers, guard, routesFor } from './handle';

useTemporaryDataFolder();
const fake = createFakeDesktop();
const window = fake.windows.create();
/**
 * A call from a page of the app itself. Its address carries a query and a hash, which must not
 * keep it from being recognised. The signal never aborts, as nothing holds its controller.
 */
const ours = {
  window,
  url: `${fake.pages.origin}/?theme=x#/tasks`,
  signal: new AbortController().signal,
};

beforeAll(() => installDesktop(fake));
beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  disposeIpcHandlers();
  vi.useRealTimers();
  vi.restoreAllMocks();
});
afterAll(() => installDesktop(undefined));

/**
 * Makes a new guard for every call. The limits are reached all the same, so turns are counted per
 * channel and not per guard.
 */
function call(channel: CommandChannel, run: () => unknown = () => 'done', payload?: unknown) {
  return guard(channel, undefined, run)(payload, ours);
}

async function codeOf(answer: ReturnType<typeof call>) {
  const result = await answer;
  return result.ok ? 'ok' : result.error.code;
}

// The key `createPreview` answers the channel 'canvas:createPreview'. The contract lets the extra
// key `more` pass, and the id '1' is that of the window created above, which shows that the
// handler is told who calls.
it('answers a command that has a contract', async () => {
  routesFor(canvas, {
    createPreview: ({ html }, { window: { id } }) => ({ id: `${id}`, url: html }),
  })();
  expect(await fake.play.command('canvas:createPreview', { html: 'x', more: 1 }, ours)).toEqual({
    ok: true,
    data: { id: '1', url: 'x' },
  });
  expect(await fake.play.command('canvas:createPreview', { html: 1 }, ours)).toEqual({
    ok: false,
    error: { code: 'BAD_INPUT', message: expect.stringMatching(/^html: /) },
  });
});

// The third address begins like a local host but belongs to example.com, so comparing beginnings
// would not be enough. The last is no address at all and must lead to a refusal, not to an
// exception.
it.each([
  undefined,
  'https://example.com/',
  'http://app.orvane.localhost.example.com/',
  'nonsense',
])('refuses a page at %s, which costs no turn', async (url) => {
  const run = vi.fn();
  const command = guard('task:create', undefined, run);
  // Forty is more than the thirty calls a minute that this command allows, so if refusals took
  // turns, the call at the end would be throttled.
  for (let calls = 0; calls < 40; calls++) {
    expect(await command({}, { ...ours, url })).toMatchObject({ error: { code: 'FORBIDDEN' } });
  }
  expect(run).not.toHaveBeenCalled();
  expect(await codeOf(call('task:create'))).toBe('ok');
});

// All thirty calls happen at 0 ms. At 500 ms there are 59.5 seconds left, told as 1 minute. At
// 59,100 ms there are 0.9 seconds left, rounded up to 1 second. At 60,000 ms the oldest call is
// exactly a minute old and no longer counts.
it('lets a command through again once its oldest call is a minute old', async () => {
  for (let calls = 0; calls < 30; calls++) await call('task:create');
  vi.advanceTimersByTime(500);
  expect(await call('task:create')).toEqual({
    ok: false,
    error: {
      code: 'RATE_LIMITED',
      message: 'Too many attempts in a row. Wait 1 minute and try again.',
    },
  });
  vi.advanceTimersByTime(58_600);
  expect(await call('task:create')).toMatchObject({
    error: { message: 'Too many attempts in a row. Wait 1 second and try again.' },
  });
  vi.advanceTimersByTime(900);
  expect(await codeOf(call('task:create'))).toBe('ok');
});

// Five downloads a minute are allowed. The five that fail leave all five turns for those that
// succeed, and these keep theirs, so the next call is throttled.
it('gives the turn back when a download fails, and only then', async () => {
  const fail = () => Promise.reject(new Error('Offline.'));
  for (let calls = 0; calls < 5; calls++) await call('ollama:pullModel', fail);
  for (let calls = 0; calls < 5; calls++) {
    expect(await codeOf(call('ollama:pullModel'))).toBe('ok');
  }
  expect(await codeOf(call('ollama:pullModel'))).toBe('RATE_LIMITED');
});

// An empty input would be refused too, so AI_NOT_CONFIGURED shows that the agents are looked at
// first. That call and the nine with a blank prompt use up ten turns, which is why the valid one
// after them is throttled.
it('checks for an agent before the input, and the refused call has had its turn', async () => {
  const generate = guard(
    'workflow:generate',
    () => z.object({ prompt: z.string().min(1) }),
    () => 0,
  );
  const agents = vi.spyOn(providerService, 'resolveFailoverChain').mockReturnValue([]);
  expect(await codeOf(generate({}, ours))).toBe('AI_NOT_CONFIGURED');
  // Agents that cannot be read may well be there.
  agents.mockImplementation(() => {
    throw new Error('The database is busy.');
  });
  for (let calls = 0; calls < 9; calls++) {
    expect(await codeOf(generate({ prompt: '' }, ours))).toBe('BAD_INPUT');
  }
  expect(await codeOf(generate({ prompt: 'x' }, ours))).toBe('RATE_LIMITED');
});

// Zod refuses both undefined and null where it expects an object, so the guard has to replace them
// before the default of `limit` can apply.
it('reads a missing payload as an empty record', async () => {
  const list = guard(
    'logs:get',
    () => z.object({ limit: z.int().default(5) }),
    (input) => input,
  );
  for (const payload of [undefined, null]) {
    expect(await list(payload, ours)).toEqual({ ok: true, data: { limit: 5 } });
  }
});

const platform = 'Something went wrong inside Orvane. The details are in Settings → Logs.';
/**
 * The message is the same in every case, so a result shows at once whether the error's own words
 * came through or were replaced.
 */
const withCode = (code: string) => Object.assign(new Error('Why.'), { code });

// The long message has 11 + 1,000,000 characters, of which 2,000 are kept: the 11 and 1,989 of the
// x, with 998,011 left over. SQLITE_CONSTRAINT_UNIQUE has a second underscore, so it does not pass
// for a platform code as SQLITE_BUSY does, and it reaches the window as it is. The code that is
// too long has 61 characters, one above the limit. A thrown text has no `message` field, so none
// is reported.
it.each<[string, unknown, string, string | undefined]>([
  ['a system call', Object.assign(new Error('Why.'), { errno: -2 }), 'HANDLER_ERROR', platform],
  ['a missing file', withCode('ENOENT'), 'HANDLER_ERROR', platform],
  [
    'a busy database',
    withCode('SQLITE_BUSY'),
    'HANDLER_ERROR',
    expect.stringContaining("Another program is using Orvane's database"),
  ],
  [
    'data nested too deeply',
    new RangeError('Maximum call stack size exceeded'),
    'HANDLER_ERROR',
    expect.stringContaining('nested too deeply'),
  ],
  [
    'a full disk',
    Object.assign(new Error('ENOSPC: no space left'), { code: 'ENOSPC', errno: -28, path: '/a/b' }),
    'HANDLER_ERROR',
    'The disk is full: /a/b. Free some space there, then try again. What was saved before is kept.',
  ],
  [
    'a database that can only be read',
    withCode('SQLITE_READONLY'),
    'HANDLER_ERROR',
    expect.stringMatching(/^The disk can only be read: \/.+\. Make it writable/),
  ],
  [
    'a long input in a message',
    new Error(`Not found: ${'x'.repeat(1e6)}`),
    'HANDLER_ERROR',
    expect.stringMatching(/^Not found: x{1989}… \[998011 more characters\]$/),
  ],
  ['a programming fault', new TypeError('Why.'), 'HANDLER_ERROR', platform],
  ['a broken constraint', withCode('SQLITE_CONSTRAINT_UNIQUE'), 'SQLITE_CONSTRAINT_UNIQUE', 'Why.'],
  ['a rule of a service', withCode('SPEC_CHECKPOINT_DIVERGED'), 'SPEC_CHECKPOINT_DIVERGED', 'Why.'],
  ['a reserved code', withCode('RATE_LIMITED'), 'HANDLER_ERROR', 'Why.'],
  ['a code of one word', withCode('FORBIDDEN'), 'HANDLER_ERROR', 'Why.'],
  ['a code that is too long', withCode(`A_${'B'.repeat(59)}`), 'HANDLER_ERROR', 'Why.'],
  ['no error at all', 'Why.', 'HANDLER_ERROR', undefined],
  ['nothing', undefined, 'HANDLER_ERROR', undefined],
  [
    'a marketplace that is down',
    new MarketplaceUnavailableError('Why.', 503),
    'SERVICE_UNAVAILABLE',
    'Why.',
  ],
  [
    'an invalid workflow',
    new ValidationError('Invalid.', { errors: [{ message: 'One.' }, { message: 'Two.' }] }),
    'VALIDATION',
    'One.; Two.',
  ],
  [
    'invalid input',
    z
      .object({ fields: z.array(z.object({ label: z.string('Name it.') })), id: z.string('None.') })
      .safeParse({ fields: [{}] }).error,
    'BAD_INPUT',
    'fields.0.label: Name it.; id: None.',
  ],
])('reports %s', async (_name, error, code, message) => {
  const answer = await call('task:get', () => {
    throw error;
  });
  // `toEqual` takes a key that is undefined for one that is absent, which suits the rows without a
  // message.
  expect(answer).toEqual({ ok: false, error: { code, message } });
});

// An aborted signal alone does not make a failure a cancellation. The error must be the signal's
// own reason or say that the worker call was cancelled; any other is still reported, or a real
// fault would go unnoticed.
it('tells work that ended because nobody waits from work that failed meanwhile', async () => {
  const signal = AbortSignal.abort();
  const endWith = (error: unknown) =>
    guard('task:get', undefined, () => Promise.reject(error))({}, { ...ours, signal });
  for (const error of [signal.reason, new Error('Worker call cancelled')]) {
    expect(await codeOf(endWith(error))).toBe('CANCELLED');
  }
  expect(await codeOf(endWith(new Error('Why.')))).toBe('HANDLER_ERROR');
});
