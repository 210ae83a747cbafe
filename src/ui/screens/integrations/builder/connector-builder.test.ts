/*
 * Runs the connector builder in its real dialog against a fake bridge, whose answers stand in for
 * the main process. The tests work as a user would, finding controls by their names, and then
 * check the visible text and the payloads that were sent. Each starts with `open`, and the helpers
 * wait for the page to settle after every action. A test may replace an answer midway to change
 * what the next call gets.
 */
import { Dialog } from '@angular/cdk/dialog';
import { ApplicationRef } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';

import { listing, minimalManifest } from '#shared/connectors/manifest/manifest.fixture';

import { installFakeBridge } from '../../../services/window-bridge.fixture';
import { findControl, shownToasts } from '../../../services/window.fixture';
import { windowProviders } from '../../../shell/window-providers';
// It is loaded on demand, which takes its time.
import './connector-builder';
import { openConnectorBuilder } from './open-connector-builder';

/**
 * The ids come from the names: "First" gets the id "first".
 */
const operations = ['First', 'Second', 'Third'].map((name) => ({
  ...listing,
  id: name.toLowerCase(),
  name,
}));
const MANIFEST = JSON.stringify({ ...minimalManifest, operations });
const report = {
  digest: 'd',
  certifiedAt: '',
  manifest: { id: 'com.example.shop', version: '1.2.0', name: 'Shop', publisher: 'Example' },
  certifiable: true,
  summary: { passed: 9, warnings: 1, failed: 0 },
  checks: [],
  permissionDiff: null,
  publisherKeyFingerprint: null,
};
/**
 * Parses to the same manifest as `MANIFEST` but differs as text, so a test can tell which of the
 * two was installed.
 */
const SIGNED = `${MANIFEST} `;

