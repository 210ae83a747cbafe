/*
 * Turns pairs of small changes to one minimal manifest into full manifests and compares them. The
 * rows cover each level of risk.
 */
import { expect, test } from 'vitest';

import { connectorManifestSchema } from './connector-manifest';
import { listing, minimalManifest } from './manifest.fixture';
import { connectorPermissionDiff } from './permission-diff';

/**
 * Going from here to the minimal manifest takes away a host and an operation and adds nothing.
 */
const two = {
  permissions: { hosts: ['api.example.com', 'b.example'], methods: ['GET'] },
  operations: [listing, { ...listing, id: 'other' }],
};
/**
 * Its operation is the first to write, so both the method and the write access are new.
 */
const adding = {
  permissions: { hosts: ['api.example.com'], methods: ['POST'] },
  operations: [{ ...listing, id: 'add', method: 'POST' }],
};
const webhookTrigger = {
  id: 'changed',
  name: 'Changed',
  payloadPaths: { text: 'message.text' },
  signature: { headerName: 'X-Signature' },
};

// Hosts that differ in case alone are the same host, as the first row shows.
test.each<[object, object, object]>([
  [{}, { permissions: { hosts: ['api.EXAMPLE.com'], methods: ['GET'] } }, { risk: 'none' }],
  [
    {},
    { operations: [{ ...listing, description: 'New words.' }] },
    { risk: 'expanded', changedOperations: ['list-items'] },
  ],
  [two, {}, { risk: 'reduced', removedHosts: ['b.example'], removedOperations: ['other'] }],
  [
    two,
    adding,
    {
      risk: 'expanded',
      addedOperations: ['add'],
      removedOperations: ['list-items', 'other'],
      addedMethods: ['POST'],
      remoteWriteAccessAdded: true,
    },
  ],
  [{}, { auth: { type: 'bearer' } }, { risk: 'expanded', authChanged: true }],
  [{}, { webhookTrigger }, { risk: 'none', webhookTriggerChanged: true }],
])('from %j to %j', (before, after, expected) => {
  // The spread is shallow: a row's "permissions" replace the whole object.
  const [baseline, candidate] = [before, after].map((changes) =>
    connectorManifestSchema.parse({ ...minimalManifest, ...changes }),
  );
  // The newer manifest goes first, the reverse of the rows' order.
  expect(connectorPermissionDiff(candidate!, baseline!)).toMatchObject(expected);
});
