import { standIn } from '../standin';

export const remoteApprovalBridge = standIn('Remote approval', () => ({
  start(): void {},
}));
