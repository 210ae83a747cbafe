/*
 * Tests the marketplace screen through its real component and window providers, with a fake bridge
 * in place of the process that answers. Each test calls `open`, acts through controls or keys,
 * waits with `settle`, and then looks at the page, the toasts or the payloads the bridge received.
 * The bridge is installed anew before each test and removed after it, so payloads do not carry
 * over. Slow answers are made with promises that the test resolves itself, which fixes the order
 * of events.
 */
import { TestBed } from '@angular/core/testing';
import { Router, provideRouter } from '@angular/router';

import type { MarketplaceItem } from '#shared/records/marketplace';

import { pageOf, sampleItem } from '../../kit/marketplace/marketplace-item.fixture';
import { installFakeBridge } from '../../services/window-bridge.fixture';
import { findControl, shownToasts } from '../../services/window.fixture';
import { windowProviders } from '../../shell/window-providers';
import MarketplaceComponent from './marketplace';

describe('qx-marketplace', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  beforeEach(() => {
    bridge = installFakeBridge();
    bridge.answer('marketplace:categories', () => []);
  });
  afterEach(() => bridge.remove());

  // The items are answered before the component is created and the query is set before the first
  // wait, because the screen asks for its first page as soon as its effect runs.
  async function open(items: readonly MarketplaceItem[], query?: string) {
    bridge.answer('marketplace:items', () => pageOf(items));
    TestBed.configureTestingModule({ providers: [...windowProviders, provideRouter([])] });
    const fixture = TestBed.createComponent(MarketplaceComponent);
    fixture.componentRef.setInput('query', query);
    const page: HTMLElement = fixture.nativeElement;
    // Focus works for elements in the document and the screen listens for keys there, so a
    // detached page would fail the keyboard test.
    document.body.append(page);
    // No routes are provided, so a real navigation would fail. The spy succeeds instead and
    // records where the screen wanted to go.
    const navigate = vi.spyOn(TestBed.inject(Router), 'navigate').mockResolvedValue(true);
    // The real pause lets bridge answers and short timers run before Angular is asked whether it
    // is stable.
    const settle = async () => {
      await new Promise((resolve) => setTimeout(resolve, 20));
      await fixture.whenStable();
    };
    await settle();
    const search = page.querySelector('input');
    if (!search) throw new Error('There is no search.');
    // Does not wait, so that two calls in a row act like fast typing.
    const type = (text: string) => {
      search.value = text;
      search.dispatchEvent(new Event('input'));
    };
    // Gives back what `dispatchEvent` returns: false when a listener prevented the default, true
    // when the key was left alone. The event bubbles so that the listener on the document hears
    // it.
    const press = (key: string, target: Element = document.body, held = {}) =>
      target.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, ...held }));
    return { fixture, page, search, settle, type, press, navigate };
  }
  // The query of each request for items so far, in the order in which they were asked.
  const queries = () => bridge.payloadsOf('marketplace:items').map((asked) => Object(asked).query);

  // The 300 letters between blanks arrive trimmed and cut to 200. Typing 'inv', then 'invoices',
  // then pressing Enter adds one request instead of three, and a new address adds one more.
  it('searches for what the address names, and once for what is typed and entered', async () => {
    const { fixture, settle, type, press, search } = await open([], `  ${'x'.repeat(300)} `);
    expect(queries()).toEqual(['x'.repeat(200)]);
    type('inv');
    type('invoices');
    press('Enter', search);
    await settle();
    fixture.componentRef.setInput('query', 'git');
    await settle();
    expect(queries().slice(1)).toEqual(['invoices', 'git']);
  });

  it('shows the answer to the latest question, whichever comes first', async () => {
    const { page, settle } = await open([sampleItem('1')]);
    // Stays open until the test resolves it, so the answer for Apps comes after the one for
    // Templates. Item 3 then arrives late and must not replace item 2.
    const slow = Promise.withResolvers<unknown>();
    bridge.answer('marketplace:items', () => slow.promise);
    findControl('Apps').click();
    bridge.answer('marketplace:items', () => pageOf([sampleItem('2')]));
    findControl('Templates').click();
    await settle();
    slow.resolve(pageOf([sampleItem('3')]));
    await settle();
    const names = [...page.querySelectorAll('h3')].map(({ textContent }) => textContent);
    expect(names).toEqual(['Item 2']);
  });

  it.each(['/', 'k'])('leads to the search by the key %s', async (key) => {
    const { press, search } = await open([]);
    press(key, findControl('Apps'), { ctrlKey: key === 'k' });
    expect(document.activeElement).toBe(search);
    // True means that the slash was not prevented inside the field, so it can still be typed
    // there.
    expect(press('/', search)).toBe(true);
  });

  it('opens what was installed where its secrets are entered', async () => {
    const { settle, navigate } = await open([sampleItem('1', { name: 'Weather' })]);
    bridge.answer('marketplace:install', () => ({
      type: 'WORKFLOW',
      id: 'W1',
      secretsConfigured: false,
      requiredSecrets: ['weatherKey'],
    }));
    findControl('Install').click();
    await settle();
    expect(shownToasts()).toEqual([
      "Workflow 'Weather' installed successfully.: ",
      "'Weather' needs a secret configured before it can run: weatherKey.: ",
    ]);
    // Missing secrets lead to the tab where they are entered, not just to the workflow.
    const queryParams = { tab: 'secrets' };
    expect(navigate).toHaveBeenCalledWith(['/workflows', 'W1', 'edit'], { queryParams });
    expect(findControl('Installed').ariaDisabled).toBe('true');
  });

  it('installs one item at a time, and calls nobody back who has left', async () => {
    const { fixture, settle, navigate } = await open([sampleItem('1'), sampleItem('2')]);
    const slow = Promise.withResolvers<unknown>();
    bridge.answer('marketplace:install', () => slow.promise);
    findControl('Install').click();
    await settle();
    // The first installation is still waiting here, so this click must not add a second payload.
    findControl('Install').click();
    expect(bridge.payloadsOf('marketplace:install')).toEqual([{ itemId: '2' }]);
    // The screen goes before the answer comes. The success is still told, but no navigation may
    // follow.
    fixture.destroy();
    slow.resolve({ type: 'WORKFLOW', id: 'W2' });
    await settle();
    expect(shownToasts()).toEqual(["Workflow 'Item 2' installed successfully.: "]);
    expect(navigate).not.toHaveBeenCalled();
  });

  // A cancellation is the user's own wish and stays silent, while another code shows its message.
  // In both cases the button has to be usable again.
  it.each([
    ['INSTALLATION_CANCELLED', []],
    ['HANDLER_ERROR', ['Not this one.: ']],
  ])('tells of a failure unless the user wanted it: %s', async (code, toasts) => {
    const { settle } = await open([sampleItem('1')]);
    const error = { code, message: 'Not this one.' };
    // `reply` sets the whole envelope with its `ok` flag, which is what allows a failure with a
    // code. The other tests use `answer`, which takes just the successful value.
    bridge.reply('marketplace:install', () => ({ ok: false, error }));
    findControl('Install').click();
    await settle();
    expect(shownToasts()).toEqual(toasts);
    expect(findControl('Install').ariaDisabled).toBeNull();
  });

  it('tells of each update once', async () => {
    const release = { id: 'R', version: '2.0.0', releaseNotes: '', forceUpdate: false };
    const old = { installed: true, updateAvailable: true, currentRelease: release };
    const { settle } = await open([sampleItem('1', old), sampleItem('2', old)]);
    // Loads the items a second time. The two updates share one toast, and that toast must not come
    // again with the new list.
    findControl('Apps').click();
    await settle();
    expect(shownToasts()).toEqual(['2 Marketplace updates are ready to install.: ']);
  });

  it('tells what an item asks of the user before it is installed', async () => {
    const { settle } = await open([
      sampleItem('1', { requiredSecrets: ['a', 'b'], allowFork: false }),
    ]);
    findControl('Details').click();
    await settle();
    findControl('Security & Permissions').click();
    await settle();
    // Looked up in the document because the dialog is rendered in an overlay outside the page
    // element.
    const text = document.querySelector('.qx-dialog')?.textContent;
    expect(text).toContain('Requires 2 secrets after install');
    expect(text).toContain('Editing disabled by the publisher');
    findControl('Close').click();
  });
});
