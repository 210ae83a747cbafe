/*
 * Takes connectors from draft to installation and publication. A manifest can be drafted from an
 * API description, tested, reviewed, installed, certified, signed and exported, and it travels as
 * text in each request. Installed records pass through redactIntegration before they leave this
 * layer, and provenance has its own service.
 */
import * as channels from '#shared/channels/integrations-connectors';

import { connectorProvenanceService } from '../../integrations/connector-provenance-service';
import { connectorCertificationService } from '../../integrations/manifests/connector-certification-service';
import { connectorRegistryService } from '../../integrations/manifests/connector-registry-service';
import { connectorSdkService } from '../../integrations/manifests/connector-sdk-service';
import { redactIntegration } from '../../integrations/records/redact-integration';
import { routesFor } from '../handle';

export const integrationsConnectorsRoutes = routesFor(channels, {
  // All fields but the manifest text become the options, so a new field in the channel reaches the
  // service without a change here.
  testConnectorConnection: ({ manifestText, ...options }) =>
    connectorSdkService.testConnection(manifestText, options),
  // The draft is awaited and wrapped, so both draft handlers reply in the same shape and a failure
  // rejects the call.
  draftConnectorFromOpenApi: async (source) => ({
    manifestText: await connectorSdkService.draftManifestFromOpenApi(source),
  }),
  draftConnectorFromGraphQl: async ({ url, headers }) => ({
    manifestText: await connectorSdkService.draftManifestFromGraphQl(url, headers),
  }),
  reviewConnector: ({ manifestText }) => connectorSdkService.review(manifestText),
  // Installing returns the stored integration, so it is redacted before the reply; returning it
  // directly would expose the unredacted record.
  installConnector: ({ manifestText, ...review }) =>
    redactIntegration(connectorSdkService.install(manifestText, review)),
  reviewConnectorRegistry: ({ registryText }) => connectorRegistryService.review(registryText),
  // A registry can install several connectors, and each is redacted on its own. Since map also
  // passes an index, a second parameter on redactIntegration would receive it.
  installConnectorRegistry: ({ registryText, ...review }) =>
    connectorRegistryService.install(registryText, review).map(redactIntegration),
  certifyConnector: ({ manifestText, baselineText }) =>
    connectorCertificationService.certify(manifestText, baselineText),
  connectorKeyStatus: ({ publisher, keyId }) =>
    connectorCertificationService.keyStatus(publisher, keyId),
  signConnector: ({ manifestText, baselineText, keyId }) =>
    connectorCertificationService.sign(manifestText, baselineText, keyId),
  // The expected digest goes along so that the service can tie the export to the manifest the
  // caller means.
  exportConnector: ({ manifestText, expectedDigest }) =>
    connectorCertificationService.exportPackage(manifestText, expectedDigest),
  connectorProvenanceList: () => connectorProvenanceService.statusList(),
  connectorPublishable: ({ integrationId }) =>
    connectorProvenanceService.publishable(integrationId),
});
