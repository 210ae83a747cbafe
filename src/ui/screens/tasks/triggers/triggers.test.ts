/*
 * Tests the triggers panel through the DOM, with the window's bridge replaced by a fake that
 * answers by channel. Before each test the answers are set for a relay that is connected and an
 * empty list; they read the shared `triggers` and `mode` when called, so a test changes those
 * variables and the next read sees it. `open` then mounts the panel and returns helpers that find
 * controls by the name a user sees. Sorting is tested apart, by calling `triggerRows` directly.
 */
import { TestBed } from '@angular/core/testing';

import type { PublishedTrigger, WebhookInfo } from '#shared/records/webhook';

import { ToastService } from '../../../services/toast';
import { installFakeBridge } from '../../../services/window-bridge.fixture';
import { windowProviders } from '../../../shell/window-providers';
import { triggerRows } from './list/trigger-row';
import { TriggersPanelComponent } from './triggers-panel';

/**
 * Only the fields that these tests need are filled in, hence the cast. `more` comes last and wins
 * over the defaults.
 */
const trigger = (id: string, more: Partial<PublishedTrigger> = {}) =>
  ({
    id,
    name: `Trigger ${id}`,
    provider: 'telegram',
    workflowId: 'w1',
    enabled: true,
    lastTriggeredAt: null,
    url: `https://relay.example.org/${id}`,
    autoReconnect: false,
    ...more,
  }) as PublishedTrigger;

// The input is out of order on purpose: "b" stands before "a" and the older run before the newer,
// so leaving the order untouched would fail.
it('lists what ran last first, and what never ran by name', () => {
  const rows = triggerRows(
    [
      trigger('b'),
      trigger('a'),
      trigger('old', { lastTriggeredAt: '2026-12-01T10:00:00Z' }),
      trigger('new', { lastTriggeredAt: '2026-12-02T10:00:00Z' }),
    ],
    [],
    [],
  );
  expect(rows.map(({ id }) => id)).toEqual(['new', 'old', 'a', 'b']);
});

