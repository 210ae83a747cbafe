/*
 * Checks the store against a fake bridge that records what is sent and answers from a table. The
 * setup gives each list an answer that carries the list's own name, so a test can tell from the
 * content of a signal which command filled it. The cases then look at which lists are read after a
 * change, and at what is left when a command fails or is called off.
 */
import { TestBed } from '@angular/core/testing';

import type { CommandChannel } from '#shared/channels';

import { AppStore } from './app-store';
import { installFakeBridge } from './window-bridge.fixture';

describe('AppStore', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  let store: AppStore;

  beforeEach(() => {
    bridge = installFakeBridge();
    store = TestBed.inject(AppStore);
    bridge.accept('apps:update', 'apps:categories:delete');
    const lists = ['list', 'forms:list', 'templates:list', 'templates:usage', 'categories:list'];
    for (const list of lists) bridge.answer(`apps:${list}` as CommandChannel, () => [{ id: list }]);
  });
  afterEach(() => bridge.remove());

  it.each<[string, (store: AppStore) => Promise<unknown>, string[]]>([
    ['saved app', (apps) => apps.upsert({ name: 'A', workflowId: 'W' }), ['update', 'list']],
    ['deleted app', (apps) => apps.remove('A'), ['delete']],
    ['no app at all', (apps) => apps.removeMany([]), []],
    ['deleted form', (apps) => apps.removeForm('F'), ['forms:delete', 'list']],
    [
      'deleted template',
      (apps) => apps.removeTemplate('T'),
      ['templates:delete', 'list', 'templates:usage'],
    ],
    [
      'deleted category',
      (apps) => apps.deleteCategory('C'),
      ['categories:delete', 'categories:list', 'list'],
    ],
  ])('reads again what a %s concerns, and no more', async (_, change, sent) => {
    // These answers differ from those of the lists, which makes 'left' proof that the reply of the
    // delete was taken as the new list.
    for (const kind of ['', 'forms:', 'templates:']) {
      bridge.answer(`apps:${kind}delete` as CommandChannel, () => [{ id: 'left' }]);
    }
    await change(store);
    // The order counts too: the change goes out before its reloads.
    expect(bridge.sent.map(([channel]) => channel)).toEqual(sent.map((each) => `apps:${each}`));
    if (sent[0] === 'delete') expect(store.apps()).toEqual([{ id: 'left' }]);
  });

  it('keeps the lists that came when another fails', async () => {
    bridge.answer('apps:forms:list', () => {
      throw new Error('Busy.');
    });
    await expect(store.loadAll()).rejects.toThrow('Busy.');
    // The rejection arrives with the first failure, while other lists may still be on their way.
    await vi.waitFor(() => expect(store.loading()).toBe(false));
    expect(store.apps()).toEqual([{ id: 'list' }]);
  });

  it('says how many apps could not be deleted', async () => {
    // A goes and B and C fail, hence 2 of 3.
    bridge.answer('apps:delete', (app) => {
      if (Object(app).id !== 'A') throw new Error('It runs.');
      return [];
    });
    await expect(store.removeMany(['A', 'B', 'C'])).rejects.toThrow(
      '2 of 3 apps could not be deleted.',
    );
    // This comes from the list read afterwards, not from the empty reply of the delete.
    expect(store.apps()).toEqual([{ id: 'list' }]);
  });

  it('changes nothing when an import is called off', async () => {
    bridge.answer('apps:importBundle', () => null);
    expect(await store.importBundle()).toBe(false);
    expect(store.apps()).toEqual([]);
  });
});
