import { standIn } from '../standin';

export const workspaceCleanupService = standIn('The workspace cleanup', () => ({
  start(): void {},
  stop(): void {},
}));
