/*
 * Saves, shows, copies and removes connectors through the service on a temporary database, and
 * looks at raw rows where the stored form matters. Most tests save one sample connector and then a
 * changed version of it, to see what becomes of its credential, its typed-in keys, its browser
 * sign-in and its publisher's lock. The others check which input is refused, and that a refusal
 * changes nothing.
 */
import { expect, test, vi } from 'vitest';

import { getRawDb } from '../../database/client';
import { useTemporaryDatabase } from '../../database/database.fixture';
import { apiIntegrationRepo } from '../../database/repos/api-integration-repo';
import { workflowRepo } from '../../database/repos/workflow-repo';
import * as receipts from '../../records/installation-receipts';
import { apiIntegrationService as service } from '../api-integration-service';
import { connectorProvenanceService } from '../connector-provenance-service';
import { managedOAuthService } from '../managed-oauth-service';
import type { ApiIntegrationChange } from './integration-change';

useTemporaryDatabase();

const MAIL: ApiIntegrationChange = {
  id: 'AI1',
  name: 'Mail',
  baseUrl: 'https://api.example/v1',
  authType: 'bearer',
  authValue: 'token',
  endpoints: [{ id: 'list', name: 'List', method: 'GET', path: 'mails' }],
};
/**
 * The sample as an editor sends it when no credential was typed. Saved over the sample, it must
 * leave the stored token alone.
 */
const { authValue: _, ...UNCHANGED } = MAIL;
const credential = () => service.get('AI1')?.authValue;

// Each change is saved over the sample. Another path on the same host keeps the token, while
// another host, port or way to sign in drops it. Clearing wins over a new value given in the same
// save.
test.each<[kept: string | null, change: Partial<ApiIntegrationChange>]>([
  ['token', { baseUrl: 'https://api.example/v2' }],
  ['new', { authValue: ' new ', baseUrl: 'https://other.example' }],
  // A stranger's manifest could otherwise collect the keys of a connector that has its id.
  [null, { baseUrl: 'https://other.example' }],
  [null, { baseUrl: 'https://api.example:8443/v1' }],
  [null, { authType: 'api-key' }],
  [null, { clearCredential: true, authValue: 'new' }],
])('leaves the credential %j after %j', (kept, change) => {
  service.upsert(MAIL);
  service.upsert({ ...UNCHANGED, ...change });
  expect(credential()).toBe(kept);
  expect(service.getForRenderer('AI1')).toMatchObject({
    authValue: null,
    hasCredential: kept !== null,
  });
});

test.each([
  ['a save', () => service.upsert({ ...UNCHANGED, clearCredential: true })],
  ['an empty credential', () => service.setCredential({ id: 'AI1', authValue: '' })],
])('%s also removes a credential that cannot be read', (_what, clear) => {
  service.upsert(MAIL);
  // Written straight into the row, past the service, so that a credential is stored which cannot
  // be read.
  const token = Buffer.alloc(40, 'made with another key').toString('base64');
  getRawDb().prepare('UPDATE api_integrations SET auth_value = ?').run(token);
  // An ordinary save must not erase the unreadable value. That takes one of the two explicit ways
  // to clear it.
  service.upsert(UNCHANGED);
  expect(apiIntegrationRepo.hasUnreadCredential('AI1')).toBe(true);
  clear();
  expect(apiIntegrationRepo.hasUnreadCredential('AI1')).toBe(false);
});

test('keys typed in as headers are sealed, and windows see dots that a save keeps', () => {
  const headers = [
    { key: 'X-Api-Key', value: 'hunter2' },
    { key: 'Authorization', value: '{{ secrets.SHOP }}' },
    { key: 'Accept', value: 'text/html' },
  ];
  const endpoints = MAIL.endpoints.map((endpoint) => ({
    ...endpoint,
    params: [{ key: 'token', value: 'hunter3' }],
  }));
  service.upsert({ ...MAIL, headers, endpoints });
  const row = () => JSON.stringify(getRawDb().prepare('SELECT * FROM api_integrations').get());
  // Both keys begin with "hunter", so one search covers the header and the endpoint parameter.
  expect(row()).not.toContain('hunter');
  const shown = service.getForRenderer('AI1');
  expect(JSON.stringify(shown)).not.toContain('hunter');
  // Just the first is hidden: a reference to a secret is not the secret itself, and Accept holds
  // no key.
  expect(shown?.headers.map(({ value }) => value)).toEqual([
    '••••••••',
    '{{ secrets.SHOP }}',
    'text/html',
  ]);

  const [endpoint] = shown?.endpoints ?? [];
  // Sends the dots back as the editor would, along with a new path. The stored values must return
  // in their place although the endpoint was edited.
  const edited = { ...MAIL, ...shown, endpoints: [{ ...endpoint!, path: '/mails/new' }] };
  service.upsert(edited);
  expect(service.get('AI1')).toMatchObject({
    headers,
    endpoints: [{ path: '/mails/new', params: [{ value: 'hunter3' }] }],
  });
  // The hidden values belong to the old address, so the save asks for them again instead of
  // storing dots or sending the keys elsewhere.
  const moved = { ...edited, baseUrl: 'https://other.example' };
  expect(() => service.upsert(moved)).toThrow('Enter the value of "X-Api-Key" again.');

  // As they were stored earlier.
  getRawDb().prepare('UPDATE api_integrations SET headers_json = ?').run(JSON.stringify(headers));
  // Headers that lie in the row as plain text are still read as they are.
  expect(service.get('AI1')?.headers).toEqual(headers);
});