describe('the connector builder', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  beforeEach(() => {
    // Filled in only where the test's DOM lacks it. The blocks call it whenever a form opens.
    Element.prototype.scrollIntoView ??= () => undefined;
    bridge = installFakeBridge();
    bridge.answer('integrations:certify-connector', () => report);
    bridge.answer('integrations:connector-key-status', () => ({
      publisher: 'Example',
      keyId: 'local-release',
      exists: false,
      fingerprint: null,
    }));
    bridge.answer('integrations:sign-connector', () => ({
      manifestText: SIGNED,
      digest: 'signed-digest',
      publisherKeyFingerprint: 'abcdef0123456789',
      report,
    }));
    TestBed.configureTestingModule({ providers: [...windowProviders, provideRouter([])] });
  });
  // Dialogs live outside any one test, so an open one would still be on the page for the next.
  afterEach(() => {
    TestBed.inject(Dialog).closeAll();
    bridge.remove();
  });

  // The short real wait lets answers from the bridge arrive before Angular is asked whether it is
  // stable.
  const settle = async () => {
    await new Promise((resolve) => setTimeout(resolve, 20));
    await TestBed.inject(ApplicationRef).whenStable();
  };
  // `closed` settles only when the dialog closes. It is wrapped in an object because an async
  // function waits for a promise it returns directly, and `open` would then hang.
  async function open(manifestText?: string) {
    const closed = openConnectorBuilder(
      TestBed.inject(Dialog),
      manifestText ? { manifestText } : {},
    );
    // The builder is loaded on demand, hence the long limit. Until it is there, `text` gives an
    // empty string.
    await vi.waitFor(() => expect(text()).not.toBe(''), 10_000);
    await settle();
    return { closed };
  }
  const text = () => document.querySelector('qx-connector-builder')?.textContent ?? '';
  async function click(name: string) {
    findControl(name).click();
    await settle();
  }
  // Finds the first field whose aria-label equals `label` or whose visible label starts with it. A
  // short label such as "Name" can therefore match more than one, and the order on the page
  // decides.
  async function type(label: string, value: string) {
    const field = [...document.querySelectorAll<HTMLInputElement>('input, textarea')].find(
      ({ ariaLabel, labels }) =>
        ariaLabel === label || labels?.[0]?.textContent.trim().startsWith(label),
    );
    if (!field) throw new Error(`There is no field "${label}".`);
    field.value = value;
    // Setting `value` from code raises no event, so the component would not notice the text
    // without this.
    field.dispatchEvent(new Event('input', { bubbles: true }));
    await settle();
  }

  it('drafts from an address, and keeps what was typed when that fails', async () => {
    await open();
    expect(text()).toContain('Untitled connector');
    await click('Paste or URL');
    await type('Or introspect a GraphQL endpoint', 'https://api.example.com/graphql');
    await type('Token for the GraphQL endpoint', 'hush');
    bridge.answer('integrations:draft-connector-from-graphql', () => {
      throw new Error('The endpoint refused introspection: no.');
    });
    await click('Introspect');
    expect(text()).toContain('refused introspection');
    // The second press follows without any typing, so the payload below proves that the address
    // and token outlived the failure.
    bridge.answer('integrations:draft-connector-from-graphql', () => ({ manifestText: MANIFEST }));
    await click('Introspect');
    expect(bridge.payloadsOf('integrations:draft-connector-from-graphql').at(-1)).toEqual({
      url: 'https://api.example.com/graphql',
      headers: { Authorization: 'Bearer hush' },
    });
    expect(text()).toContain('3 actions');
    expect(text()).not.toContain('Or paste the document');
  });

  // "Second" is opened at index 1 and stands at 0 once "First" is gone. Saving by the old index
  // would overwrite "Third".
  it('keeps the open form at its action when an earlier one is removed', async () => {
    await open(MANIFEST);
    await click('Edit Second');
    await type('Action name', 'Changed');
    await click('Remove First');
    // This is the button of the confirmation; "Remove First" only asks.
    await click('Remove action');
    await click('Save action');
    await click('Edit manifest JSON (advanced)');
    const raw = document.querySelector<HTMLTextAreaElement>('[aria-label="Manifest JSON"]');
    expect(JSON.parse(raw?.value ?? '')).toMatchObject({
      operations: [
        { id: 'second', name: 'Changed' },
        { id: 'third', name: 'Third' },
      ],
    });
  });

  it('installs what was signed, whatever was changed since', async () => {
    const { closed } = await open(MANIFEST);
    bridge.answer('integrations:review-connector', () => ({
      ...report.manifest,
      digest: 'reviewed-digest',
      publisherKeyFingerprint: 'abcdef0123456789',
      operationCount: 3,
      networkHosts: ['api.example.com'],
      writesRemoteData: false,
    }));
    bridge.answer('integrations:install-connector', () => ({ endpoints: operations }));
    await click('Install locally');
    // Pressed before any certification, it must send nothing. It works only after the run below.
    await click('Sign certified connector');
    expect(bridge.payloadsOf('integrations:sign-connector')).toEqual([]);
    await click('Run certification');
    await click('Sign certified connector');
    expect(text()).toContain('Shop v1.2.0 is signed');
    // Changes the manifest after signing. The install must still send `SIGNED`, and the page must
    // say that the latest changes are not in it.
    await click('Edit details');
    await type('Name', 'Other');
    await click('Save details');
    expect(text()).toContain('without the latest changes');
    await click('Install locally');
    await click('Trust & install');
    // The digest comes from the review, not from signing; the two answers differ so that a mix-up
    // would show.
    expect(bridge.payloadsOf('integrations:install-connector')).toEqual([
      {
        manifestText: SIGNED,
        expectedDigest: 'reviewed-digest',
        expectedPublisherFingerprint: 'abcdef0123456789',
        trustPublisher: true,
      },
    ]);
    // The 3 counts the endpoints in the answer to the install.
    expect(shownToasts().at(-1)).toBe('Connector Installed: 3 certified operation(s) are ready.');
    await click('Close');
    // The edit made after signing is still unsaved work, so closing asks first.
    await click('Close and discard');
    expect(await closed).toBe(true);
  });

  // The raw editor appears by itself for a text cut off in the middle, and goes away once the text
  // parses.
  it('shows a text that does not parse, with the reason, until it does', async () => {
    await open('{ "name": ');
    expect(text()).toContain('The manifest cannot be read as it stands.');
    await type('Manifest JSON', '{ "name": "Mended" }');
    expect(text()).toContain('Mended');
    expect(document.querySelector('[aria-label="Manifest JSON"]')).toBeNull();
  });
});
