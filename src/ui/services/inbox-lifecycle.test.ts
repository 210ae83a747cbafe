/*
 * Feeds `InboxLifecycleService` through a fake bridge and checks the unread count, the item ids
 * and what lands in `localStorage`. Events stand for changes to tasks and approvals, while answers
 * stand for what a refresh loads.
 */
import { TestBed } from '@angular/core/testing';

import type { Task } from '#shared/records/task';

import { InboxLifecycleService } from './inbox-lifecycle';
import { installFakeBridge } from './window-bridge.fixture';

describe('InboxLifecycleService', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  let inbox: InboxLifecycleService;

  beforeEach(() => {
    // Must come before the service is created, which reads the seen items at once. The bridge must
    // be there too, since the constructor already listens for events.
    localStorage.clear();
    bridge = installFakeBridge();
    inbox = TestBed.inject(InboxLifecycleService);
    bridge.answer('integrations:list', () => []);
    bridge.answer('agent:stats', () => ({ providers: [] }));
  });
  afterEach(() => bridge.remove());

  // Null means that nothing was written, unlike an empty list, which was.
  const stored = () => JSON.parse(localStorage.getItem('qx_inbox_seen_items') ?? 'null');
  // The time becomes part of the item id, so "1" and "2" make two different items.
  const fail = (updatedAt: string) =>
    bridge.tell('event:task-updated', { id: 'T1', status: 'FAILED', updatedAt } as Task);

  it('counts an item again when it changes', () => {
    fail('1');
    expect(inbox.unreadCount()).toBe(1);
    inbox.markCategoryAsSeen('failures');
    expect(inbox.unreadCount()).toBe(0);
    fail('2');
    expect(inbox.unreadCount()).toBe(1);
    inbox.markAllAsSeen(['E1']);
    // The id of the earlier failure stays in the list, although that item is no longer current.
    expect(stored()).toEqual(['failure:T1:1', 'failure:T1:2', 'mcp:E1']);
  });

  it('counts the next approval that the same run waits for', () => {
    const ask = (workItemId: string) =>
      bridge.tell('event:workflow-approval-request', {
        taskId: 'T1',
        workItemId,
        message: 'Go on?',
        expiresAt: Infinity,
      });
    ask('W1');
    inbox.markAllAsSeen();
    expect(inbox.unreadCount()).toBe(0);
    // Both requests have the id `approval:T1`. It counts as unread again only because the service
    // forgets it when the second request arrives, which also leaves the stored list empty.
    ask('W2');
    expect(inbox.unreadCount()).toBe(1);
    expect(stored()).toEqual([]);
  });

  it('remembers the latest 2000 items, and writes only what is new', () => {
    const ids = Array.from({ length: 2000 }, (_, index) => `mcp:${index}`);
    inbox.markAsSeen(ids);
    inbox.markAsSeen(['new']);
    // With 2001 ids, the oldest one, `mcp:0`, has to go.
    expect(stored()).toEqual([...ids.slice(1), 'new']);
    // With the storage emptied, any further write would show. Neither call brings an unseen id, so
    // the entry stays null.
    localStorage.clear();
    inbox.markAsSeen(['new']);
    inbox.markCategoryAsSeen('mcp');
    expect(stored()).toBeNull();
  });

  it('shows agents and services that need the user, as far as they can be loaded', async () => {
    bridge.answer('agent:stats', () => ({
      providers: [
        { id: 'fine', errors: 0, rateLimits: 0 },
        { id: 'bad', errors: 1, rateLimits: 0 },
        { id: 'worse', errors: 1, rateLimits: 2 },
      ],
    }));
    bridge.answer('integrations:list', () => [
      { id: 'I1', name: 'Mail', authType: 'oauth2' },
      { id: 'I2', name: 'Files', authType: 'oauth2' },
      { id: 'I3', name: 'Open', authType: 'none' },
    ]);
    // One of the two statuses fails, to show that the other still gets through.
    bridge.answer('integrations:oauth-status', (payload) => {
      if (Object(payload).id === 'I2') throw new Error('Busy.');
      return {
        configured: true,
        state: 'error',
        reconnectRequired: true,
        missingScopes: [],
        expiresAt: null,
      };
    });
    const refresh = inbox.refresh();
    // A second call during a load joins it, which is why each status is asked for only once below.
    expect(inbox.refresh()).toBe(refresh);
    await expect(refresh).rejects.toThrow(
      'Some provider, credential, or marketplace inbox sources are unavailable.',
    );
    // The sums of errors and rate limits are 3 for "worse", 1 for "bad" and 0 for "fine", which is
    // left out. I2 has no status to judge, and I3 is never asked about.
    expect(inbox.currentItemIds()).toEqual(['agent:worse:1:2', 'agent:bad:1:0', 'credential:I1']);
    expect(bridge.payloadsOf('integrations:oauth-status')).toEqual([{ id: 'I1' }, { id: 'I2' }]);
  });
});
