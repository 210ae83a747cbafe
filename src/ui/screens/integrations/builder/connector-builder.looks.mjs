/**
 * Supplies sample data and page steps that bring the connector builder into the states to be
 * looked at. Each entry of `looks` pairs answers for the app's channels with an optional `act`
 * that presses its way to the state. Most of them first draft a connector from a web address,
 * which the answers meet with a generated manifest whatever the address is. Its actions repeat
 * four kinds in turn, so action 5 is another "Create an order" with the id "action-5".
 */
const operation = (index) => {
  const method = ['GET', 'POST', 'DELETE', 'GET'][index % 4];
  return {
    id: `action-${index}`,
    name: ['List orders', 'Create an order', 'Cancel an order', 'Read the invoice of an order'][
      index % 4
    ],
    description: index % 3 ? 'Those of the last days, the newest first.' : '',
    method,
    path: ['/orders', '/orders', '/orders/{{ input.id }}', '/orders/{{ input.id }}/invoice'][
      index % 4
    ],
    query: method === 'GET' ? [{ key: 'state', value: '{{ input.state }}' }] : [],
    headers: [],
    bodyTemplate: method === 'POST' ? '{ "customer": "{{ input.customer }}" }' : '',
  };
};
/**
 * Returns text, as the builder takes a manifest as JSON text. Sign-in, lifecycle and advisories
 * are filled in so that their blocks have something to show; there is no webhook, which leaves the
 * trigger to be added.
 */
const manifest = (actions) =>
  JSON.stringify({
    manifestVersion: 1,
    id: 'com.acme.shop',
    version: '1.2.0',
    name: 'Acme shop',
    publisher: { name: 'Acme Trading' },
    category: 'Sales',
    description: 'Orders, invoices and returns of the shop.',
    baseUrl: 'https://api.acme.example/v1',
    permissions: { hosts: ['api.acme.example'], methods: ['GET', 'POST', 'DELETE'] },
    auth: {
      type: 'oauth2',
      oauth2: {
        authorizationUrl: 'https://accounts.acme.example/authorize',
        tokenUrl: 'https://accounts.acme.example/token',
        clientId: 'orvane',
        scopes: ['orders.read', 'orders.write'],
      },
    },
    lifecycle: { status: 'deprecated', message: 'Move to Acme shop 2 before April.' },
    advisories: [
      {
        id: 'CVE-2027-1234',
        severity: 'high',
        affectedVersions: ['1.0.0', '1.1.0'],
        fixedVersion: '1.2.0',
        summary: 'Cancelled orders could be read by everybody.',
      },
    ],
    operations: Array.from({ length: actions }, (_, index) => operation(index)),
  });
/**
 * `remediation` is left out altogether when it is not given, rather than set to undefined.
 */
const check = (id, category, status, title, message, remediation) => ({
  id,
  category,
  status,
  title,
  message,
  ...(remediation && { remediation }),
});
/**
 * `summary` is written by hand and has to agree with `checks`: two passes, two warnings, no
 * failure.
 */
const report = {
  digest: 'a'.repeat(64),
  certifiedAt: '2027-03-04T08:00:00.000Z',
  manifest: { id: 'com.acme.shop', version: '1.2.0', name: 'Acme shop', publisher: 'Acme Trading' },
  certifiable: true,
  summary: { passed: 2, warnings: 2, failed: 0 },
  checks: [
    check('schema', 'manifest', 'pass', 'Manifest contract', 'All fields are valid.'),
    check(
      'remote-writes',
      'permissions',
      'warning',
      'Remote write access',
      '2 actions can change remote data.',
      'Say in their descriptions what they change.',
    ),
    check('auth', 'security', 'pass', 'Credential boundary', 'No action carries a credential.'),
    check(
      'publisher-signature',
      'security',
      'warning',
      'Publisher signature',
      'Manifest is valid but unsigned. Sign it before distribution.',
    ),
  ],
  permissionDiff: {
    risk: 'expanded',
    addedHosts: ['files.acme.example'],
    removedHosts: [],
    addedMethods: ['DELETE'],
    removedMethods: [],
    addedOperations: ['cancel-order'],
    removedOperations: [],
    changedOperations: ['list-orders'],
    authChanged: false,
    remoteWriteAccessAdded: false,
    webhookTriggerChanged: false,
  },
  publisherKeyFingerprint: null,
};
/**
 * The default of 4 gives one action of each kind; 100 gives 25 of each.
 */
const answers = (actions = 4) => ({
  'integrations:list': () => [],
  'integrations:connector-provenance-list': () => [],
  'integrations:categories:list': () => [],
  'dataSources:list': () => [],
  'connectors:usages': () => ({}),
  'integrations:draft-connector-from-openapi': () => ({ manifestText: manifest(actions) }),
  'integrations:certify-connector': () => report,
  'integrations:connector-key-status': () => ({
    publisher: 'Acme Trading',
    keyId: 'local-release',
    exists: true,
    fingerprint: 'b'.repeat(64),
  }),
});
/**
 * The name must match in full, so "Fetch" does not find "Fetch from a URL". The first match is
 * taken if several buttons share a name.
 */
const press = (page, name) => page.getByRole('button', { name, exact: true }).first().click();
/**
 * Waits for the heading before going on, because the draft arrives asynchronously. "Acme shop"
 * must stay the same as the name in `manifest`, or the wait never succeeds.
 */
const draft = async (page) => {
  await press(page, 'Paste or URL');
  await page.getByLabel('Fetch from a URL').fill('https://api.acme.example/openapi.json');
  await press(page, 'Fetch');
  await page.getByRole('heading', { name: 'Acme shop' }).waitFor();
  await press(page, 'Dismiss');
};
/**
 * Returns a function, so that the entries below can name a button without having a page yet.
 */
const then = (label) => async (page) => {
  await draft(page);
  await press(page, label);
};

export const address = '/integrations?open=builder';

/**
 * The labels contain sample data: "Edit List orders" needs the name of action 0, and "Edit
 * CVE-2027-1234" the id of the advisory. Rename them together.
 */
export const looks = {
  blank: { answers: answers() },
  source: { answers: answers(), act: (page) => press(page, 'Paste or URL') },
  certified: { answers: answers(), act: then('Run certification') },
  many: { answers: answers(100), act: draft },
  details: { answers: answers(), act: then('Edit details') },
  'sign-in': { answers: answers(), act: then('Change sign-in') },
  action: { answers: answers(), act: then('Edit List orders') },
  trigger: { answers: answers(), act: then('Add a trigger') },
  advisory: { answers: answers(), act: then('Edit CVE-2027-1234') },
  json: {
    answers: answers(),
    // The trailing comma makes the text invalid JSON, which shows the editor with a manifest that
    // cannot be read.
    act: async (page) => {
      await then('Edit manifest JSON (advanced)')(page);
      await page.getByLabel('Manifest JSON').fill('{ "name": "Acme", }');
    },
  },
};
