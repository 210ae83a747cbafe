import { createLogger } from '../core/logger';
import { registerSettingsRoutes } from './settings-routes';
import { registerWindowContentRoutes } from './window-content-routes';
import { registerWorkspaceRootRoutes } from './workspace-root-routes';

/** Everything that answers commands. A domain adds its routes here. */
const ROUTES: readonly (() => void)[] = [
  registerWorkspaceRootRoutes,
  registerWindowContentRoutes,
  registerSettingsRoutes,
];

export function registerIpcHandlers(): void {
  for (const register of ROUTES) register();
  createLogger('ipc').info('IPC handlers registered');
}
