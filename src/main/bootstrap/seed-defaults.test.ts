/*
 * Exercises the start-up seeding against a temporary database: the default workflow has to pass
 * its schema, a provider row with an old name has to come out repaired and active, and a set whose
 * write fails has to be tried again. The provider test reads the result back through the
 * repository.
 */
import { expect, it } from 'vitest';

import { workflowSchema } from '#shared/workflow/workflow-schema';

import { useTemporaryDatabase } from '../database/database.fixture';
import { getRawDb } from '../database/client';
import { providerRepo } from '../database/repos/provider-repo';
import { defaultWorkflow } from '../workflows/default-workflow';
import { seedDefaults } from './seed-defaults';
import { seed } from './seeders';

useTemporaryDatabase();

it('offers a default workflow that is valid', () => {
  const { success, data } = workflowSchema.safeParse(defaultWorkflow());
  expect(success).toBe(true);
  expect(data).toMatchObject({ id: 'default-workflow', timeoutMinutes: 180 });
});

it.each([
  ['https://api.groq.test/openai/v1', 'key'],
  ['https://api.x.ai/v1', null],
])('stores an agent of the old name at %s as Groq, with the key %s', (baseUrl, key) => {
  providerRepo.upsert({ id: 'PV1', providerName: 'OPENAI', baseUrl, encryptedApiKey: 'key' });
  providerRepo.upsert({ id: 'PV2', providerName: 'CUSTOM', baseUrl: 'https://api.x.ai/v1' });
  // The row is renamed by plain SQL after the upsert, so that seedDefaults meets the old name as
  // it would stand in an existing profile.
  getRawDb().prepare("UPDATE providers SET provider_name = 'GROK' WHERE id = 'PV1'").run();
  seedDefaults();
  expect(providerRepo.get('PV1')).toMatchObject({
    providerName: 'GROQ',
    baseUrl: 'https://api.groq.com/openai/v1',
    encryptedApiKey: key,
    model: 'llama-3.3-70b-versatile',
    active: true,
  });
  expect(providerRepo.get('PV2')).toMatchObject({ providerName: 'CUSTOM', active: false });
});

it('writes a set again until all of it is stored, and then no more', () => {
  let writes = 0;
  const set = { name: 'Sample', versionKey: 'seed.sampleVersion', version: 'v1' };
  const write = () => {
    // Start 1 throws before the version is stored, start 2 writes and stores v1, and start 3 finds
    // v1 and returns early: two writes in all.
    if (++writes === 1) throw new Error('disk full');
    return 'Seeded Sample.';
  };
  for (let start = 1; start <= 3; start++) seed({ ...set, write });
  expect(writes).toBe(2);
});
