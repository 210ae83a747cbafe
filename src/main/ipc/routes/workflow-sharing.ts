/*
 * Exchanges workflows in encrypted form, using the recipient's public key. Key and payload are
 * wrapped in objects without awaiting, so the service must return them directly.
 */
import * as channels from '#shared/channels/workflow-sharing';

import { workflowService } from '../../workflows/workflow-service';
import { routesFor } from '../handle';

export const workflowSharingRoutes = routesFor(channels, {
  p2pPublicKey: () => ({ publicKey: workflowService.p2pPublicKey() }),
  exportEncrypted: ({ id, recipientPublicKey }) => ({
    payload: workflowService.exportEncryptedWorkflow(id, recipientPublicKey),
  }),
  importEncrypted: ({ payload }) => workflowService.importEncryptedWorkflow(payload),
});
