import { SECOND, answers, commandGroup, eventGroup, notYet } from '#shared/commands/declare';
import type { ApiIntegration } from '#shared/records/integration';

export const events = eventGroup({});

/** Imported APIs. */
export const commands = commandGroup('integrations', {
  list: {},
  get: {},
  upsert: {},
  setCredential: { channel: 'integrations:set-credential' },
  duplicate: {},
  remove: {},
  importSpec: { channel: 'integrations:import-spec' },
  previewSpec: { channel: 'integrations:preview-spec' },
  discoverOAuth: { channel: 'integrations:discover-oauth' },
  testSpecConnection: { channel: 'integrations:test-spec-connection' },
  testEndpoint: { channel: 'integrations:test-endpoint', slowAfter: 15 * SECOND },
});

export const contracts = () => ({
  list: answers<readonly ApiIntegration[]>(),
  get: notYet('Importing APIs'),
  upsert: notYet('Importing APIs'),
  setCredential: notYet('Importing APIs'),
  duplicate: notYet('Importing APIs'),
  remove: notYet('Importing APIs'),
  importSpec: notYet('Importing APIs'),
  previewSpec: notYet('Importing APIs'),
  discoverOAuth: notYet('Importing APIs'),
  testSpecConnection: notYet('Importing APIs'),
  testEndpoint: notYet('Importing APIs'),
});
