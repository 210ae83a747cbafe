import { standIn } from '../standin';

export const connectorProvenanceService = standIn('Installed connectors', () => ({
  /** The imported API that a connector became when it was installed. */
  installedIntegrationId: (_connectorId: string): string | undefined => undefined,
}));