describe('qx-triggers', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  let triggers: PublishedTrigger[];
  let mode: WebhookInfo['mode'];
  const relay = { connected: true, publicBaseUrl: 'https://relay.example.org', lastError: '' };
  // Returns a function that throws when the channel is asked, not while the answer is being
  // registered.
  const refuse = (message: string) => () => {
    throw new Error(message);
  };

  // Health is refused by default, so these tests also show that the panel works without its
  // figures.
  beforeEach(() => {
    bridge = installFakeBridge();
    triggers = [];
    mode = 'relay';
    bridge.answer('webhook:info', () => ({ mode, baseUrl: '', tunnel: { status: 'off' } }));
    bridge.answer('webhook:relayInfo', () => relay);
    bridge.answer('webhook:list', () => triggers);
    bridge.answer('webhook:health', refuse('No figures.'));
    bridge.answer('webhook:deliveries', () => []);
    bridge.answer('webhook:connectorTemplates', () => []);
    bridge.answer('emailTrigger:list', () => []);
    bridge.answer('workflow:list', () => [{ id: 'w1', name: 'Write', enabled: true }]);
    bridge.answer('session:status', () => ({ signedIn: true }));
    bridge.answer('session:organization', () => null);
  });
  afterEach(() => bridge.remove());

  // Answers needed at start have to be in place before this is called, because creating the
  // component already reads them.
  async function open() {
    TestBed.configureTestingModule({ providers: windowProviders });
    const fixture = TestBed.createComponent(TriggersPanelComponent);
    document.body.replaceChildren(fixture.nativeElement);
    // The timeout lets promise callbacks that are already queued run first; `whenStable` then
    // waits for the rendering that they caused.
    const settle = async () => {
      await new Promise((resolve) => setTimeout(resolve));
      await fixture.whenStable();
    };
    await settle();
    // Matches the trimmed text, the aria-label or the text of a linked label, in full and not in
    // part. Of several matches the last in the document is taken.
    const named = (name: string) =>
      [...document.querySelectorAll<HTMLElement>('button, input, textarea, [role=option]')]
        .filter(
          (each) =>
            each.textContent.trim() === name ||
            each.ariaLabel === name ||
            document.querySelector(`label[for="${each.id}"]`)?.textContent.trim() === name,
        )
        // What lies on top was opened last.
        .at(-1);
    return {
      settle,
      text: () => document.body.textContent.replace(/\s+/g, ' '),
      toasts: () =>
        TestBed.inject(ToastService)
          .toasts()
          .map(({ title, level }) => [title, level]),
      named,
      // Dialogs are imported on demand, so the control may not exist yet; the wait covers that,
      // and the name is looked up again for the click.
      async click(name: string) {
        await vi.waitFor(() => expect(named(name), name).toBeDefined());
        named(name)?.click();
        await settle();
      },
      // Setting `value` from code fires no event, so a bubbling `input` event is sent for the form
      // to notice the change.
      async type(name: string, value: string) {
        await vi.waitFor(() => expect(named(name), name).toBeDefined());
        Object.assign(named(name)!, { value });
        named(name)?.dispatchEvent(new Event('input', { bubbles: true }));
        await settle();
      },
    };
  }

  // In mode "local" there is no public address, which a mailbox must not need.
  it('connects a mailbox without public access, and keeps what was typed when it is refused', async () => {
    mode = 'local';
    bridge.answer('emailTrigger:create', refuse('Choose an enabled workflow for this trigger.'));
    const { click, type, text, named, toasts } = await open();
    await click('New trigger');
    await type('Trigger name', 'Jobs');
    await click('Create trigger');
    expect(text()).toContain('Still needed: a mailbox address, an app password.');
    await type('Mailbox address', 'ada@example.org');
    await type('App password', 'secret');
    await click('Create trigger');
    expect(text()).toContain('Choose an enabled workflow for this trigger.');
    expect(named('Mailbox address')).toHaveProperty('value', 'ada@example.org');
    // Only the answer changes. The form is sent again without typing, so the payload below proves
    // that the values outlived the refusal.
    bridge.answer('emailTrigger:create', () => ({ id: 'E1' }));
    await click('Create trigger');
    expect(bridge.payloadsOf('emailTrigger:create').at(-1)).toMatchObject({
      name: 'Jobs',
      provider: 'gmail',
      workflowId: 'w1',
      username: 'ada@example.org',
      password: 'secret',
    });
    await vi.waitFor(() => expect(toasts()).toContainEqual(['Trigger Created', 'success']));
    expect(document.querySelector('qx-trigger-dialog')).toBeNull();
  });

  it('leads from a new webhook to its service, and shows the address that it gets there', async () => {
    // The answer also updates the list, as a real creation would, so that a reload finds the new
    // trigger.
    bridge.answer('webhook:create', (input) => {
      triggers = [trigger('T1', input as Partial<PublishedTrigger>)];
      return triggers[0];
    });
    // The address changes from the default ending in /T1 to /fresh, so the check on the dialog
    // fails if it keeps showing the trigger it was opened with.
    bridge.answer('webhook:register', () => {
      triggers = [trigger('T1', { url: 'https://relay.example.org/fresh', autoReconnect: true })];
      return { ok: true, message: 'The bot is connected.' };
    });
    const { click, type, text } = await open();
    await click('New trigger');
    await click('Trigger source');
    await click('Telegram');
    await type('Trigger name', 'Bot');
    await click('Create trigger');
    await type('Bot token', '123456:ABC');
    await click('Connect bot');
    await vi.waitFor(() => expect(text()).toContain('The bot is connected.'));
    expect(bridge.payloadsOf('webhook:register')).toEqual([
      { id: 'T1', credentials: { token: '123456:ABC' } },
    ]);
    expect(document.querySelector('.qx-dialog .url')?.textContent).toContain('/fresh');
    bridge.answer('webhook:disconnect', () => triggers[0]);
    // The first click asks for confirmation and the second hits the button of the same name on
    // top. The single payload shows that the first one alone sent nothing.
    await click('Disconnect');
    await click('Disconnect');
    expect(bridge.payloadsOf('webhook:disconnect')).toEqual([{ id: 'T1' }]);
  });

  // The trigger is named "Trigger T1" and its provider is generic, so the payload paths are what
  // it has in common with the "Shop" connector.
  it('checks signatures as the connector says from which a trigger was made', async () => {
    const payloadPaths = { text: 'order.note' };
    const signature = { headerName: 'X-Shop-Sign', encoding: 'base64' };
    triggers = [trigger('T1', { provider: 'generic', payloadPaths })];
    bridge.answer('webhook:connectorTemplates', () => [
      { connectorName: 'Shop', payloadPaths, signature },
    ]);
    bridge.answer('webhook:configureSecurity', () => ({}));
    const { click, type, text } = await open();
    await click('Connect');
    // The spaces around the secret are typed on purpose: the payload below expects them trimmed
    // and the inner ones kept.
    await type('Secret code from Shop', ' a secret of the shop ');
    await click('Enable verification');
    await vi.waitFor(() => expect(text()).toContain('Signature verification is active.'));
    expect(bridge.payloadsOf('webhook:configureSecurity')).toMatchObject([
      {
        id: 'T1',
        mode: 'connector-hmac-sha256',
        secret: 'a secret of the shop',
        headerName: 'X-Shop-Sign',
        encoding: 'base64',
      },
    ]);
  });

  it('starts one task only when "Test" is clicked twice', async () => {
    triggers = [trigger('T1')];
    // The answer stays pending until `resolve` is called, so the second click falls while the
    // first test is still running.
    const { promise, resolve } = Promise.withResolvers<object>();
    bridge.answer('webhook:test', () => promise);
    const { click, toasts } = await open();
    await click('Test');
    await click('Test');
    resolve({ ok: true, created: true, taskName: 'Hello' });
    await vi.waitFor(() => expect(toasts()).toEqual([['Test Fired', 'success']]));
    expect(bridge.payloadsOf('webhook:test')).toHaveLength(1);
  });

  it('shows by itself what a mailbox met with, and does not call a failed look a success', async () => {
    // The answer reads this variable at each call, so changing it later acts like a mailbox that
    // has just failed.
    let lastError: string | null = null;
    bridge.answer('emailTrigger:list', () => [
      { id: 'E1', name: 'Jobs', provider: 'imap', folder: 'INBOX', pollSeconds: 60, lastError },
    ]);
    bridge.answer('emailTrigger:pollNow', () => ({ fired: 0 }));
    const { click, text, toasts } = await open();
    lastError = 'The mail server was not found.';
    // Nothing is clicked here: the event alone has to make the panel reload, after its delay of
    // 300 ms.
    bridge.tell('event:trigger-activity', undefined);
    await vi.waitFor(() => expect(text()).toContain(lastError));
    // The check itself succeeds with `fired: 0`, so the error toast can come only from the
    // `lastError` that the list reports.
    await click('Check now');
    await vi.waitFor(() => expect(toasts()).toEqual([['Mailbox Check Failed', 'error']]));
  });

  it('shows by itself at which address a lost tunnel has opened again', async () => {
    // Only `setInterval` is faked. `settle` waits on `setTimeout`, which would hang if it were
    // faked too.
    vi.useFakeTimers({ toFake: ['setInterval'] });
    onTestFinished(() => void vi.useRealTimers());
    const openAt = (baseUrl: string) => {
      const tunnel = { status: 'on', url: baseUrl };
      bridge.answer('webhook:info', () => ({ mode: 'tunnel', baseUrl, tunnel }));
      triggers = [trigger('T1', { url: `${baseUrl}/hooks/T1` })];
    };
    openAt('https://first.tunnel.example');
    const { text } = await open();
    await vi.waitFor(() => expect(text()).toContain('first.tunnel.example/hooks/T1'));
    // Moves both the access info and the trigger's own address, since each carries the tunnel's
    // base.
    openAt('https://other.tunnel.example');
    // No event is sent; five seconds of interval time have to be enough for the panel to look
    // again.
    vi.advanceTimersByTime(5000);
    await vi.waitFor(() => expect(text()).toContain('other.tunnel.example/hooks/T1'));
    expect(text()).not.toContain('first.tunnel.example');
  });

  it('warns when the relay answers that deliveries are paused', async () => {
    // The call succeeds and `connected` stays true; `lastError` is all that turns the outcome into
    // a warning.
    bridge.answer('webhook:relaySync', () => ({ ...relay, lastError: 'No answer.' }));
    const { click, toasts } = await open();
    // The section has to be unfolded before "Sync URLs" can be clicked.
    document.querySelector<HTMLElement>('qx-access-section .head')?.click();
    await click('Sync URLs');
    await vi.waitFor(() => expect(toasts()).toEqual([['Relay Needs Attention', 'warning']]));
  });

  it('sends no event that is no JSON, and raw ones as they stand', async () => {
    triggers = [trigger('T1', { provider: 'slack' })];
    bridge.answer('webhook:simulate', () => ({ ok: true, created: false, latencyMs: 3 }));
    const { click, type, text } = await open();
    await click('Simulator');
    // A lone brace is not valid JSON, so the dispatch must stop at the message and the list of
    // payloads stay empty.
    await type('HTTP Headers (JSON)', '{');
    await click('Dispatch Simulation');
    expect(text()).toContain('Invalid JSON headers: ');
    expect(bridge.payloadsOf('webhook:simulate')).toEqual([]);
    // Blank headers count as none and are sent as `{}`.
    await type('HTTP Headers (JSON)', ' ');
    // The body is no JSON, so it goes out as `raw` with `payload` null; `%2F` stays encoded and
    // the space at the end is kept.
    await type('Payload Body (URL-Encoded / Raw)', 'command=%2Fgo&text=now ');
    await click('Dispatch Simulation');
    expect(bridge.payloadsOf('webhook:simulate')).toEqual([
      { id: 'T1', headers: {}, payload: null, raw: 'command=%2Fgo&text=now ' },
    ]);
    // `created: false` with `ok: true` means that the event arrived but started no task.
    expect(text()).toContain('200 OK — Event Ignored');
  });
});
