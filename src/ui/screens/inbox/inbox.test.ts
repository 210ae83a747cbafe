/*
 * Tests the inbox page through its DOM, with a fake window bridge in place of the main process.
 * `beforeEach` gives each test two pending work items with their approvals and leaves the other
 * sources empty. A test replaces single answers first and then calls `open()`, because the
 * component asks for its data as soon as it is created. Afterwards it checks the drawn text or the
 * payloads that the bridge received.
 */
import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';

import type { AgentRequest } from '#shared/agent/requests';
import type { HumanWorkItemView } from '#shared/records/human-work';

import { installFakeBridge } from '../../services/window-bridge.fixture';
import { windowProviders } from '../../shell/window-providers';
import InboxComponent from './inbox';

/**
 * The cast goes through `unknown` because several fields of a real item are left out. The task id
 * follows from the item's: `work('one')` belongs to `T-one`, which the approvals below rely on.
 */
const work = (id: string, facts: Partial<HumanWorkItemView> = {}) =>
  ({
    id,
    taskId: `T-${id}`,
    title: id,
    status: 'pending',
    priority: 'high',
    assignee: 'Ada',
    dueAt: '2027-01-05T10:00:00.000Z',
    escalationAt: null,
    comments: [],
    ...facts,
  }) as unknown as HumanWorkItemView;