test('a browser sign-in ends with another address, and with another way to sign in', () => {
  const client = {
    authorizationUrl: 'https://accounts.example/',
    tokenUrl: 'https://accounts.example/token',
    clientId: 'orvane',
    clientSecret: 'hush',
    scopes: [],
  };
  service.upsert({ ...UNCHANGED, authType: 'oauth2' });
  managedOAuthService.configure('AI1', client);
  service.upsert({ ...UNCHANGED, authType: 'oauth2', baseUrl: 'https://other.example' });
  // A move keeps the client's settings but drops its secret. Changing to another way to sign in,
  // as below, removes the whole configuration.
  expect(managedOAuthService.status('AI1').config).toMatchObject({ hasClientSecret: false });
  service.upsert(MAIL);
  expect(managedOAuthService.status('AI1').configured).toBe(false);
});

test('only a login makes the header of a login', () => {
  // The leading space shows that a header name is trimmed before it is compared.
  const login = { key: ' Authorization', value: 'x' };
  const basic = { ...MAIL, authType: 'basic', headers: [login] } as const;
  // The sample's credential, "token", has no colon and therefore no password part.
  expect(() => service.upsert(basic)).toThrow('Enter the Basic Auth password.');
  const endpoints = MAIL.endpoints.map((endpoint) => ({ ...endpoint, headers: [login] }));
  // The first colon ends the username, so the password here is "a:b". A credential that begins
  // with a colon has no username and is refused below.
  const saved = service.upsert({ ...basic, authValue: 'ada:a:b', endpoints });
  expect(saved).toMatchObject({ headers: [], endpoints: [{ path: '/mails', headers: [] }] });
  expect(() => service.setCredential({ id: 'AI1', authValue: ':b' })).toThrow('username');
  expect(service.setCredential({ id: 'AI1', authValue: ' ' }).hasCredential).toBe(false);
});

test.each<[string, Partial<ApiIntegrationChange>]>([
  ['Integration name is required.', { name: ' ' }],
  ['Base URL must use http or https.', { baseUrl: 'ftp://a.example' }],
  ['not a complete address', { baseUrl: '/api' }],
  ['link-local', { baseUrl: 'http://169.254.169.254' }],
  ['Add at least one endpoint', { endpoints: [] }],
])('refuses with "%s"', (reason, change) => {
  expect(() => service.upsert({ ...MAIL, ...change })).toThrow(reason);
  // The checks come before the write, so a refused connector leaves no row behind.
  expect(service.list()).toEqual([]);
});

test('what a publisher locked changes with the publisher only', () => {
  service.upsert(MAIL);
  vi.spyOn(receipts, 'installationReceiptForResource').mockReturnValue({
    allowFork: false,
    updateBlocked: false,
  });
  // The category and a slash at the end of the address do not count as changes to what is locked,
  // but the name does.
  service.upsert({ ...UNCHANGED, category: 'Work', baseUrl: `${MAIL.baseUrl}/` });
  expect(() => service.upsert({ ...UNCHANGED, name: 'Post' })).toThrow('editing disabled');
  service.setCredential({ id: 'AI1', authValue: 'mine' });
  // An install passes the lock, and the user's own credential survives it because address and
  // sign-in type are the same.
  expect(service.upsert({ ...UNCHANGED, name: 'Post' }, { isInstall: true })).toMatchObject({
    name: 'Post',
    authValue: 'mine',
  });
  // Without this the mocked receipt would also answer in the tests that follow.
  vi.restoreAllMocks();
});

test('a connector stays while something uses it', () => {
  service.upsert(MAIL);
  const copy = service.duplicate('AI1');
  expect(copy).toMatchObject({ name: 'Mail Copy', authValue: 'token' });
  const save = (name: string, inputs: object) =>
    workflowRepo.upsert(name, name, '1', true, JSON.stringify({ steps: [{ inputs }] }));
  // This workflow holds the id under a different input, which does not count as a use, so it is
  // missing from the message below.
  save('Other', { integrationId: 'AI1', sourceMode: 'manual' });
  service.remove(copy.id);
  connectorProvenanceService.record({
    integrationId: 'AI1',
    connectorId: 'org.mail',
    version: '1.0.0',
    publisherKeyFingerprint: null,
    sourceKind: 'manifest',
    registryId: null,
    manifestText: '',
  });
  // The three workflows name the connector in three ways: by its id, by its name in other letter
  // case, and by the connector id from its provenance record.
  save('A', { connectorId: 'AI1' });
  save('B', { connectorId: 'MAIL' });
  save('C', { connectorId: 'org.mail' });
  expect(() => service.remove('AI1')).toThrow(
    'The connector "Mail" is still used by 3 workflows ("A", "B", "C").',
  );
  expect(service.list()).toHaveLength(1);
});
