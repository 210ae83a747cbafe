import { standIn } from '../standin';

export const workspaceWatcher = standIn('Workspace watching', () => ({
  /** Watches the workspace of a task unless it does already. */
  ensure(_taskId: string): void {},
  stopAll(): void {},
}));
