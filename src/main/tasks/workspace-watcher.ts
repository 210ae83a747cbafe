import { standIn } from '../standin';

export const workspaceWatcher = standIn('Workspace watching', () => ({
  stopAll(): void {},
}));
