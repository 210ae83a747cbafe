/*
 * Runs model measurements end to end against a scripted model server, with a temporary database
 * and the AI worker program. One server serves the whole file, while each test may swap the
 * `answer` function to make the model right, wrong, failing or silent. The tests then look at the
 * profile that results, the errors, the queue states and the number of chats the server received.
 * Together they pin down when a model is asked again and when a stored or refused result spares
 * the request.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';

import type { ResolvedProvider } from '#shared/ai/resolved-provider';
import { IPC_EVENTS } from '#shared/channels';
import type { QualificationQueue } from '#shared/records/local-model';

import {
  startModelServer,
  type Answer,
  type ModelServer,
} from '../../../../tests/peers/model-server/model-server';
import { providerAt } from '../../../../tests/peers/model-server/provider';
import { answerAsTrialModel } from '../../../../tests/peers/model-server/trial-model';
import type { ChatRequest } from '../../../../tests/peers/model-server/wire-formats';
import { listAudit } from '../../audit/audit';
import { eventBus } from '../../core/event-bus';
import { useTemporaryDatabase } from '../../database/database.fixture';
import { policyService } from '../../policy/policy-service';
import { useWorkerPrograms } from '../../workers/worker-programs.fixture';
import {
  onQualificationQueueChange,
  qualificationQueueState,
  queueAutoClassification,
  queueRemoteClassification,
  type Settled,
} from './classification-queue';
import { cancelModelClassification, classifyModel } from './classify-model';
import { ensureCodingCapableModel } from './coding-gate';
import { capabilityProfileFor } from './profiles';

// From a measurement to its profile: worker, model server, settings.

useWorkerPrograms(useTemporaryDatabase(), { ai: './ai/entry.ts' });

let server: ModelServer;
let answer: (chat: ChatRequest) => Answer;
/**
 * Made afresh before each test, under the model name `trial-1`.
 */
let hosted: ResolvedProvider;

// The arrow function looks up `answer` at each request. Passing `answer` itself would hand over
// its value at start, and later assignments in the tests would have no effect.
beforeAll(async () => void (server = await startModelServer({ answer: (chat) => answer(chat) })));
afterAll(() => server.stop());
beforeEach(() => {
  answer = answerAsTrialModel;
  hosted = providerAt(server, 'OPENAI_COMPATIBLE', { model: 'trial-1' });
});

const requestFor = (provider: ResolvedProvider) => ({
  baseUrl: provider.baseUrl,
  model: provider.model ?? '',
  provider,
});

/**
 * The server is shared by the tests, so they compare this count with one taken earlier instead of
 * expecting a fixed number. Calls that are not chats are left out.
 */
const chats = () => server.calls.filter(({ chat }) => chat).length;

test('a model that passes every check builds, and is asked once', async () => {
  const told: string[] = [];
  const stop = eventBus.on(IPC_EVENTS.providersUpdated, ({ payload }) => told.push(payload.id));
  const profile = await classifyModel(requestFor(hosted));
  stop();
  expect(profile).toMatchObject({
    model: 'trial-1',
    modelDigest: 'remote',
    score: 100,
    recommendation: 'Verified for Chat, Coding, Reasoning. Ready to run autonomous project builds.',
  });
  expect(profile.checks).toHaveLength(6);
  expect(told).toEqual([hosted.id]);
  expect(listAudit()[0]).toMatchObject({ action: 'Model Classified' });

  const before = chats();
  // The stored profile already covers coding, so the gate returns it without a chat. The next
  // lookup shows that a trailing slash, letter case and the `:latest` tag make no difference to
  // finding it.
  expect(await ensureCodingCapableModel(hosted)).toEqual(profile);
  expect(capabilityProfileFor(`${hosted.baseUrl}/`, 'Trial-1:latest')).toEqual(profile);
  expect(chats()).toBe(before);
  await classifyModel({ ...requestFor(hosted), force: true });
  // `force` measures again despite the stored profile. It takes five chats although the profile
  // lists six checks, so the two numbers are not interchangeable.
  expect(chats()).toBe(before + 5);
});

test('a wrong answer fails its checks, and the build is told which', async () => {
  const coder = { ...hosted, model: 'coder-1' };
  // Measured first so that the refusal below has a verified model to suggest: the message ends by
  // naming `trial-1`.
  await classifyModel(requestFor(hosted));
  // Only requests whose last message mentions a dry run get the wrong action. This fails both
  // `tool_action` and `file_edit`, while general and reasoning stay verified.
  answer = (chat) =>
    chat.messages.at(-1)?.text.includes('A dry run')
      ? '{"action":"read_file","path":"a","content":"b"}'
      : answerAsTrialModel(chat);
  await expect(ensureCodingCapableModel(coder)).rejects.toThrow(
    'coder-1 is not verified for Coding, so it cannot run an autonomous build. It did not pass: tool action, file edit. Verified for Coding on this machine: trial-1.',
  );
  const profile = capabilityProfileFor(coder.baseUrl, 'coder-1');
  expect(profile?.checks.find(({ id }) => id === 'tool_action')?.detail).toBe(
    'Did not select the required tool action consistently — it depended on how the request was worded.',
  );
  expect(profile?.capabilities).toMatchObject([
    { capability: 'general', status: 'verified' },
    { capability: 'coding', status: 'failed', failedChecks: ['tool_action', 'file_edit'] },
    { capability: 'reasoning', status: 'verified' },
  ]);
});

