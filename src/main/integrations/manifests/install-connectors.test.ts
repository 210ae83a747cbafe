/*
 * Tests the way of connectors from signing to installed APIs against a real temporary database,
 * with the services working together rather than mocked. Helpers build signed manifests and
 * registries, and play the caller who reviews first and passes digest and fingerprint on to the
 * installation. The cases cover updates that keep the user's changes, refused installations, keys,
 * export and whole registries. Since the services share the database, the order of steps within a
 * test matters.
 */
import { generateKeyPairSync, sign } from 'node:crypto';
import { readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';

import { expect, onTestFinished, test } from 'vitest';

import { connectorManifestSchema } from '#shared/connectors/manifest/connector-manifest';
import { minimalManifest } from '#shared/connectors/manifest/manifest.fixture';

import { installDesktop } from '../../../desktop/desktop';
import { createFakeDesktop } from '../../../desktop/fake-desktop';
import { sha256 } from '../../core/crypto';
import { useTemporaryDatabase } from '../../database/database.fixture';
import { settingsRepo } from '../../database/repos/settings-repo';
import { apiIntegrationService } from '../api-integration-service';
import { connectorProvenanceService as provenance } from '../connector-provenance-service';
import { connectorCertificationService as certification } from './connector-certification-service';
import { connectorRegistryService as registries } from './connector-registry-service';
import { connectorSdkService as sdk } from './connector-sdk-service';
import { connectorWebhookTemplateService as templates } from './connector-webhook-template-service';
import { signingPayload } from './signatures';

const folder = useTemporaryDatabase();

/**
 * Leaves out the description and the encoding of the signature; the stored template below shows
 * them filled in as '' and 'hex'.
 */
const TRIGGER = {
  id: 'paid',
  name: 'Paid',
  payloadPaths: { text: 'order.note' },
  signature: { headerName: 'X-Signature' },
};
const SHOP = { ...minimalManifest, auth: { type: 'bearer' }, webhookTrigger: TRIGGER };

/**
 * The null stands for no earlier manifest to compare with. Signing twice under one key id uses the
 * same key, so a second version can be recognised as the same publisher's.
 */
const signed = (manifest: object = SHOP, keyId = 'main') =>
  certification.sign(JSON.stringify(manifest), null, keyId).manifestText;

function install(text: string, trustPublisher = true) {
  const { digest, publisherKeyFingerprint } = sdk.review(text);
  // The digest goes in upper case on purpose, to show that its case doesn't matter.
  return sdk.install(text, {
    expectedDigest: digest.toUpperCase(),
    expectedPublisherFingerprint: publisherKeyFingerprint,
    trustPublisher,
  });
}

// Follows one connector through its life: first installation, update, takeover by an unsigned
// manifest of the same id, removal and fresh installation.
test('installs what was signed, and later versions in its place', () => {
  const text = signed();
  // The signature is valid, yet 'untrusted': nobody has accepted this key so far. The installation
  // below does.
  expect(sdk.review(text)).toMatchObject({
    signatureStatus: 'untrusted',
    certificationStatus: 'pass',
    declaresWebhookTrigger: true,
    installedMatches: [],
  });
  const { id } = install(text);
  apiIntegrationService.setCredential({ id, authValue: 'token' });

  // The same id shows an update in place. The address hasn't changed, so the token stays.
  expect(install(signed({ ...SHOP, version: '1.10.0' })).id).toBe(id);
  expect(apiIntegrationService.get(id)?.authValue).toBe('token');
  // Reviews the older text again: its key is trusted by now, and the match names the version
  // installed, 1.10.0, not the one under review.
  expect(sdk.review(text)).toMatchObject({
    signatureStatus: 'trusted',
    installedMatches: [{ integrationId: id, integrationName: 'Shop', installedVersion: '1.10.0' }],
  });
  expect(provenance.statusList()).toMatchObject([
    { connectorId: SHOP.id, sourceKind: 'manifest', currentCertificationStatus: 'pass' },
  ]);
  expect(provenance.publishable(id)).toMatchObject({ publishable: true, name: 'Shop' });
  // Both the connector and its trigger have an id and a name, so the connector's are stored under
  // longer names and "name" is the trigger's.
  expect(templates.list()).toEqual([
    {
      connectorId: SHOP.id,
      connectorName: 'Shop',
      version: '1.10.0',
      webhookTriggerId: 'paid',
      name: 'Paid',
      description: '',
      payloadPaths: { text: 'order.note' },
      signature: { headerName: 'X-Signature', encoding: 'hex' },
    },
  ]);

  // A stranger's connector of the same id gets no key of the shop's.
  const moved = {
    baseUrl: 'https://evil.example',
    permissions: { hosts: ['evil.example'], methods: ['GET'] },
  };
  // Unsigned and with another address. JSON.stringify drops the undefined trigger, so this version
  // knows nothing of deliveries and the stored template has to go.
  install(JSON.stringify({ ...SHOP, ...moved, webhookTrigger: undefined }));
  expect(apiIntegrationService.get(id)).toMatchObject({ baseUrl: moved.baseUrl, authValue: null });
  expect(templates.list()).toEqual([]);

  // Removal takes the provenance along; without that, the next installation would look for an API
  // that is gone instead of making a new one.
  apiIntegrationService.remove(id);
  expect(provenance.list()).toEqual([]);
  expect(install(text).id).not.toBe(id);
});

test('an update keeps what the user has added, and takes no key to another address', () => {
  const list = minimalManifest.operations[0]!;
  const gone = { ...list, id: 'gone', name: 'Gone' };
  const { id } = install(JSON.stringify({ ...SHOP, operations: [list, gone] }));
  const installed = apiIntegrationService.get(id)!;
  const own = { id: 'own', name: 'Own', method: 'GET' as const, path: '/own' };
  // The user renames the API, adds a header and an operation, and rewrites the description of both
  // operations that were installed.
  apiIntegrationService.upsert({
    ...installed,
    name: 'Our shop',
    headers: [{ key: 'X-Tenant', value: '7' }],
    endpoints: [
      ...installed.endpoints.map((endpoint) => ({ ...endpoint, description: 'Ours' })),
      { ...own, headers: [{ key: 'X-Own', value: '8' }] },
    ],
  });

  // The new version renames one operation and no longer has "gone".
  install(JSON.stringify({ ...SHOP, version: '1.3.0', operations: [{ ...list, name: 'New' }] }));
  // What the user changed stays, and what they left alone follows the update: the operation is
  // called 'New' but described as 'Ours'. toMatchObject compares the length of arrays, so two
  // endpoints also prove that "gone" was dropped despite its edited description.
  expect(apiIntegrationService.get(id)).toMatchObject({
    name: 'Our shop',
    description: expect.stringContaining('v1.3.0') as string,
    headers: [{ key: 'X-Tenant', value: '7' }],
    endpoints: [
      { name: 'New', description: 'Ours' },
      { id: 'own', headers: [{ key: 'X-Own', value: '8' }] },
    ],
  });

  const hosts = { hosts: ['new.example'], methods: ['GET'] };
  // Only the address moves now. The values "7" and "8" might be secrets meant for the old host, so
  // both headers must go, while the user's operation stays.
  install(JSON.stringify({ ...SHOP, baseUrl: 'https://new.example', permissions: hosts }));
  expect(apiIntegrationService.get(id)).toMatchObject({
    baseUrl: 'https://new.example',
    headers: [],
    endpoints: [{}, { id: 'own', headers: [] }],
  });
});

test('an update brings back nothing that the user removed, and keeps how the user signs in', () => {
  const [list] = minimalManifest.operations;
  const query = ['page', 'debug'].map((key) => ({ key, value: '1' }));
  const operations = [
    { ...list, query },
    { ...list, id: 'other' },
  ];
  const manifest = { ...minimalManifest, operations };
  const { id } = install(JSON.stringify(manifest));
  const installed = apiIntegrationService.get(id)!;
  const [first] = installed.endpoints;
  // The user signs in differently, drops the parameter "debug" by keeping only the first of two,
  // and removes the operation "other".
  apiIntegrationService.upsert({
    ...installed,
    authType: 'api-key',
    authHeader: 'X-Proxy-Key',
    authValue: 'mine',
    allowInsecureTls: true,
    endpoints: [{ ...first!, params: first!.params!.slice(0, 1) }],
  });

  const added = { ...list, id: 'new' };
  // Offers all of it again, with one operation that is really new. Only that one may appear:
  // "debug" and "other" were in the installed version, so their absence is the user's doing.
  install(JSON.stringify({ ...manifest, version: '1.3.0', operations: [...operations, added] }));
  expect(apiIntegrationService.get(id)).toMatchObject({
    authType: 'api-key',
    authHeader: 'X-Proxy-Key',
    authValue: 'mine',
    allowInsecureTls: true,
    endpoints: [{ id: first!.id, params: [{ key: 'page' }] }, { id: 'new' }],
  });
});

test('what a connector knew of deliveries goes with its last imported API', () => {
  const { id } = install(signed());
  // Gives the connector a second imported API by provenance alone. The template belongs to the
  // connector, so it has to outlive the first removal and go with the second.
  provenance.record({ ...provenance.get(id)!, integrationId: 'second' });
  apiIntegrationService.remove(id);
  expect(templates.list()).toHaveLength(1);
  provenance.remove('second');
  expect(templates.list()).toEqual([]);
});

// Each text comes from a function, so that signing happens within the test and not while the table
// is built. The last case shows that bytes are counted: "ä" takes two, so 262,145 of them make
// 524,290 bytes, two more than 512 × 1024 = 524,288.
test.each<[reason: string, text: () => string, review?: object]>([
  [
    'Connector manifest changed after capability review.',
    signed,
    { expectedDigest: sha256(`${JSON.stringify(SHOP)} `) },
  ],
  [
    'Connector publisher identity changed after review.',
    signed,
    { expectedPublisherFingerprint: null },
  ],
  [
    'Connector publisher signature is invalid or the manifest was modified after signing.',
    () => signed().replace('Lists the items', 'Lists the item'),
  ],
  [
    'Connector is blocked by certification: Connector revoked.',
    () => JSON.stringify({ ...SHOP, lifecycle: { status: 'revoked' } }),
  ],
  ['Connector manifest must be valid JSON.', () => 'id: shop'],
  ['Connector manifest exceeds the 512 KB limit.', () => 'ä'.repeat(262_145)],
])('refuses an installation: %s', (reason, text, review) => {
  const { publisherKeyFingerprint } = sdk.review(signed());
  const written = text();
  // By default digest and fingerprint fit, and the row's own values, spread last, override them.
  // So each refusal has the cause that its row names.
  expect(() =>
    sdk.install(written, {
      expectedDigest: sha256(written),
      expectedPublisherFingerprint: publisherKeyFingerprint,
      ...review,
    }),
  ).toThrow(reason);
  // A refused installation must leave nothing behind.
  expect(apiIntegrationService.list()).toEqual([]);
});

test('signs with a key of its own for each name, and keeps one that cannot be read', () => {
  // The blanks around the key id are dropped: the status below is found under "main".
  const first = certification.sign(JSON.stringify(SHOP), null, ' main ');
  expect(first.report).toMatchObject({ certifiable: true, summary: { warnings: 0, failed: 0 } });
  expect(certification.keyStatus('Example', 'main')).toMatchObject({
    exists: true,
    fingerprint: first.publisherKeyFingerprint,
  });
  // Compared with an earlier manifest of the same version, which gives a warning and not a
  // failure. The other key id leads to another key.
  const again = certification.sign(first.manifestText, JSON.stringify(SHOP), 'other');
  expect(again.publisherKeyFingerprint).not.toBe(first.publisherKeyFingerprint);
  expect(again.report.checks).toContainEqual(
    expect.objectContaining({ id: 'version-progression', status: 'warning' }),
  );

  // Two keys are stored by now, for "main" and "other"; the first one found has to be that of
  // "main" for the checks below.
  const [key = ''] = Object.keys(settingsRepo.all()).filter((name) =>
    name.includes('publisher-key'),
  );
  settingsRepo.set(key, 'damaged');
  expect(certification.keyStatus('Example', 'main').exists).toBe(false);
  // A damaged key makes signing fail instead of being replaced unnoticed, since a new key would
  // give the publisher a new identity. The stored value stays as it was.
  expect(() => signed()).toThrow('nothing was signed');
  expect(settingsRepo.get(key)).toBe('damaged');
});

// Versions are compared by number: as text, "1.10.0" would come before "1.2.0".
test.each([
  ['1.10.0', '1.2.0', 'pass'],
  ['1.2.0', '1.10.0', 'fail'],
])('compares %s with %s: %s', (version, earlier, status) => {
  const { checks, permissionDiff } = certification.certify(
    JSON.stringify({ ...SHOP, version }),
    JSON.stringify({ ...SHOP, version: earlier }),
  );
  expect(checks).toContainEqual(expect.objectContaining({ id: 'version-progression', status }));
  expect(permissionDiff?.risk).toBe('none');
});

test('exports a signed connector as it is, for its owner alone', async () => {
  const desktop = createFakeDesktop();
  installDesktop(desktop);
  // Takes the fake desktop away again even if the test fails, so that it can't reach into others.
  onTestFinished(() => installDesktop(undefined));
  const text = signed();
  const unsigned = JSON.stringify(SHOP);
  const { exportPackage } = certification;
  // Three ways to end without a file: an unsigned manifest, a text that no longer fits its digest,
  // and a save dialog without an answer, which gives null and no error.
  await expect(exportPackage(unsigned, sha256(unsigned))).rejects.toThrow('publisher-signed');
  await expect(exportPackage(`${text} `, sha256(text))).rejects.toThrow('changed before export');
  expect(await exportPackage(text, sha256(text))).toBeNull();
  desktop.dialogs.answerSave = ({ proposedPath = '' }) => join(folder, proposedPath);
  const path = join(folder, 'com.example.shop-1.2.0.orvane-connector.json');
  expect(await exportPackage(text, sha256(text))).toEqual({ path });
  expect(readFileSync(path, 'utf8')).toBe(text);
  // Masks the rights of group and others: 0o600 & 0o077 is 0, whereas 0o644 would leave 0o044.
  expect(statSync(path).mode & 0o077).toBe(0);
});

/**
 * Signs registries only; the connectors in them are signed with keys that the certification
 * service keeps.
 */
const { privateKey, publicKey } = generateKeyPairSync('ed25519');

/** A registry as its publisher signs it. */
function registryOf(...connectors: object[]): string {
  // Manifests are parsed before signing because the reader verifies the parsed form. Defaults
  // filled in only afterwards would change the signed content.
  const content = {
    registryVersion: 1,
    id: 'com.example.all',
    name: 'All',
    publisher: { name: 'Example' },
    generatedAt: '2027-01-01T00:00:00+01:00',
    connectors: connectors.map((one) => connectorManifestSchema.parse(one)),
  };
  // Ed25519 has its hash built in, so no algorithm is named. The signature joins the content only
  // after this, as it can't cover itself.
  const value = sign(null, signingPayload(content), privateKey).toString('base64');
  const key = String(publicKey.export({ type: 'spki', format: 'pem' }));
  const signature = { algorithm: 'ed25519', keyId: 'main', publicKey: key, value };
  return JSON.stringify({ ...content, signature });
}

function installAll(text: string) {
  const { digest, registryKeyFingerprint } = registries.review(text);
  return registries.install(text, {
    expectedDigest: digest,
    expectedRegistryFingerprint: registryKeyFingerprint,
    trustRegistry: true,
  });
}

test('installs all connectors of a registry', () => {
  const shop = JSON.parse(signed()) as object;
  const bank = JSON.parse(signed({ ...minimalManifest, id: 'com.example.bank' })) as object;
  // Both connectors use one host and have one operation each, so the review lists a single host
  // and counts 1 + 1 = 2 operations.
  const text = registryOf(shop, bank);
  expect(registries.review(text)).toMatchObject({
    signatureStatus: 'untrusted',
    connectorCount: 2,
    operationCount: 2,
    networkHosts: ['API.example.com'],
    allConnectorsSigned: true,
    allConnectorsCertifiable: true,
  });
  const installed = installAll(text);
  // A second installation gives the same ids in the same order: it updates both APIs and
  // duplicates none.
  expect(installAll(text).map(({ id }) => id)).toEqual(installed.map(({ id }) => id));
  expect(registries.review(text).signatureStatus).toBe('trusted');
  expect(provenance.statusList()).toMatchObject([
    { connectorId: SHOP.id, sourceKind: 'registry', registryId: 'com.example.all' },
    { connectorId: 'com.example.bank', currentCertificationStatus: 'pass' },
  ]);

  // The changed name is still valid JSON of the right shape, so only the signature can give it
  // away.
  expect(() => registries.review(text.replace('"All"', '"Al"'))).toThrow(
    'Connector registry signature is invalid or the registry was modified after signing.',
  );
  // The registry itself is signed properly; it is refused because its only connector isn't.
  expect(() => installAll(registryOf(minimalManifest))).toThrow('to carry a valid publisher');
  // The schema finds the duplicate, so already the review fails and not just the installation.
  expect(() => registries.review(registryOf(shop, shop))).toThrow(
    'Duplicate connector identity: com.example.shop@1.2.0.',
  );
});
