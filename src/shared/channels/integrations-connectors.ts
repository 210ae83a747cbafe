import { MINUTE, commandGroup, eventGroup, notYet } from '#shared/commands/declare';
import type { ConnectorInstallation } from '#shared/records/integration';

export const events = eventGroup({});

/** Connector manifests: drafts, tests, review, installation, certification and signing. */
export const commands = commandGroup('integrations', {
  testConnectorConnection: { channel: 'integrations:test-connector-connection' },
  draftConnectorFromOpenApi: {
    channel: 'integrations:draft-connector-from-openapi',
    callsPerMinute: 20,
  },
  draftConnectorFromGraphQl: {
    channel: 'integrations:draft-connector-from-graphql',
    callsPerMinute: 20,
  },
  reviewConnector: { channel: 'integrations:review-connector' },
  installConnector: { channel: 'integrations:install-connector' },
  reviewConnectorRegistry: { channel: 'integrations:review-connector-registry' },
  installConnectorRegistry: { channel: 'integrations:install-connector-registry' },
  certifyConnector: { channel: 'integrations:certify-connector' },
  connectorKeyStatus: { channel: 'integrations:connector-key-status' },
  signConnector: { channel: 'integrations:sign-connector' },
  exportConnector: { channel: 'integrations:export-connector', timeLimit: 30 * MINUTE },
  connectorProvenanceList: { channel: 'integrations:connector-provenance-list' },
  connectorPublishable: { channel: 'integrations:connector-publishable' },
});

export const contracts = () => ({
  testConnectorConnection: notYet('Building connectors'),
  draftConnectorFromOpenApi: notYet('Building connectors'),
  draftConnectorFromGraphQl: notYet('Building connectors'),
  reviewConnector: notYet('Building connectors'),
  installConnector: notYet('Building connectors'),
  reviewConnectorRegistry: notYet('Building connectors'),
  installConnectorRegistry: notYet('Building connectors'),
  certifyConnector: notYet('Building connectors'),
  connectorKeyStatus: notYet('Building connectors'),
  signConnector: notYet('Building connectors'),
  exportConnector: notYet('Building connectors'),
  connectorProvenanceList: notYet<readonly ConnectorInstallation[]>('Building connectors'),
  connectorPublishable: notYet('Building connectors'),
});