test('an unanswered check stays open until the next build asks again', async () => {
  const coder = { ...hosted, model: 'coder-2' };
  answer = (chat) =>
    chat.messages.at(-1)?.text.includes('list_files') ? { status: 500 } : answerAsTrialModel(chat);
  const { checks, capabilities } = await classifyModel(requestFor(coder));
  // One fewer than the six of a full run: the check answered with status 500 is left out, not
  // counted as failed. Coding therefore stays `declared`, and the gate measures again once the
  // server answers properly.
  expect(checks).toHaveLength(5);
  expect(capabilities[1]).toMatchObject({ status: 'declared', detail: 'Not measured yet.' });
  answer = answerAsTrialModel;
  expect((await ensureCodingCapableModel(coder)).score).toBe(100);
});

test('a provider that does not answer leaves no profile, and says why', async () => {
  answer = () => ({ status: 401 });
  await expect(classifyModel(requestFor(hosted))).rejects.toThrow('401');
  // Holds only if no profile of `trial-1` is left from the tests before, which measured the same
  // model at the same address.
  expect(capabilityProfileFor(hosted.baseUrl, 'trial-1')).toBeUndefined();
});

test('a model of a runtime is known by its build; one for embeddings is not asked', async () => {
  const baseUrl = server.baseUrls.OLLAMA_NATIVE;
  // No provider is passed, only the address of the runtime. The digest then differs from the
  // `remote` that stands in the profile of a hosted model.
  const local = await classifyModel({ baseUrl, model: 'llama3.1:8b' });
  expect(local.score).toBe(100);
  expect(local.modelDigest).not.toBe('remote');
  const before = chats();
  expect(await classifyModel({ baseUrl, model: 'nomic-embed-text' })).toMatchObject({
    checks: [],
    score: 0,
    capabilities: [{ capability: 'embedding', status: 'declared' }],
    recommendation:
      'Embedding model — used for knowledge search and retrieval, not for chat or builds.',
  });
  // The embedding profile came without a single chat, which is why it has no checks and a score of
  // 0.
  expect(chats()).toBe(before);
  await expect(classifyModel({ baseUrl, model: 'absent' })).rejects.toThrow('is not installed');
  await expect(classifyModel({ baseUrl: 'ftp://a', model: 'b' })).rejects.toThrow('http://');
});

test('a measurement can be cancelled, and runs once at a time', async () => {
  // The server never finishes its reply, which keeps the first measurement running while the
  // second is refused and the cancel arrives.
  answer = () => ({ ending: 'silence' });
  const first = classifyModel(requestFor(hosted));
  await expect(classifyModel(requestFor(hosted))).rejects.toThrow('already running for trial-1');
  await expect.poll(() => server.calls.at(-1)?.chat).toBeTruthy();
  // Written in capitals to show that a measurement is found whatever the case of the name. Once it
  // has ended, the same call finds nothing and returns false.
  expect(cancelModelClassification(hosted.baseUrl, 'TRIAL-1')).toBe(true);
  await expect(first).rejects.toThrow('Model classification cancelled by the user.');
  expect(cancelModelClassification(hosted.baseUrl, 'trial-1')).toBe(false);
});

test('the queue measures one after another, each agent once', async () => {
  const states: QualificationQueue[] = [];
  onQualificationQueueChange((state) => states.push(state));
  const outcomes: Settled[] = [];
  const onSettled = (outcome: Settled) => void outcomes.push(outcome);
  const other = { ...hosted, model: 'trial-2' };
  // The queue remembers its keys for as long as the module lives. Queuing this agent in an earlier
  // test would make this first call return false.
  expect(queueRemoteClassification(hosted, { onSettled })).toBe(true);
  expect(queueRemoteClassification(hosted)).toBe(false);
  // Dropped without a trace, as the same address and model are being measured already. That is why
  // `pending` below holds `trial-2` alone.
  queueAutoClassification({ ...requestFor(hosted) });
  queueAutoClassification({ ...requestFor(other), baseUrl: 'ftp://a', onSettled });
  // Can be checked without waiting: the queue takes its first request before the call that started
  // it returns.
  expect(qualificationQueueState()).toEqual({ running: 'trial-1', pending: ['trial-2'] });
  await expect.poll(() => outcomes).toHaveLength(2);
  expect(outcomes).toMatchObject([
    { model: 'trial-1', profile: { score: 100 } },
    { model: 'trial-2', error: expect.stringContaining('http') },
  ]);
  // Polled because the last state is told only after the last `onSettled` has run, so two outcomes
  // do not yet mean an idle queue.
  await expect.poll(() => states.at(-1)).toEqual({ running: null, pending: [] });
  expect(queueRemoteClassification(providerAt(server, 'OLLAMA_NATIVE'))).toBe(false);
});

test('an agent that the policy denies is not asked', async () => {
  // The inner `evaluate` runs before the return value is set, so the spy still passes it on to the
  // real method. The result is a genuine decision with only its outcome and reason replaced.
  vi.spyOn(policyService, 'evaluate').mockReturnValue({
    ...policyService.evaluate({ action: 'provider.use', context: {} }),
    outcome: 'deny',
    reason: 'Not on the list.',
  });
  const before = chats();
  await expect(classifyModel(requestFor(hosted))).rejects.toThrow(
    'Provider blocked by policy: Not on the list. The model was not measured.',
  );
  expect(chats()).toBe(before);
  vi.restoreAllMocks();
});
