/*
 * Drives the whole connectors page through its visible controls, with a fake bridge in place of
 * the main process. Before each test the bridge gets harmless default answers, which a test
 * replaces before or after it opens the page. The helper open then builds the page, and its click,
 * type and settle act as a user and wait for the result. Tests check what the page shows, which
 * toasts appear and, above all, which payloads reached the bridge. A last table of cases checks
 * category colours without any page.
 */
import { Location } from '@angular/common';
import { provideLocationMocks } from '@angular/common/testing';
import { TestBed } from '@angular/core/testing';
import {
  Router,
  provideRouter,
  withComponentInputBinding,
  withRouterConfig,
} from '@angular/router';
import { RouterTestingHarness } from '@angular/router/testing';

import type { ApiIntegration, OAuthConnectionStatus } from '#shared/records/integration';

import { MarketplaceGalleryService } from '../../kit/marketplace/marketplace-gallery';
import { installFakeBridge } from '../../services/window-bridge.fixture';
import { findControl, shownToasts } from '../../services/window.fixture';
import { windowProviders } from '../../shell/window-providers';
import IntegrationsComponent from './integrations';
import { categoryColorFor } from './list/category-color';
// The page loads these on demand, which takes its time on a busy machine.
import './install/install-dialog';
import './usages/usages-dialog';

/**
 * A complete connector that is ready for use; a test names only the facts that matter to it. The
 * placeholder in the endpoint's path matters to the test of endpoints, which needs a sample value
 * for it.
 */
const api = (facts: Partial<ApiIntegration> = {}): ApiIntegration => ({
  id: 'A',
  name: 'Shop',
  category: 'Sales',
  description: '',
  baseUrl: 'https://shop.example.test/api',
  enabled: true,
  authType: 'bearer',
  authHeader: 'Authorization',
  authQueryParam: null,
  authValue: null,
  hasCredential: true,
  headers: [],
  sourceType: 'manual',
  sourceUri: null,
  allowInsecureTls: false,
  endpoints: [{ id: 'list', name: 'List orders', method: 'GET', path: '/orders/{id}' }],
  createdAt: '2027-01-01T00:00:00.000Z',
  updatedAt: '2027-01-01T00:00:00.000Z',
  ...facts,
});
/**
 * Its access has run out, but the refresh token means that it can be renewed without the user.
 */
const expired: OAuthConnectionStatus = {
  integrationId: 'A',
  state: 'expired',
  configured: true,
  config: null,
  expiresAt: '2027-01-01T00:00:00.000Z',
  grantedScopes: [],
  missingScopes: [],
  hasRefreshToken: true,
  lastRefreshAt: null,
  reconnectRequired: false,
  error: null,
};
/**
 * A complete sign-in setup, which tests add to a status whose config is otherwise null.
 */
const config = {
  authorizationUrl: 'https://shop.example.test/authorize',
  tokenUrl: 'https://shop.example.test/token',
  revocationUrl: null,
  clientId: 'orvane',
  hasClientSecret: false,
  scopes: ['read'],
  extraAuthorizationParams: {},
};

