import { expect, test, vi } from 'vitest';

import { getRawDb } from '../client';
import { useTemporaryDatabase } from '../database.fixture';
import { parseWorkflowSecretKey, secretsRepo } from './secrets-repo';

useTemporaryDatabase();

test('a workflow sees its own secrets before the global ones of the same name', () => {
  secretsRepo.set('token', 'global');
  secretsRepo.set('host', 'example.org');
  secretsRepo.set('token', 'own', 'WF1');
  secretsRepo.set('other', 'foreign', 'WF2');

  expect(secretsRepo.getAll()).toEqual({ token: 'global', host: 'example.org' });
  expect(secretsRepo.getForWorkflow('WF1')).toEqual({ token: 'own', host: 'example.org' });
  expect(secretsRepo.list().map(({ key }) => key)).toEqual(['token', 'host']);
  expect(secretsRepo.list('WF1').map(({ key }) => key)).toEqual(['token']);

  secretsRepo.delete('token', 'WF1');
  expect(secretsRepo.getValue('token', 'WF1')).toBe('global');
  expect(secretsRepo.getValue('missing', 'WF1')).toBeNull();
});

test('changing a secret keeps the time of its creation', () => {
  vi.useFakeTimers({ now: new Date('2025-03-01T10:00:00Z'), toFake: ['Date'] });
  secretsRepo.set('token', 'old');
  vi.setSystemTime(new Date('2025-03-02T10:00:00Z'));
  secretsRepo.set('token', 'new');
  vi.useRealTimers();
  expect(secretsRepo.list()).toEqual([
    {
      key: 'token',
      createdAt: '2025-03-01T10:00:00.000Z',
      updatedAt: '2025-03-02T10:00:00.000Z',
    },
  ]);
  expect(secretsRepo.getValue('token')).toBe('new');
});

test('values are stored encrypted, and a damaged one reads as absent', () => {
  secretsRepo.set('token', 'secret-value');
  secretsRepo.set('token', 'own', 'WF1');
  const rows = getRawDb().prepare('SELECT * FROM secrets').all();
  expect(JSON.stringify(rows)).not.toContain('secret-value');

  getRawDb().prepare("UPDATE secrets SET value_enc = 'damaged' WHERE key = 'token'").run();
  expect(secretsRepo.getValue('token')).toBeNull();
  expect(secretsRepo.getForWorkflow('WF1')).toEqual({ token: 'own' });
  expect(secretsRepo.list()).toHaveLength(1);
});

test.each([
  ['workflow:WF1:token', { workflowId: 'WF1', name: 'token' }],
  ['workflow:WF1:a:b', { workflowId: 'WF1', name: 'a:b' }],
  ['workflow:', null],
  ['workflow:token', null],
  ['workflow::token', null],
  ['workflow:WF1:', null],
  ['token', null],
])('the scope of the key %s', (key, scope) => {
  expect(parseWorkflowSecretKey(key)).toEqual(scope);
});
