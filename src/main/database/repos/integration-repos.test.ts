/*
 * Checks how MCP servers and API integrations are saved, above all that their secrets reach the
 * disk only encrypted. Each save goes through a repo and is then looked at in up to three ways: as
 * the repo reads it back, as the raw column holds it, and as a search through the bytes of the
 * data folder. Raw SQL puts in values that the repos would not write themselves, such as plain
 * text, broken JSON or text made with another key. The tests count on empty tables at their start,
 * since they reuse the id 'a' and compare whole lists.
 */
import { readdirSync, readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';

import { expect, test } from 'vitest';

import type { McpServerConfig } from '#shared/records/mcp-server';

import { closeDatabase, getRawDb } from '../client';
import { useTemporaryDatabase } from '../database.fixture';
import { apiIntegrationRepo } from './api-integration-repo';
import { mcpRepo } from './mcp-repo';

const folder = useTemporaryDatabase();

const SERVER: McpServerConfig = {
  id: 'a',
  name: 'Files',
  enabled: true,
  transport: 'stdio',
  command: 'files',
  arguments: ['--all'],
  environmentVariables: { API_TOKEN: 'a-secret-value' },
  endpointUrl: null,
  oauthClientId: null,
  oauthScopes: [],
  allowedTools: ['read'],
  allowedEnvironments: [],
  durableTasksEnabled: false,
};

/** The files of the data folder that hold the text. */
const filesWith = (text: string) =>
  readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .map((name) => join(folder, name))
    .filter((path) => statSync(path).isFile() && readFileSync(path).includes(text));

/** As the first row of the table has it. */
const storedValue = (column: string, table: string) =>
  getRawDb().prepare(`SELECT ${column} AS value FROM ${table}`).get()?.['value'];

test('the variables of an MCP server are read back, but no file holds them', () => {
  mcpRepo.upsert(SERVER);
  expect(mcpRepo.list()).toEqual([SERVER]);
  // Finding an argument that is stored openly proves that the search sees saved rows. Without it,
  // the empty result for the secret would say nothing.
  expect(filesWith('--all')).not.toEqual([]);
  expect(filesWith('a-secret-value')).toEqual([]);
  mcpRepo.remove('a');
  expect(mcpRepo.list()).toEqual([]);
});

test('variables of an earlier version are still read, and gone from the file once saved', () => {
  // Many pages, so that later writes do not happen to cover them all.
  const environmentVariables = { API_TOKENS: 'a-secret-value '.repeat(10_000) };
  // Goes around the repo to store 150,000 characters of variables as plain JSON, and arguments
  // that do not parse and must read as an empty list.
  getRawDb()
    .prepare(
      `INSERT INTO mcp_servers (id, name, command, arguments, environment_variables)
       VALUES ('a', 'Old', 'run', '{', ?)`,
    )
    .run(JSON.stringify(environmentVariables));
  // Moves the row from the write-ahead log into the database file, so that the plain text lies
  // there before the save has to get rid of it.
  getRawDb().pragma('wal_checkpoint(TRUNCATE)');
  const [server] = mcpRepo.list();
  expect(server).toMatchObject({ name: 'Old', arguments: [], environmentVariables });

  mcpRepo.upsert({ ...server!, environmentVariables: {} });
  closeDatabase();
  expect(filesWith('a-secret-value')).toEqual([]);
});

test('what cannot be read now is missing, but a save leaves it for when its key comes back', () => {
  // Valid base64 of 40 bytes that the present key cannot decrypt.
  const token = Buffer.alloc(40, 'made with another key').toString('base64');
  mcpRepo.upsert(SERVER);
  getRawDb().prepare('UPDATE mcp_servers SET environment_variables = ?').run(token);
  const [server] = mcpRepo.list();
  expect(server).toEqual({ ...SERVER, environmentVariables: {} });
  // The variables are empty here because they could not be read, not because someone cleared them.
  // The repo must tell the two apart and keep the stored text.
  mcpRepo.upsert({ ...server!, enabled: false });
  expect(storedValue('environment_variables', 'mcp_servers')).toBe(token);
  // Variables that are given do replace the unreadable ones.
  mcpRepo.upsert(SERVER);
  expect(mcpRepo.list()).toEqual([SERVER]);

  const api = apiIntegrationRepo.upsert({ name: 'A', baseUrl: '', authValue: 'x' });
  getRawDb().prepare('UPDATE api_integrations SET auth_value = ?').run(token);
  const unread = apiIntegrationRepo.get(api.id)!;
  expect(unread.authValue).toBeNull();
  apiIntegrationRepo.upsert(unread);
  expect(storedValue('auth_value', 'api_integrations')).toBe(token);
  // An unreadable credential is kept only while the base URL stays the same: with another address
  // the column becomes null.
  apiIntegrationRepo.upsert({ ...unread, baseUrl: 'https://other.test' });
  expect(storedValue('auth_value', 'api_integrations')).toBeNull();
});

test('an API is stored trimmed, with its credential encrypted', () => {
  // The blank header name must become null and the empty category 'General', while the other texts
  // only lose their outer spaces.
  const stored = apiIntegrationRepo.upsert({
    name: ' Shop ',
    baseUrl: ' https://shop.test ',
    category: '',
    authType: 'bearer',
    authHeader: ' ',
    authValue: ' a-secret-value ',
    allowInsecureTls: true,
    headers: [{ key: 'X-Team', value: 'one' }],
    endpoints: [{ id: 'e', name: 'List', method: 'GET', path: '/orders' }],
  });

  expect(stored).toEqual({
    id: expect.stringMatching(/^AI\d{12}$/),
    name: 'Shop',
    category: 'General',
    description: '',
    baseUrl: 'https://shop.test',
    enabled: true,
    authType: 'bearer',
    authHeader: null,
    authQueryParam: null,
    authValue: 'a-secret-value',
    sourceType: 'manual',
    sourceUri: null,
    allowInsecureTls: true,
    headers: [{ key: 'X-Team', value: 'one' }],
    endpoints: [{ id: 'e', name: 'List', method: 'GET', path: '/orders' }],
    createdAt: expect.stringMatching(/Z$/),
    updatedAt: expect.stringMatching(/Z$/),
  });
  expect(apiIntegrationRepo.get(stored.id)).toEqual(stored);
  // The repo hands out the credential in clear, as compared above, so only the stored form is
  // encrypted.
  expect(filesWith('a-secret-value')).toEqual([]);
});

test('saving an API again replaces everything but its choice about certificates', () => {
  const api = { id: 'a', name: 'A', baseUrl: '' };
  const save = (more = {}) => apiIntegrationRepo.upsert({ ...api, ...more });
  save({ enabled: false, allowInsecureTls: true, authType: 'basic', authValue: 'me:word' });

  // A field left out goes back to its default: enabled turns true again and the credential is
  // dropped. Only allowInsecureTls keeps its saved value.
  expect(save()).toMatchObject({ enabled: true, allowInsecureTls: true, authValue: null });
  // With oauth2 a given credential is not kept.
  expect(save({ authType: 'oauth2', authValue: 'x' }).authValue).toBeNull();
  // Stands for a row with an unencrypted credential and broken endpoints: the first is read as it
  // is, the second as an empty list.
  getRawDb().exec("UPDATE api_integrations SET auth_value = 'plain', endpoints_json = '{'");
  expect(apiIntegrationRepo.get('a')).toMatchObject({ authValue: 'plain', endpoints: [] });
  expect(save({ authType: 'basic', authValue: 'plain' }).authValue).toBe('plain');
  // Saving the same text again is enough to encrypt it: it still reads as 'plain', but the column
  // holds something else.
  expect(storedValue('auth_value', 'api_integrations')).not.toBe('plain');

  save({ id: 'b', name: 'a' });
  save({ id: 'c', name: 'Z', category: 'CRM' });
  // Category counts before name: c is called Z, yet leads because of its category CRM.
  expect(apiIntegrationRepo.list().map(({ id }) => id)).toEqual(['c', 'a', 'b']);
  apiIntegrationRepo.remove('a');
  expect(apiIntegrationRepo.get('a')).toBeNull();
});