describe('qx-integrations', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  let apis: ApiIntegration[];
  beforeEach(() => {
    // Fills the method in only where the test environment's DOM lacks it, so that scrolling code
    // does not throw.
    Element.prototype.scrollIntoView ??= () => undefined;
    bridge = installFakeBridge();
    apis = [api()];
    // Reads the variable at the time of the call, so a test can assign apis after opening the page
    // and thereby play a change made elsewhere.
    bridge.answer('integrations:list', () => apis);
    // Object() lets an id be read from a payload of unknown type; for undefined it gives an empty
    // object, and no connector is found.
    bridge.answer('integrations:get', (payload) =>
      apis.find(({ id }) => id === Object(payload).id),
    );
    bridge.answer('integrations:categories:list', () => []);
    bridge.answer('integrations:connector-provenance-list', () => []);
    bridge.answer('dataSources:list', () => []);
    bridge.answer('mcp:list', () => []);
    bridge.answer('mcp:statuses', () => []);
    bridge.answer('mcp:elicitations', () => []);
    bridge.answer('connectors:usages', () => ({}));
    bridge.answer('connectors:usage', () => []);
  });
  // The page and any dialogs hang in the shared document, so both they and the bridge must go, or
  // findings of one test would leak into the next.
  afterEach(() => {
    bridge.remove();
    document.body.replaceChildren();
  });

  // Builds the page directly and not through a route, with address taking the place of the query:
  // { edit: 'A' } opens the editor of A.
  async function open(address: Readonly<Record<string, string>> = {}) {
    // Any address matches an empty route, so navigation succeeds without another page. With
    // 'computed', a navigation that a guard cancels restores the position in the history.
    const pages = provideRouter(
      [{ path: '**', children: [] }],
      withRouterConfig({ canceledNavigationResolution: 'computed' }),
    );
    TestBed.configureTestingModule({
      providers: [...windowProviders, pages, provideLocationMocks()],
    });
    const fixture = TestBed.createComponent(IntegrationsComponent);
    // Set before the first settle, so the page starts with these inputs already in place.
    for (const [name, value] of Object.entries(address)) {
      fixture.componentRef.setInput(name, value);
    }
    const page: HTMLElement = fixture.nativeElement;
    // Only elements within the document can hold the focus, which several tests check.
    document.body.append(page);
    // The pause lets the fake bridge's answers and short timers run before Angular is asked
    // whether it is stable.
    const settle = async () => {
      await new Promise((resolve) => setTimeout(resolve, 20));
      await fixture.whenStable();
    };
    await settle();
    return {
      fixture,
      page,
      settle,
      // Looks the control up by name afresh on each call, so it can also press buttons in dialogs
      // that have just opened.
      async click(name: string) {
        findControl(name).click();
        await settle();
      },
      async type(selector: string, text: string) {
        const field = page.querySelector<HTMLInputElement>(selector);
        if (!field) throw new Error(`There is no ${selector}.`);
        field.value = text;
        // Setting a value from a script fires no event, so the form would not notice the text
        // without this one.
        field.dispatchEvent(new Event('input', { bubbles: true }));
        await settle();
      },
    };
  }
  const cards = (page: HTMLElement) =>
    [...page.querySelectorAll('qx-connector-card')].map(({ textContent }) => textContent);

  it('lists what can be used, and asks nobody to sign in whose access can be renewed', async () => {
    apis = [
      api({ authType: 'oauth2', hasCredential: false }),
      api({ id: 'B', name: 'Mail', authType: 'oauth2', hasCredential: false }),
      api({ id: 'C', name: 'Keyless', hasCredential: false }),
      api({ id: 'builtin-maps', name: 'Maps', hasCredential: false }),
    ];
    // Three cases in one list: the access of A has expired but is renewable, the status of B
    // cannot be read, and C lacks the credential for its bearer sign-in.
    bridge.answer('integrations:oauth-status', (payload) => {
      if (Object(payload).id === 'B') throw new Error('Busy.');
      return expired;
    });
    const { page } = await open();
    // Mail still counts as ready although its status failed. The fourth connector, whose id begins
    // with 'builtin-', gets no card.
    expect(cards(page)).toEqual([
      expect.stringMatching(/Shop.*Ready/s),
      expect.stringMatching(/Mail.*Ready/s),
      expect.stringMatching(/Keyless.*Needs sign-in/s),
    ]);
    expect(page.textContent).toContain('1 OAuth connection status could not be refreshed.');
  });

  it('leads from the search to the first connector that it found, whatever its kind', async () => {
    // An MCP server that is switched off, so the search has to reach beyond API connectors and
    // beyond enabled ones.
    const server = { id: 'S', name: 'Notes', enabled: false, transport: 'stdio', command: 'notes' };
    bridge.answer('mcp:list', () => [
      { ...server, arguments: [], allowedTools: [], allowedEnvironments: [] },
    ]);
    const { page, type } = await open();
    await type('qx-search-field input', 'notes');
    // Sent by hand from the input; it bubbles, so a listener on a surrounding element receives it
    // too.
    const down = new KeyboardEvent('keydown', { key: 'ArrowDown', bubbles: true });
    page.querySelector('qx-search-field input')?.dispatchEvent(down);
    expect(document.activeElement?.textContent).toContain('Notes');
  });

  it('keeps the connectors in view when they cannot be read again', async () => {
    const { page, click } = await open();
    // Replaced only after the page has loaded once, so there is an earlier list to keep.
    bridge.answer('integrations:list', () => {
      throw new Error('Busy.');
    });
    await click('Refresh');
    expect(cards(page)).toHaveLength(1);
    expect(page.textContent).toContain('Previously loaded definitions remain available.');
  });

  it('removes no connector that something uses', async () => {
    // Takes the place of the default answer, by which nothing uses the connector.
    bridge.answer('connectors:usage', () => [
      { kind: 'workflow', id: 'W', name: 'Send invoices', route: '/workflows/W/edit' },
    ]);
    const { click } = await open({ edit: 'A' });
    await click('Delete Shop');
    // The dialog sits outside the page element and is loaded on demand, hence the search in the
    // whole body and the waiting.
    await vi.waitFor(() => expect(document.body.textContent).toContain('Send invoices'));
    expect(bridge.payloadsOf('integrations:remove')).toEqual([]);
  });

  it('never puts the answer for one connector into the editor of another', async () => {
    apis = [api(), api({ id: 'B', name: 'Mail' })];
    // Does nothing until the save is sent; the promise below then puts its resolve here, so the
    // test decides when the answer arrives.
    let answer = (_saved: ApiIntegration) => {};
    bridge.answer('integrations:upsert', () => new Promise((resolve) => (answer = resolve)));
    const { page, fixture, click, type, settle } = await open({ edit: 'A', tab: 'auth' });
    await type('input[type=password]', 'n3w');
    findControl('Save').click();
    await settle();
    // Switches to the other connector while the save of A is still waiting for its answer.
    fixture.componentRef.setInput('edit', 'B');
    await settle();
    await click('Discard and leave');
    // Comes late on purpose: the editor shows B by now, and the heading must stay 'Mail'.
    answer(api({ name: 'Shop of A' }));
    await settle();
    expect(page.querySelector('h1')?.textContent).toBe('Mail');

    bridge.answer('integrations:upsert', () => api({ id: 'B', name: 'Mail' }));
    await click('Save');
    // The empty authValue proves that the password typed for A did not travel along into the save
    // of B.
    expect(bridge.payloadsOf('integrations:upsert')).toMatchObject([
      { id: 'A', authValue: 'n3w' },
      { id: 'B', authValue: '' },
    ]);
  });

  it('leads back to the list by a link to it, once unsaved edits may go', async () => {
    const { page, click, type, settle } = await open({ edit: 'A' });
    // Goes through the router and not a button, so the guard against losing edits has to step in.
    // It settles afterwards, so the question is on screen for the next click.
    const followLink = async () => {
      await TestBed.inject(Router).navigateByUrl('/');
      await settle();
    };
    await type('input', 'Mine');
    await followLink();
    await click('Cancel');
    // Cancel must keep both the editor and the text typed into it.
    expect(page.querySelector('input')?.value).toBe('Mine');
    await followLink();
    await click('Discard and leave');
    expect(page.querySelector('h1')?.textContent).toBe('Connectors');
  });

  it('leads back from a connector to the list, and then to the page before', async () => {
    const { page, click, settle } = await open();
    const router = TestBed.inject(Router);
    // Makes the router listen to the history, which nothing else does here as no application is
    // bootstrapped. Without it, going back would not reach the router.
    router.initialNavigation();
    await router.navigateByUrl('/tasks');
    await router.navigateByUrl('/integrations');
    await click('Shop');
    const title = () => page.querySelector('h1')?.textContent;
    const back = async () => {
      TestBed.inject(Location).back();
      await settle();
      return [title(), router.url];
    };
    expect(title()).toBe('Shop');
    // The first step back closes the editor, so opening a connector must have added its own entry
    // to the history.
    expect(await back()).toEqual(['Connectors', '/integrations']);
    // The heading stays the same because the page was not created by a route; only the address
    // shows that the second step left it.
    expect(await back()).toEqual(['Connectors', '/tasks']);
  });

  it('takes a new credential in place of removing the stored one', async () => {
    bridge.answer('integrations:upsert', () => api());
    const { page, click, type } = await open({ edit: 'A', tab: 'auth' });
    await click('Remove saved credential');
    await type('input[type=password]', 'n3w');
    await click('Save');
    const [sent] = bridge.payloadsOf('integrations:upsert');
    expect(sent).toMatchObject({ authValue: 'n3w' });
    // The new credential has to cancel the removal asked for before it. Sending both would leave
    // open which one counts.
    expect(sent).not.toHaveProperty('clearCredential');
    // The field is emptied after saving, so the secret does not linger on the page.
    expect(page.querySelector<HTMLInputElement>('input[type=password]')?.value).toBe('');
  });

  it('asks for another credential when the connector moves to another address', async () => {
    // The answer reports that no credential is stored any more, which is what the toast at the end
    // responds to.
    bridge.answer('integrations:upsert', () => api({ hasCredential: false }));
    const { page, click, type } = await open({ edit: 'A' });
    await type('input[type=url]', 'https://other.example.test');
    await click('Authentication');
    expect(page.textContent).toContain('The saved credential is for the former address');
    await click('Save');
    expect(shownToasts().join()).toContain('Enter the credential of "Shop" again');
  });

  it('asks before it replaces what another window stored', async () => {
    bridge.answer('integrations:upsert', () => api());
    const { page, click, type } = await open({ edit: 'A' });
    // The stored record now has another updatedAt than the one the editor was opened with.
    apis = [api({ description: 'Of another window', updatedAt: 'later' })];
    await type('input', 'Mine');
    await click('Save');
    expect(document.body.textContent).toContain('was changed elsewhere');
    await click('Cancel');
    // Cancel sends nothing and keeps the typed name, so the same save can be tried once more.
    expect(bridge.payloadsOf('integrations:upsert')).toEqual([]);
    expect(page.querySelector('input')?.value).toBe('Mine');
    await click('Save');
    await click('Save anyway');
    // Exactly one save went out, the one that was confirmed.
    expect(bridge.payloadsOf('integrations:upsert')).toMatchObject([{ name: 'Mine' }]);
  });

  it('finds one of thousands of endpoints, and goes to a new one', async () => {
    // So many that showing or searching them carelessly would be felt; the search has to narrow
    // them to the one to be removed.
    const endpoints = Array.from({ length: 2000 }, (_, index) => {
      return { id: `e${index}`, name: `Call ${index}`, method: 'GET' as const, path: '/' };
    });
    apis = [api({ endpoints })];
    bridge.answer('integrations:upsert', () => apis[0]);
    const { click, type } = await open({ edit: 'A', tab: 'endpoints' });
    await type('input[placeholder="Search endpoints"]', 'call 1234');
    await click('Remove Call 1234');
    // The search text is still set here, yet the new endpoint must come into view and take the
    // focus, although its name does not match.
    await click('Add endpoint');
    expect(document.activeElement?.textContent).toContain('New endpoint');
    await click('Save');
    const [sent] = bridge.payloadsOf('integrations:upsert');
    const names = Object(sent).endpoints.map(({ name }: { name: string }) => name);
    // Removing one and adding one leaves 2000 again. The order is compared too, and the search
    // must not have cut down what is saved.
    expect(names).toEqual([
      ...endpoints.map(({ name }) => name).filter((name) => name !== 'Call 1234'),
      'New endpoint',
    ]);
  });

  it('calls no connector ready that has no address', async () => {
    // The save itself succeeds without an address; only the message has to differ from that of a
    // usable connector.
    bridge.answer('integrations:upsert', () => api({ baseUrl: '' }));
    const { click, type } = await open({ new: 'api' });
    await type('input', 'Shop');
    await click('Save');
    expect(shownToasts().join()).toContain('once it has a base URL');
  });

  it('offers the import of a description where a new connector begins', async () => {
    const { page, click } = await open({ new: 'api' });
    await click('Import from spec');
    const panel = await vi.waitFor(() => page.querySelector('qx-import-panel')!);
    // The focus must move into the panel, so that keyboard users go on from there.
    expect(panel.contains(document.activeElement)).toBe(true);
  });

  it('sets up no sign-in that lacks something', async () => {
    apis = [api({ authType: 'oauth2' })];
    // The state is overridden after the spread, while config stays null: there is no setup to
    // connect with.
    bridge.answer('integrations:oauth-status', () => ({ ...expired, state: 'not-configured' }));
    const { click } = await open({ edit: 'A', tab: 'auth' });
    await click('Save & Connect');
    expect(shownToasts().join()).toContain('OAuth Setup Incomplete');
    // Neither step may happen: a save without the sign-in would leave a half-finished setup
    // behind.
    expect(bridge.payloadsOf('integrations:upsert')).toEqual([]);
    expect(bridge.payloadsOf('integrations:oauth-begin')).toEqual([]);
  });

  it('saves a change beside the sign-in without asking for its setup again', async () => {
    apis = [api({ authType: 'oauth2' })];
    // The config is already stored, so the editor can fill in the setup without asking for it.
    bridge.answer('integrations:oauth-status', () => ({ ...expired, config }));
    bridge.answer('integrations:upsert', () => apis[0]);
    bridge.answer('integrations:oauth-configure', () => ({ ...expired, config }));
    const { click, type } = await open({ edit: 'A' });
    await type('input', 'Webshop');
    await click('Save');
    expect(shownToasts().join()).toContain('Integration Saved');
    expect(bridge.payloadsOf('integrations:upsert')).toMatchObject([{ name: 'Webshop' }]);
  });

  it('says when a change has ended the sign-in', async () => {
    apis = [api({ authType: 'oauth2', hasCredential: false })];
    bridge.answer('integrations:oauth-status', () => ({ ...expired, config, state: 'connected' }));
    bridge.answer('integrations:upsert', () => apis[0]);
    // Disconnected and without a refresh token, so the access cannot be renewed silently and the
    // user has to act.
    const after = { ...expired, config, state: 'disconnected', hasRefreshToken: false };
    bridge.answer('integrations:oauth-configure', () => after);
    const { click, type } = await open({ edit: 'A' });
    await type('input[type=url]', 'https://other.example.test');
    await click('Save');
    expect(shownToasts().join()).toContain('Connect "Shop" again');
  });

  it('leads from the gallery to the sign-in of what was installed there', async () => {
    const routes = [{ path: 'integrations', component: IntegrationsComponent }];
    // Closes at once as if A had just been installed, so no real gallery is needed.
    const gallery = { open: async () => ({ installedId: 'A' }) };
    // Does not use open, since this test needs a real route: withComponentInputBinding passes the
    // query's open=catalog to the page as an input.
    TestBed.configureTestingModule({
      providers: [
        ...windowProviders,
        provideRouter(routes, withComponentInputBinding()),
        { provide: MarketplaceGalleryService, useValue: gallery },
      ],
    });
    apis = [api({ authType: 'oauth2' })];
    bridge.answer('integrations:oauth-status', () => ({ ...expired, config }));
    bridge.answer('integrations:upsert', () => apis[0]);
    bridge.answer('integrations:oauth-configure', () => ({ ...expired, config }));
    bridge.answer('integrations:oauth-begin', () => ({ integrationId: 'A', authorizationUrl: '' }));
    await RouterTestingHarness.create('/integrations?open=catalog');
    // Several answers come before the sign-in begins, so this waits for the payload and not for a
    // fixed time.
    await vi.waitFor(() =>
      expect(bridge.payloadsOf('integrations:oauth-begin')).toEqual([{ id: 'A' }]),
    );
  });

  it('shows where to sign in when no browser opens, and in the list that it is done', async () => {
    // The fake clock keeps moving with the real one, so the timer in settle still fires, while the
    // test can jump ahead later.
    vi.useFakeTimers({ shouldAdvanceTime: true });
    // Runs even when an expectation fails, so later tests get their real timers back.
    onTestFinished(() => void vi.useRealTimers());
    apis = [api({ authType: 'oauth2' })];
    const state = (name: OAuthConnectionStatus['state']) => ({ ...expired, config, state: name });
    bridge.answer('integrations:oauth-status', () => state('disconnected'));
    bridge.answer('integrations:upsert', () => apis[0]);
    bridge.answer('integrations:oauth-configure', () => state('disconnected'));
    const authorizationUrl = 'https://shop.example.test/authorize?state=1';
    // From the moment the sign-in begins, the status reads 'connecting', as it would while the
    // user is in the browser.
    bridge.answer('integrations:oauth-begin', () => {
      bridge.answer('integrations:oauth-status', () => state('connecting'));
      return { integrationId: 'A', authorizationUrl, expiresAt: '' };
    });
    const { page, click } = await open({ edit: 'A', tab: 'auth' });
    await click('Save & Connect');
    expect(page.querySelector<HTMLAnchorElement>(`a[href="${authorizationUrl}"]`)).not.toBeNull();

    await click('Back');
    // A sign-in under way does not count as ready yet.
    expect(cards(page)).toEqual([expect.stringMatching(/Shop.*Needs sign-in/s)]);
    bridge.answer('integrations:oauth-status', () => state('connected'));
    // Nothing is clicked in between, so the list has to ask for the status again by itself within
    // these two seconds.
    await vi.advanceTimersByTimeAsync(2000);
    expect(cards(page)).toEqual([expect.stringMatching(/Shop.*Ready/s)]);
  });

  it('installs nothing that another key than the trusted one has signed, unless told to', async () => {
    // Digest and fingerprint are filled with different letters, so mixing them up would fail the
    // comparison of payloads.
    const digest = 'd'.repeat(64);
    const publisherKeyFingerprint = 'f'.repeat(64);
    // Leaves out the advisory count and certification status, which yields neither a warning nor
    // an obstacle. The changed key is thus the only thing between the user and the installation.
    bridge.answer('integrations:review-connector', () => ({
      digest,
      publisherKeyFingerprint,
      signatureStatus: 'untrusted-key-changed',
      name: 'Parcels',
      operationCount: 1,
      networkHosts: [],
      installedMatches: [],
    }));
    bridge.answer('integrations:install-connector', () => api());
    const { click, settle } = await open({ open: 'registry' });
    // The dialog is loaded on demand, so its field may take a moment to appear.
    await vi.waitFor(() => expect(document.querySelector('[type=file]')).not.toBeNull());
    const field = document.querySelector<HTMLInputElement>('[type=file]');
    if (!field) throw new Error('There is no field for a file.');
    // Scripts cannot assign a plain list to a file field, so a property on the element itself
    // covers the built-in one. The text '{}' lists no connectors, which leads to the review of a
    // single one.
    Object.defineProperty(field, 'files', { value: [new File(['{}'], 'parcels.json')] });
    field.dispatchEvent(new Event('change'));
    await vi.waitFor(() => expect(document.body.textContent).toContain('another key'));
    await click('Install');
    // The click changed nothing, because the box for the new key was not ticked.
    expect(bridge.payloadsOf('integrations:install-connector')).toEqual([]);

    // Ticking the box is the consent that the payload below carries as trustPublisher.
    document.querySelector<HTMLElement>('qx-install-dialog [type=checkbox]')?.click();
    await settle();
    await click('Install');
    // The text goes out as it was read, with the digest and fingerprint from the review, so what
    // is installed is tied to what was shown.
    expect(bridge.payloadsOf('integrations:install-connector')).toEqual([
      {
        manifestText: '{}',
        expectedDigest: digest,
        expectedPublisherFingerprint: publisherKeyFingerprint,
        trustPublisher: true,
      },
    ]);
  });

  it('tests an endpoint as it stands in the editor, once its path is complete', async () => {
    // Fails on purpose, so that the test can see the message arrive on the page.
    bridge.answer('integrations:test-endpoint', () => {
      throw new Error('Endpoint test timed out.');
    });
    const { page, click, type } = await open({ edit: 'A', tab: 'endpoints' });
    await click('Test List orders');
    // The path '/orders/{id}' has one placeholder without a value, so the toast names id.
    expect(shownToasts()).toEqual(['Sample Values Required: Add test values for: id']);
    await type('[placeholder="Sample value"]', '7');
    await click('Test List orders');
    expect(page.textContent).toContain('Endpoint test timed out.');
    // One payload for two clicks: the first was stopped before the bridge. It carries the
    // connector itself and not just its id, so unsaved edits can be tested too.
    expect(bridge.payloadsOf('integrations:test-endpoint')).toMatchObject([
      { endpointId: 'list', pathParams: [{ key: 'id', value: '7' }], integration: { id: 'A' } },
    ]);
  });
});

// Needs neither page nor bridge and so stands outside the suite with its hooks. The padded '
// General ' gets the same muted colour as no category at all, and 'abc' has a fixed colour that
// must not change between runs.
it.each([
  ['abc', '#8b5cf6'],
  ['CRM', 'var(--qx-success)'],
  [' General ', 'var(--qx-text-muted)'],
  ['', 'var(--qx-text-muted)'],
])('gives the category "%s" its colour', (category, color) => {
  expect(categoryColorFor(category)).toBe(color);
});
