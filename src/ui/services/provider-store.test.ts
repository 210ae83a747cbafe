/*
 * Covers when an agent counts as ready, and how the list stays right while loads, events and
 * changes overlap. Tests set the answers of a fake bridge, send events through it and count the
 * list requests that reached it. The setup loads nothing, so each test decides when the first load
 * happens.
 */
import { TestBed } from '@angular/core/testing';

import { ProviderStore } from './provider-store';
import { installFakeBridge } from './window-bridge.fixture';

const agent = {
  id: 'PV1',
  providerName: 'OPENAI',
  apiProtocol: null,
  hasApiKey: true,
  model: 'o3',
  models: ['o3'],
  modelClassifications: { o3: ['coding'] },
};

describe('ProviderStore', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  let store: ProviderStore;

  beforeEach(() => {
    bridge = installFakeBridge();
    store = TestBed.inject(ProviderStore);
    bridge.answer('provider:list', () => [agent]);
  });
  afterEach(() => bridge.remove());

  const lists = () => bridge.payloadsOf('provider:list').length;

  // Each row changes one or two fields of an agent that is ready. An empty `models` falls back to
  // `model`, so o3 still counts. A listed o4 has no classification and an empty one has length 0,
  // so neither makes the agent ready.
  it.each([
    ['with a key and a classified model', {}, true],
    ['without a key', { hasApiKey: false }, false],
    ['of a local kind', { hasApiKey: false, providerName: 'OLLAMA' }, true],
    ['with a local protocol', { hasApiKey: false, apiProtocol: 'OLLAMA_NATIVE' }, true],
    ['with a single model', { models: [] }, true],
    ['whose listed models are not classified', { models: ['o4'] }, false],
    ['whose model has an empty classification', { modelClassifications: { o3: [] } }, false],
  ])('counts an agent %s: %o is ready: %s', async (_name, change, ready) => {
    bridge.answer('provider:list', () => [{ ...agent, ...change }]);
    await store.load();
    expect(store.isAgentConfigured()).toBe(ready);
  });

  it('follows changes from elsewhere, once it has loaded', async () => {
    // Before the first load an event asks for nothing.
    bridge.tell('event:providers-updated', { id: 'PV1' });
    expect(lists()).toBe(0);
    const load = store.load();
    expect(store.loading()).toBe(true);
    await load;
    expect([store.loading(), store.loaded()]).toEqual([false, true]);
    bridge.answer('provider:list', () => []);
    bridge.tell('event:providers-updated', { id: 'PV1' });
    // Only the first load shows as loading, so the reload that the event began leaves this false.
    expect(store.loading()).toBe(false);
    await vi.waitFor(() => expect(store.providers()).toEqual([]));
  });

  it('knows an agent that was added while the first list was on its way', async () => {
    // Keeping the resolvers lets the test settle the first list, still empty, before the one that
    // the event asked for.
    const answers: ((agents: unknown) => void)[] = [];
    bridge.answer('provider:list', () => new Promise((resolve) => answers.push(resolve)));
    const load = store.load();
    bridge.tell('event:providers-updated', { id: 'PV1' });
    answers[0]?.([]);
    await load;
    answers[1]?.([agent]);
    await vi.waitFor(() => expect(store.isAgentConfigured()).toBe(true));
  });

  it('drops a list that was on its way when a change began', async () => {
    let answerList = (_agents: unknown): void => undefined;
    bridge.answer('provider:list', () => new Promise((resolve) => (answerList = resolve)));
    const load = store.load();
    bridge.answer('provider:remove', () => []);
    // The answer to the removal is the newer list, so the agent that the older request delivers
    // afterwards must not come back.
    await store.remove('PV1');
    answerList([agent]);
    await load;
    expect(store.providers()).toEqual([]);
  });

  it('changes when an agent asks without a new list', async () => {
    await store.load();
    bridge.answer('agent:setApprovalMode', () => ({ approvalMode: 'review' }));
    await store.setApprovalMode('PV1', 'review');
    // The answered policy is merged into the listed agent, which is why one list request is
    // enough.
    expect(store.providers()).toEqual([{ ...agent, agenticPolicy: { approvalMode: 'review' } }]);
    expect(lists()).toBe(1);
  });

  it('removes several, and tells how many it could not', async () => {
    await store.removeMany([]);
    // Without ids it returns at once, and not even the list is read.
    expect(bridge.sent).toEqual([]);
    bridge.answer('provider:remove', (payload) => {
      if (Object(payload).id === 'PV2') throw new Error('Busy.');
    });
    await expect(store.removeMany(['PV1', 'PV2'])).rejects.toThrow(
      '1 of 2 providers could not be deleted.',
    );
    // The list is read before the error is thrown, although the test never called `load` itself.
    expect(store.loaded()).toBe(true);
  });

  it('reads the list again after a test, unless the test failed', async () => {
    bridge.answer('provider:test', () => ({ ok: true }));
    expect(await store.test('PV1')).toEqual({ ok: true });
    expect(lists()).toBe(1);
    bridge.reply('provider:test', () => ({ ok: false }));
    // The rejected call ends `test` before it gets to its load, so the count stays at 1.
    await expect(store.test('PV1')).rejects.toThrow();
    expect(lists()).toBe(1);
  });
});
