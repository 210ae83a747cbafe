/*
 * Runs WorkflowStore against a fake bridge whose answers each test sets, and checks both what the
 * store shows and which commands it sent. Loads and run statistics must survive failures and
 * answers out of order. Changes must resolve only after the list was read again, yet must not fail
 * because that reading failed. The store sends nothing until a test calls it, so the recorded
 * commands are the test's own.
 */
import { TestBed } from '@angular/core/testing';

import { sampleWorkflow } from '#shared/workflow/samples';

import { installFakeBridge } from './window-bridge.fixture';
import { WorkflowStore } from './workflow-store';

const stored = { id: 'W1', name: 'Report' };

describe('WorkflowStore', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  let store: WorkflowStore;

  beforeEach(() => {
    bridge = installFakeBridge();
    store = TestBed.inject(WorkflowStore);
    bridge.answer('workflow:list', () => [stored]);
  });
  afterEach(() => bridge.remove());

  // Counts the list commands so far, which tells how often the store loaded its list.
  const lists = () => bridge.payloadsOf('workflow:list').length;

  it('shows that it loads until there is a list, and never again', async () => {
    // A failed load leaves the store without a first list, so the second load still counts as
    // loading. The third does not, because a list is there by then.
    bridge.answer('workflow:list', () => {
      throw new Error('Busy.');
    });
    await expect(store.load()).rejects.toThrow('Busy.');
    bridge.answer('workflow:list', () => [stored]);
    const second = store.load();
    expect(store.loading()).toBe(true);
    await second;
    const third = store.load();
    expect(store.loading()).toBe(false);
    await third;
    expect(store.workflows()).toEqual([stored]);
  });

  it('keeps the list of the load that began last', async () => {
    // Resolvers in the order of the loads. The second load is answered first; the empty list for
    // the first comes later and must not replace it.
    const answers: ((list: unknown) => void)[] = [];
    bridge.answer('workflow:list', () => new Promise((resolve) => answers.push(resolve)));
    const loads = [store.load(), store.load()];
    answers[1]?.([stored]);
    answers[0]?.([]);
    await Promise.all(loads);
    expect(store.workflows()).toEqual([stored]);
  });

  it('has seen no runs of a workflow when they cannot be counted', async () => {
    const runs = { workflowId: 'W1', runCount: 2, lastRunAt: '2026-01-01', lastStatus: 'FAILED' };
    bridge.answer('workflow:runStats', () => [runs]);
    await store.loadRunStats();
    expect(store.statsFor('W1')).toEqual(runs);
    // The store takes a failure for an empty list of statistics, which replaces the earlier ones.
    // W1 is then missing, and statsFor falls back to zero runs.
    bridge.answer('workflow:runStats', () => {
      throw new Error('Busy.');
    });
    await store.loadRunStats();
    const never = { workflowId: 'W1', runCount: 0, lastRunAt: null, lastStatus: null };
    expect(store.statsFor('W1')).toEqual(never);
  });

  // The calls are wrapped in functions because this table is built before beforeEach has set the
  // store.
  it.each([
    ['create', 'workflow:create', () => store.create({ name: 'Report' })],
    ['duplicate', 'workflow:duplicate', () => store.duplicate('W0')],
    ['update', 'workflow:update', () => store.update('W1', stored)],
    ['restore', 'workflow:restoreVersion', () => store.restoreVersion('W1', 'V1')],
    ['reset', 'workflow:resetDefault', () => store.resetDefault()],
    ['import', 'workflow:importEncrypted', () => store.importEncrypted('{}')],
  ] as const)('answers a %s once the list shows it', async (_, channel, change) => {
    bridge.answer(channel, () => stored);
    await expect(change()).resolves.toEqual(stored);
    // Nothing here loads the list: the change itself did so before it resolved.
    expect(store.workflows()).toEqual([stored]);

    // What was made is made, also when the list cannot be read.
    bridge.answer('workflow:list', () => {
      throw new Error('Busy.');
    });
    await expect(change()).resolves.toEqual(stored);

    // A refused change stops before the reload, so the count must stay the same.
    const before = lists();
    bridge.answer(channel, () => {
      throw new Error('Refused.');
    });
    await expect(change()).rejects.toThrow('Refused.');
    expect(lists()).toBe(before);
  });

  it('removes several, and tells how many it could not', async () => {
    // With no ids the store returns at once, without even a reload.
    await store.removeMany([]);
    expect(bridge.sent).toEqual([]);
    // W1 and W3 are answered with nothing, which still counts as success. Only W2 is refused,
    // hence "1 of 3".
    bridge.answer('workflow:delete', (payload) => {
      if (Object(payload).id === 'W2') throw new Error('In use.');
    });
    await expect(store.removeMany(['W1', 'W2', 'W3'])).rejects.toThrow(
      '1 of 3 workflows could not be deleted.',
    );
    // One reload after all removals have settled, not one for each, and it happens although
    // removeMany then throws.
    expect(lists()).toBe(1);
  });

  it('hands a draft over once', () => {
    const draft = sampleWorkflow([]);
    store.draftHandoff.set(draft);
    // The first call reads the draft and clears it, so the second gets null.
    expect([store.takeDraft(), store.takeDraft()]).toEqual([draft, null]);
  });

  it('answers keys and sealed workflows as plain texts', async () => {
    // The bridge answers with objects, from which the store takes the single text.
    bridge.answer('workflow:p2pPublicKey', () => ({ publicKey: 'KEY' }));
    bridge.answer('workflow:exportEncrypted', () => ({ payload: '{"v":1}' }));
    expect(await store.p2pPublicKey()).toBe('KEY');
    expect(await store.exportEncrypted('W1', 'KEY')).toBe('{"v":1}');
    expect(bridge.payloadsOf('workflow:exportEncrypted')).toEqual([
      { id: 'W1', recipientPublicKey: 'KEY' },
    ]);
  });
});
