/*
 * Checks how the store keeps its list right when loads and changes overlap, and how it reports
 * progress and partial failure. The fake bridge answers each command, with promises that the test
 * resolves itself where the order of answers matters. What counts is the list shown at the end,
 * read as ids.
 */
import { TestBed } from '@angular/core/testing';

import type { KnowledgeDocument } from '#shared/records/knowledge';

import { KnowledgeStore } from './knowledge-store';
import { installFakeBridge } from './window-bridge.fixture';

/**
 * Documents with nothing but an id, which is all that these tests compare.
 */
const library = (...ids: string[]) => ids.map((id) => ({ id })) as unknown as KnowledgeDocument[];

describe('KnowledgeStore', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  let store: KnowledgeStore;
  const shown = () => store.documents().map(({ id }) => id);

  beforeEach(() => {
    bridge = installFakeBridge();
    store = TestBed.inject(KnowledgeStore);
  });
  afterEach(() => bridge.remove());

  it('drops a list that is older than a change', async () => {
    const list = Promise.withResolvers<KnowledgeDocument[]>();
    bridge.answer('knowledge:list', () => list.promise);
    bridge.answer('knowledge:remove', () => library('b'));
    // The load is request 1 and the removal request 2. The removal's answer shows 'b', and the
    // list that arrives afterwards is no longer the latest, so 'a' does not come back.
    const load = store.load();
    expect(store.loading()).toBe(true);
    const removal = store.remove('a');
    expect(store.loading()).toBe(false);
    await removal;
    list.resolve(library('a', 'b'));
    await load;
    expect(shown()).toEqual(['b']);
  });

  it('shows a change also when a list was read while it was under way', async () => {
    const change = Promise.withResolvers<KnowledgeDocument[]>();
    bridge.answer('knowledge:replaceFile', () => change.promise);
    bridge.answer('knowledge:list', () => library('old'));
    const replacing = store.replaceFile('a', '/a.md');
    await store.load();
    // The load overtook the change, so the store does not show the change's own answer but asks
    // for the list again. The new list must be in place before the change resolves.
    bridge.answer('knowledge:list', () => library('new'));
    change.resolve(library('new'));
    await replacing;
    expect(shown()).toEqual(['new']);
  });

  it('puts a new document before the others, of which the answer has none', async () => {
    bridge.answer('knowledge:list', () => library('a', 'b'));
    // The new document is put in front only of a list that has been loaded. Without this load,
    // `add` would read the whole list instead.
    await store.load();
    bridge.answer('knowledge:add', () => library('new')[0]);
    await store.add({ title: 'New', content: 'Text' });
    expect(shown()).toEqual(['new', 'a', 'b']);
  });

  it('tells the progress of its own import only, and only while it runs', async () => {
    const heard: string[] = [];
    const tell = (operationId: string, message: string) =>
      bridge.tell('event:knowledge-import-progress', {
        operationId,
        stage: 'preparing',
        percent: 5,
        message,
      });
    // Progress is sent from inside the command, which works only because the store listens before
    // it invokes. The error then shows that listening also ends on failure.
    bridge.answer('knowledge:ingestFiles', (input) => {
      tell('another', 'not mine');
      tell(Object(input).operationId, 'mine');
      throw new Error('No.');
    });
    const embeddingSelection = { providerId: 'p', model: 'm' };
    const ingest = store.ingestFiles({ filePaths: ['/a.md'], embeddingSelection }, ({ message }) =>
      heard.push(message),
    );
    await expect(ingest).rejects.toThrow('No.');
    expect(heard).toEqual(['mine']);
    expect(bridge.listenersOf('event:knowledge-import-progress')).toBe(0);
  });

  it('deletes what it can, and tells how much is left', async () => {
    // The answers of the single removals are not used. The list is read once after all have
    // settled and before the error is thrown, so 'b' is shown although the call rejects.
    bridge.answer('knowledge:list', () => library('b'));
    bridge.answer('knowledge:remove', (input) => {
      if (Object(input).id === 'b') throw new Error('Busy.');
      return [];
    });
    await expect(store.removeMany(['a', 'b', 'c'])).rejects.toThrow(
      '1 of 3 knowledge items could not be deleted.',
    );
    expect(shown()).toEqual(['b']);
  });
});
