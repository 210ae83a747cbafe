/*
 * Seals workflows with the profile's own public key and opens them again, so that one temporary
 * database plays both sender and recipient. The cases cover a full round trip, texts that were
 * altered, oversized or never valid, and the life of the key pair itself. Refusals are also
 * checked for leaving no workflow behind.
 */
import { expect, it } from 'vitest';

import { sampleStep, sampleWorkflow } from '#shared/workflow/samples';

import { encryptP2PPayload, generateX25519KeyPair } from '../../core/peer-envelope';
import { useTemporaryDatabase } from '../../database/database.fixture';
import { settingsRepo } from '../../database/repos/settings-repo';
import { workflowService } from '../workflow-service';

useTemporaryDatabase();

const workflow = sampleWorkflow([sampleStep('wait', 'DELAY', { seconds: 1 })], {
  workflowVersion: '2.3.4',
});
const { exportEncryptedWorkflow, importEncryptedWorkflow, p2pPublicKey } = workflowService;
const UNREADABLE = 'Could not decrypt this payload';

it('stores what was sealed for this profile as a new workflow each time', () => {
  const { id, steps } = workflowService.create(workflow);
  const sealed = exportEncryptedWorkflow(id, p2pPublicKey());
  // The step's id would show up if any part of the definition were left in the clear.
  expect(sealed).not.toContain('wait');
  const copies = [importEncryptedWorkflow(sealed), importEncryptedWorkflow(sealed)];
  expect(copies).toMatchObject([
    { name: 'Sample (shared)', workflowVersion: '2.3.4', steps },
    { name: 'Sample (shared)' },
  ]);
  // The original and both copies have ids of their own, so importing one text twice overwrites
  // nothing.
  expect(new Set([id, ...copies.map((copy) => copy.id)]).size).toBe(3);
  expect(workflowService.get(id)?.name).toBe('Sample');
});

it('refuses a sealed text in which any character was changed', () => {
  // A short payload keeps the loop small, as it tries one import per character. It is no workflow,
  // but opening has to fail before that could matter.
  const sealed = JSON.stringify(encryptP2PPayload('short', p2pPublicKey()));
  for (let index = 0; index < sealed.length; index++) {
    // The replacement differs from what stood there: B becomes C, and everything else becomes B.
    // Both are Base64 letters, so a changed key or ciphertext still looks well formed, while
    // changed punctuation breaks the JSON.
    const other = sealed[index] === 'B' ? 'C' : 'B';
    const changed = sealed.slice(0, index) + other + sealed.slice(index + 1);
    expect(() => importEncryptedWorkflow(changed)).toThrow(/not valid JSON|Could not decrypt/);
  }
});

it('seals nothing that nobody could import', () => {
  // Four million characters in one field push the sealed text over the limit, although the
  // workflow itself can be stored.
  const description = 'long'.repeat(1_000_000);
  const { id } = workflowService.create({ ...workflow, description });
  expect(() => exportEncryptedWorkflow(id, p2pPublicKey())).toThrow('too large to be shared');
});

// The texts are functions because the table is built while the module loads, when sealedFor below
// is not yet initialised and no test has begun.
it.each<[refusal: string, text: () => string]>([
  ['Encrypted workflow payload is not valid JSON.', () => 'hello'],
  [UNREADABLE, () => 'null'],
  [UNREADABLE, () => sealedFor(generateX25519KeyPair().publicKey, {})],
  [
    'Encrypted payload is not a supported Orvane workflow.',
    () => sealedFor(p2pPublicKey(), { kind: 'orvane.app', schema: 1, workflow }),
  ],
  [
    'A workflow requires at least one step',
    () =>
      sealedFor(p2pPublicKey(), {
        kind: 'orvane.workflow',
        schema: 1,
        workflow: { ...workflow, steps: [] },
      }),
  ],
])('refuses with "%s" and stores nothing', (refusal, text) => {
  expect(() => importEncryptedWorkflow(text())).toThrow(refusal);
  expect(workflowService.list()).toEqual([]);
});

const sealedFor = (key: string, payload: unknown) =>
  JSON.stringify(encryptP2PPayload(payload, key));

it('has one identity, whose private key is not stored as it is', () => {
  const key = p2pPublicKey();
  expect(p2pPublicKey()).toBe(key);
  const stored = settingsRepo.get('workflow.p2pIdentity.privateKey.enc') ?? '';
  expect(Buffer.from(stored, 'base64').length).toBeGreaterThan(48);
  // With one half gone the other is useless, so a whole new pair is made and the public key
  // changes too.
  settingsRepo.remove('workflow.p2pIdentity.privateKey.enc');
  expect(p2pPublicKey()).not.toBe(key);
  // The workflow has to exist, or the export would fail on the lookup before it reached the bad
  // key.
  workflowService.create(workflow);
  expect(() => exportEncryptedWorkflow(workflow.id, 'abc')).toThrow(
    'That public key is not a valid Orvane sharing key.',
  );
});
