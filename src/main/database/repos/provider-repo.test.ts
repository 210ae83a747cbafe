/*
 * Checks what the provider store accepts, keeps and shows, against a temporary database. Most
 * tests store provider "a" and compare two views of it: list() gives decoded records without the
 * key, get() gives the row with its JSON still as text. The last test damages a row through raw
 * SQL, past the checks made when storing.
 */
import { expect, test } from 'vitest';

import { getRawDb } from '../client';
import { useTemporaryDatabase } from '../database.fixture';
import { type ProviderInput, providerRepo } from './provider-repo';

useTemporaryDatabase();

const store = (provider: Partial<ProviderInput> = {}) =>
  providerRepo.upsert({ id: 'a', providerName: 'OPENAI', baseUrl: 'https://ai.test', ...provider });

test('a provider is stored with valid models only, and listed without its key', () => {
  store({
    encryptedApiKey: 'cipher',
    models: ['gpt-4o', ' gpt-4o ', 'x', 'o3'],
    model: 'not valid',
    purposes: ['assistant'],
    extraHeaders: [
      { key: ' X-Team ', value: ' one ' },
      { key: ' ', value: 'dropped' },
    ],
    modelClassifications: { 'gpt-4o': ['coding', 'coding'], other: ['vision'], o3: [] },
  });

  // The second "gpt-4o" equals the first once trimmed, and "x" is not accepted as a model. The
  // invalid choice of model gives way to the first valid one. Classifications go for "other",
  // which is not among the models, and for "o3", which has no capability.
  const [listed] = providerRepo.list();
  expect(listed).toMatchObject({
    model: 'gpt-4o',
    models: ['gpt-4o', 'o3'],
    purposes: ['assistant'],
    extraHeaders: [{ key: 'X-Team', value: ' one ' }],
    modelClassifications: { 'gpt-4o': ['coding'] },
    hasApiKey: true,
    active: false,
    allowInsecureTls: false,
  });
  // Searches the whole record as text, so the key would be found under any property name.
  expect(JSON.stringify(listed)).not.toContain('cipher');
  expect(providerRepo.get('a')?.encryptedApiKey).toBe('cipher');
  expect(providerRepo.get('b')).toBeNull();
});

test('storing again keeps the key and the limits, unless they are given', () => {
  store({ encryptedApiKey: 'cipher', requestsPerMinute: 5, models: ['o3'], chatPath: '/chat' });
  // The key is left out and stays, whereas the limit is given as null and is cleared. The chat
  // path is not kept when left out, and without models there is no chosen model.
  store({ models: [], requestsPerMinute: null });

  expect(providerRepo.get('a')).toMatchObject({
    encryptedApiKey: 'cipher',
    requestsPerMinute: null,
    chatPath: null,
    model: null,
    models: '[]',
  });
});

test('new classifications change nothing else', () => {
  store({ encryptedApiKey: 'cipher', models: ['o3'], tokensPerMinute: 9 });
  const before = providerRepo.get('a');

  // "gone" is not among the stored models and is dropped; the call for the unknown "b" must leave
  // "a" untouched.
  providerRepo.setModelClassifications('a', { o3: ['vision'], gone: ['coding'] });
  providerRepo.setModelClassifications('b', { o3: ['vision'] });

  expect(providerRepo.get('a')).toEqual({ ...before, modelClassifications: '{"o3":["vision"]}' });
});

test('one provider at most is active', () => {
  for (const id of ['a', 'b', 'c']) store({ id });
  providerRepo.setActive('a');
  providerRepo.setActive('b');

  expect(providerRepo.getActive()?.id).toBe('b');
  expect(providerRepo.list().map(({ active }) => active)).toEqual([false, true, false]);
  // Removing the active provider leaves none active; no other takes its place.
  providerRepo.remove('b');
  expect(providerRepo.getActive()).toBeNull();
});

test('what is damaged or unknown reads as its default', () => {
  store({ model: 'o3' });
  getRawDb().exec(`UPDATE providers SET models = NULL, extra_headers = '{', purposes = '["x"]',
    model_classifications = '[1]', encrypted_api_key = '', provider_name = 'NEWER',
    api_protocol = 'NEWER'`);

  // Without a stored list, the chosen model "o3" becomes the list. An unknown provider name reads
  // as CUSTOM, an unknown protocol as null.
  expect(providerRepo.list()).toEqual([
    expect.objectContaining({
      providerName: 'CUSTOM',
      apiProtocol: null,
      models: ['o3'],
      extraHeaders: [],
      purposes: [],
      modelClassifications: {},
      hasApiKey: false,
    }),
  ]);
});
