/*
 * Reads and changes the settings for remote approvals; the request as a whole is the patch given
 * to the bridge.
 */
import * as channels from '#shared/channels/webhook-approvals';

import { remoteApprovalBridge } from '../../remote-approvals/remote-approval-bridge';
import { routesFor } from '../handle';

export const webhookApprovalsRoutes = routesFor(channels, {
  remoteApprovalsStatus: () => remoteApprovalBridge.status(),
  remoteApprovalsConfigure: (patch) => remoteApprovalBridge.configure(patch),
});