describe('InboxComponent', () => {
  let bridge: ReturnType<typeof installFakeBridge>;

  beforeEach(() => {
    localStorage.clear();
    bridge = installFakeBridge();
    TestBed.configureTestingModule({ providers: windowProviders });
    bridge.accept('workflow:approveStep', 'workflow:rejectStep');
    bridge.answer('task:list', () => []);
    bridge.answer('humanWork:list', () => [work('one'), work('two')]);
    bridge.answer('humanWork:taskEvidence', () => []);
    bridge.answer('mcp:elicitations', () => []);
    bridge.answer('agent:stats', () => ({ providers: [] }));
    bridge.answer('integrations:list', () => []);
    // Item `one` expires in one hour and `two` in two, so the two approvals never tie.
    bridge.answer('workflow:pendingApprovals', () =>
      ['one', 'two'].map((id, index) => ({
        taskId: `T-${id}`,
        workItemId: id,
        message: `Go on with ${id}?`,
        expiresAt: Date.now() + (index + 1) * 3_600_000,
      })),
    );
  });
  afterEach(() => bridge.remove());

  // Waits until the placeholders are gone, so that tests do not look at the loading state.
  async function open() {
    const fixture = TestBed.createComponent(InboxComponent);
    const element: HTMLElement = fixture.nativeElement;
    await vi.waitFor(async () => {
      await fixture.whenStable();
      expect(element.querySelector('.placeholders')).toBeNull();
    });
    // Compares the whole trimmed label and picks by position among the matches. If there is no
    // such button nothing is clicked, and the test fails only at a later expectation.
    const click = async (label: string, index = 0) => {
      const buttons = [...element.querySelectorAll('button')];
      buttons.filter(({ textContent }) => textContent.trim() === label)[index]?.click();
      await fixture.whenStable();
    };
    /** Opens the panel of the first work item. */
    const manage = async () => {
      element.querySelector<HTMLElement>('[aria-label="More actions"]')?.click();
      await fixture.whenStable();
      // Menu entries are looked up in the whole document, not just inside the component's element.
      const entries = [...document.querySelectorAll<HTMLElement>('[role=menuitem]')];
      entries.find(({ textContent }) => textContent.includes('Manage'))?.click();
      await fixture.whenStable();
    };
    return { fixture, element, click, manage };
  }

  it('is one Tab stop: arrows walk through all sections, Enter opens', async () => {
    bridge.answer('task:list', () => [
      {
        id: 'F1',
        name: 'Fetch the rates',
        status: 'FAILED',
        updatedAt: '2027-01-01',
        errorMessage: 'All AI providers failed for "ai:chat": OPENAI error 401: {"error":{}}',
      },
    ]);
    const { element } = await open();
    expect(element.textContent).toContain('The agent did not accept the key.');
    document.body.append(element);
    onTestFinished(() => element.remove());
    const entries = [...element.querySelectorAll<HTMLElement>('qx-inbox-entry')];
    // Two approvals and one failure make three entries, of which only the first can be reached
    // with Tab.
    await vi.waitFor(() => expect(entries.map((entry) => entry.tabIndex)).toEqual([0, -1, -1]));
    const press = (key: string) =>
      document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
    entries[0]?.focus();
    // Two steps down from entry 0 lead to entry 2, the failure, which lies in another section than
    // the approvals.
    press('ArrowDown');
    press('ArrowDown');
    // Not every DOM implementation reflects `ariaLabel` as a property, so the attribute is the
    // fallback.
    expect(
      document.activeElement?.ariaLabel ?? document.activeElement?.getAttribute('aria-label'),
    ).toBe('Fetch the rates');
    // The mocked navigation keeps the test on the page. The target may be a `UrlTree`, which
    // `String` turns into its URL.
    const navigate = vi.spyOn(TestBed.inject(Router), 'navigateByUrl').mockResolvedValue(true);
    press('Enter');
    expect(String(navigate.mock.lastCall?.[0])).toBe('/tasks/F1');
  });

  it('lets the window answer while a long list of failures comes', async () => {
    const failed = (id: number) => ({
      id: `F${id}`,
      name: `${id}`,
      status: 'FAILED',
      updatedAt: '',
    });
    // 40 is more than the 12 entries that a category draws at once, so the list has to grow in
    // several parts.
    bridge.answer('task:list', () => Array.from({ length: 40 }, (_, id) => failed(id)));
    const { fixture, element } = await open();
    const count = () => element.querySelectorAll('[aria-label^="Failed"] qx-inbox-entry').length;
    await vi.waitFor(async () => {
      await fixture.whenStable();
      expect(count()).toBe(40);
    });
    element.querySelectorAll<HTMLElement>('.cards button')[2]?.click();
    // One synchronous pass shows the state right after the click, when the count is back at 12.
    // Waiting for stability here could let the list grow again before it is counted.
    fixture.detectChanges();
    expect(count()).toBe(12);
  });

  it('sends the comment of an open panel with the decision about its own item only', async () => {
    const { fixture, element, click, manage } = await open();
    await manage();
    const comment = element.querySelector('textarea')!;
    comment.value = 'Checked.';
    comment.dispatchEvent(new Event('input'));
    // Index 1 is the button of item `two`, whose panel is closed, so its payload must carry no
    // note. The Approve click after it takes index 0, item `one`, where the comment was typed.
    await click('Reject', 1);
    await click('Approve');
    await vi.waitFor(async () => {
      await fixture.whenStable();
      expect(element.querySelector('qx-work-item-panel')).toBeNull();
    });
    expect(bridge.payloadsOf('workflow:rejectStep')).toEqual([
      { taskId: 'T-two', workItemId: 'two' },
    ]);
    expect(bridge.payloadsOf('workflow:approveStep')).toEqual([
      { taskId: 'T-one', workItemId: 'one', note: 'Checked.' },
    ]);
  });

  it('decides about one item by a double click, not about the next one too', async () => {
    const { fixture, element } = await open();
    document.body.append(element);
    onTestFinished(() => element.remove());
    // `detail` is the browser's click count: 1 for a single click, 2 for the second click of a
    // double click. The button is looked up afresh each time, so once `one` is decided the next
    // click would land on `two`.
    const approve = async (detail: number) => {
      const buttons = [...element.querySelectorAll('qx-inbox-entry button')];
      const next = buttons.find(({ textContent }) => textContent.trim() === 'Approve');
      next?.dispatchEvent(new MouseEvent('click', { bubbles: true, detail }));
      await fixture.whenStable();
    };
    const approved = () => bridge.payloadsOf('workflow:approveStep').length;
    await approve(1);
    await approve(2);
    expect(approved()).toBe(1);
    // A new single click counts again, so the guard does not block the next decision for good.
    await approve(1);
    expect(approved()).toBe(2);
  });

  it('keeps what is typed while the page shows something else', async () => {
    const { fixture, element, manage } = await open();
    await manage();
    // Queried anew on each call, since the text area leaves the DOM with the other card and comes
    // back as a new element.
    const comment = () => element.querySelector('textarea');
    comment()!.value = 'Checked.';
    comment()!.dispatchEvent(new Event('input'));
    const showCard = async (index: number) => {
      element.querySelectorAll<HTMLElement>('.cards button')[index]?.click();
      await fixture.whenStable();
    };
    await showCard(2);
    expect(comment()).toBeNull();
    await showCard(0);
    expect(comment()?.value).toBe('Checked.');
  });

  it('lists the latest decisions first', async () => {
    const decided = (id: string, day: number) =>
      work(id, { status: 'approved', updatedAt: `2027-01-0${day}T10:00:00.000Z` });
    // Answered in the order of days 1, 3, 2, so neither the given order nor its reverse would
    // pass.
    bridge.answer('humanWork:list', () => [
      decided('old', 1),
      decided('new', 3),
      decided('mid', 2),
    ]);
    const { element } = await open();
    const titles = [...element.querySelectorAll('li .title')].map(({ textContent }) => textContent);
    expect(titles).toEqual(['new', 'mid', 'old']);
  });

  it('removes an escalation whose field is empty', async () => {
    const { click, manage } = await open();
    await manage();
    await click('Save assignment');
    // The item has no escalation, so its field is empty and null is sent. The due time was not
    // touched and goes back exactly as it came.
    expect(bridge.payloadsOf('humanWork:update')).toEqual([
      {
        id: 'one',
        assignee: 'Ada',
        priority: 'high',
        dueAt: '2027-01-05T10:00:00.000Z',
        escalationAt: null,
      },
    ]);
  });

  it('does not say that nothing needs the user while an agent asks', async () => {
    // The two pending work items are still answered, so this also shows that they do not count as
    // waiting without an approval.
    bridge.answer('workflow:pendingApprovals', () => []);
    bridge.answer('agent:pendingRequests', () => []);
    const { fixture, element } = await open();
    expect(element.textContent).toContain('Nothing needs you');
    // The request arrives as an event after the page is drawn, so the text has to change without a
    // reload.
    bridge.tell('event:agent-request', { id: 'AR1', scopeId: 'T-one' } as AgentRequest);
    await fixture.whenStable();
    expect(element.textContent).toContain('Only an agent needs you');
  });

  it('shows what it has when a source fails, and never calls that nothing', async () => {
    // Without approvals the page has no entries to show, which is just when a failed source could
    // be mistaken for an empty inbox.
    bridge.answer('workflow:pendingApprovals', () => []);
    bridge.answer('humanWork:list', () => {
      throw new Error('Busy.');
    });
    const { element } = await open();
    expect(element.textContent).toContain('Some of the inbox could not be read');
    expect(element.textContent).not.toContain('Nothing needs you');
  });
});
