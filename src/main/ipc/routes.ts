import { createLogger } from '../core/logger';
import { registerAgentRoutes } from './router/agent-routes';
import { registerAppRoutes } from './router/app-routes';
import { registerAuditRoutes } from './router/audit-routes';
import { registerGitRoutes } from './router/git-routes';
import { registerGovernanceRoutes } from './router/governance-routes';
import { registerIntegrationRoutes } from './router/integration-routes';
import { registerProviderRoutes } from './router/provider-routes';
import { registerSettingsRoutes } from './router/settings-routes';
import { registerTaskRoutes } from './router/task-routes';
import { registerTaskWorkspaceRoutes } from './router/task-workspace-routes';
import { registerTerminalRoutes } from './router/terminal-routes';
import { registerWindowContentRoutes } from './router/window-content-routes';
import { registerWorkerFleetRoutes } from './router/worker-fleet-routes';
import { registerWorkflowApprovalRoutes } from './router/workflow-approval-routes';
import { registerWorkspaceRootRoutes } from './router/workspace-root-routes';

/** Everything that answers commands. A domain adds its routes here. */
const ROUTES: readonly (() => void)[] = [
  registerAppRoutes,
  registerWorkspaceRootRoutes,
  registerWindowContentRoutes,
  registerTaskRoutes,
  registerTerminalRoutes,
  registerTaskWorkspaceRoutes,
  registerGitRoutes,
  registerAgentRoutes,
  registerWorkflowApprovalRoutes,
  registerProviderRoutes,
  registerIntegrationRoutes,
  registerGovernanceRoutes,
  registerAuditRoutes,
  registerSettingsRoutes,
  registerWorkerFleetRoutes,
];

export function registerIpcHandlers(): void {
  for (const register of ROUTES) register();
  createLogger('ipc').info('IPC handlers registered');
}
