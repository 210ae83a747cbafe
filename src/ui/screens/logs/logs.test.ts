/*
 * Mounts the whole logs page in the document with a fake bridge behind it and uses it as a user
 * would, by clicking labels and pressing keys. The helper open returns these actions together with
 * readers for the list, and an action waits until the page has settled. Answers for 'logs:get'
 * must be set before open, since the page asks for its entries as soon as it is created. A later
 * answer for the same channel takes effect with the next request.
 */
import { TestBed } from '@angular/core/testing';

import type { LogEntry } from '#shared/log-entry';

import { layOutLists } from '../../kit/list/list-view.fixture';
import { installFakeBridge } from '../../services/window-bridge.fixture';
import { ToastService } from '../../services/toast';
import { windowProviders } from '../../shell/window-providers';
import LogsComponent from './logs';

/**
 * The password in meta is there for the details, which must mask it.
 */
const entry = (message: string, component = 'main'): LogEntry => ({
  timestamp: '2030-01-01T00:00:00.000Z',
  level: 'info',
  message,
  component,
  meta: { password: 'hunter2' },
});
const file = {
  path: '/exports/logs-1.jsonl',
  fileName: 'logs-1.jsonl',
  directory: '/exports',
  bytes: 10,
  entries: 1,
};

describe('qx-logs', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  let restoreLayout: () => void;
  beforeEach(() => {
    bridge = installFakeBridge();
    restoreLayout = layOutLists();
  });
  afterEach(() => {
    bridge.remove();
    restoreLayout();
  });

  async function open() {
    TestBed.configureTestingModule({ providers: windowProviders });
    const fixture = TestBed.createComponent(LogsComponent);
    const page: HTMLElement = fixture.nativeElement;
    // Focus works only on connected elements, and the key presses below go to whatever has the
    // focus.
    document.body.append(page);
    await fixture.whenStable();
    const settle = async () => {
      // A timer runs after the promise callbacks that are already queued, so answers from the
      // bridge have reached the signals before the page is awaited.
      await new Promise((resolve) => setTimeout(resolve));
      await fixture.whenStable();
    };
    await settle();
    return {
      page,
      settle,
      text: () => page.querySelector('.list')?.textContent ?? '',
      messages: () =>
        [...page.querySelectorAll('[role=row] .message')].map((line) => line.textContent),
      async click(label: string) {
        // Looks again at each try, because the button may appear late, and in the whole document,
        // because dialogs open outside the page element. Icon buttons have no text and are found
        // by their aria-label.
        const button = () =>
          [...document.querySelectorAll('button')].find(
            (each) => each.textContent.trim() === label || each.ariaLabel === label,
          );
        await vi.waitFor(() => expect(button(), label).toBeDefined());
        button()?.click();
        await settle();
      },
      async press(key: string, init: KeyboardEventInit = {}) {
        const event = new KeyboardEvent('keydown', {
          key,
          bubbles: true,
          cancelable: true,
          // Dialogs still ask for the number of the key.
          ...(key === 'Escape' && { keyCode: 27 }),
          ...init,
        });
        // Sent to the focused element and bubbling, so that a handler on the list, a dialog or the
        // document gets it as it would a real key.
        document.activeElement?.dispatchEvent(event);
        await settle();
      },
    };
  }

  it('says why it has nothing to show, and tries again', async () => {
    bridge.answer('logs:get', () => Promise.reject(new Error('The disk is gone.')));
    const { text, click, messages } = await open();
    expect(text()).toMatch(/Logs unavailable.*The disk is gone\./s);
    bridge.answer('logs:get', () => []);
    // The answer has changed in between, so this click proves that a new request is sent. An empty
    // answer is no failure and has its own text.
    await click('Try again');
    expect(text()).toContain('No application logs recorded');
    bridge.answer('logs:get', () => [entry('ready')]);
    await click('Refresh');
    expect(messages()).toEqual(['ready']);
  });

  it('keeps its entries when a refresh fails', async () => {
    bridge.answer('logs:get', () => [entry('ready')]);
    const { text, click, messages } = await open();
    bridge.answer('logs:get', () => Promise.reject(new Error('The disk is gone.')));
    await click('Refresh');
    expect(messages()).toEqual(['ready']);
    // The kept entry and the reason appear together: with entries in the store, a failed refresh
    // adds a notice and does not replace the list.
    expect(text()).toContain(
      'Showing saved logs because the latest entries could not be refreshed. The disk is gone.',
    );
  });

  it('searches a moment after the last key, and clears the search', async () => {
    bridge.answer('logs:get', () => [entry('ready')]);
    // Finds nothing for a text and one entry without one. Clearing the filters goes through the
    // search channel as well, so 'all' shows at the end and not 'ready'.
    bridge.answer('logs:search', (filters) => (Object(filters).search ? [] : [entry('all')]));
    const { page, text, click, messages, settle, press } = await open();
    await press('f', { ctrlKey: true });
    const field = document.activeElement as HTMLInputElement;
    expect(field.ariaLabel).toBe('Search log messages');
    // Two inputs inside one delay. Right after them nothing has been sent; later a single request
    // goes out with the last text, trimmed from 're ' to 're'.
    for (const typed of ['r', 're ']) {
      field.value = typed;
      field.dispatchEvent(new Event('input'));
    }
    expect(bridge.payloadsOf('logs:search')).toEqual([]);
    await vi.waitFor(() => expect(bridge.payloadsOf('logs:search')).toEqual([{ search: 're' }]));
    await settle();
    expect(text()).toContain('No logs match these filters');
    // A text search does not follow new entries, and the page says so.
    expect(page.querySelector('.stream')?.textContent.trim()).toBe('Snapshot');
    await click('Clear filters');
    expect(messages()).toEqual(['all']);
  });

  it('masks credentials until the user wants to see them', async () => {
    bridge.answer('logs:get', () => [entry('Bearer mF_9.B5f-4.1JqM0aXyZ')]);
    const { click, messages } = await open();
    expect(messages()).toEqual(['Bearer [REDACTED_TOKEN]']);
    // The label of the button names the present state; clicking it turns masking off for the
    // entries already shown, without a new request.
    await click('Secret redaction active');
    expect(messages()).toEqual(['Bearer mF_9.B5f-4.1JqM0aXyZ']);
  });

  it('walks through the entries with their details, and copies one', async () => {
    const copied: string[] = [];
    Object.assign(globalThis.orvane!, {
      // push returns the new length, so the call resolves to true, as for a successful copy.
      writeClipboard: async (text: string) => copied.push(text) > 0,
    });
    bridge.answer('logs:get', () => [entry('first'), entry('second')]);
    const { page, press } = await open();
    const details = () => page.querySelector('qx-log-details')?.textContent;
    page.querySelector<HTMLElement>('[role=grid]')?.focus();
    await press('ArrowDown');
    await press('Enter');
    expect(details()).toMatch(/:00:00\.000.*first/s);
    // With the details open, the arrow keys still move through the list and the details follow the
    // chosen row.
    await press('ArrowDown');
    expect(details()).toMatch(/second.*password.*\[REDACTED\]/s);
    await press('c', { ctrlKey: true });
    expect(copied).toEqual(['second']);
    await press('Escape');
    expect(details()).toBeUndefined();
    // Closing the details must give the focus back to the list, or the arrow keys would stop
    // working.
    expect(document.activeElement?.role).toBe('grid');
  });

  it('filters by the source of a row', async () => {
    bridge.answer('logs:get', () => [entry('a', 'mail'), entry('b')]);
    bridge.answer('logs:search', () => [entry('a', 'mail')]);
    const { click, messages, page } = await open();
    await click('Filter logs by mail');
    // Only the component is asked for. The filters left blank are undefined, which toEqual treats
    // as absent.
    expect(bridge.payloadsOf('logs:search')).toEqual([{ component: 'mail' }]);
    expect(messages()).toEqual(['a']);
    expect(page.querySelector('[aria-label="Log source"]')?.textContent).toContain('[mail]');
  });

  it('exports what is in view, previews it, and tells what went wrong', async () => {
    bridge.answer('logs:get', () => [entry('ready')]);
    bridge.answer('logs:export', () => file);
    // Holds one answer: the first preview takes it, and the second finds none and fails. One entry
    // out of a total of 600 gives 'First 1 of 600', and 2048 bytes read as 2.0 KB.
    const answers = [() => ({ entries: [entry('ready')], total: 600, bytes: 2048 })];
    bridge.answer('logs:readExport', () => {
      const answer = answers.pop();
      if (!answer) throw new Error('That export file no longer exists.');
      return answer();
    });
    const { page, click, press } = await open();
    await click('Export');
    await click('Copy path');
    const card = page.querySelector('qx-export-result-card');
    expect(card?.textContent).toContain('The clipboard is not available.');

    const dialog = () => document.querySelector('cdk-dialog-container');
    for (const expected of [
      /First 1 of 600 entries · 2\.0 KB/,
      /That export file no longer exists/,
    ]) {
      await click('Open in Orvane');
      await vi.waitFor(() => expect(dialog()?.textContent).toMatch(expected));
      expect(dialog()?.ariaLabel).toBe('Preview of logs-1.jsonl');
      await press('Escape');
      // The dialog has to be gone before the next round, which would otherwise find the old one.
      expect(dialog()).toBeNull();
    }
    bridge.answer('logs:export', () => Promise.reject(new Error('The disk is full.')));
    await click('Export');
    // A failed export is told in a toast, with the reason as its body.
    expect(TestBed.inject(ToastService).toasts()).toMatchObject([
      { title: 'Logs Not Exported', body: 'The disk is full.' },
    ]);
  });
});
