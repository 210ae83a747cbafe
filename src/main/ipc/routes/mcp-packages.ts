/*
 * Answers what the MCP servers offer and manages the packages behind them. Packages are addressed
 * by command, not by a server id.
 */
import * as channels from '#shared/channels/mcp-packages';

import { mcpManager } from '../../mcp/mcp-manager';
import { mcpPackageService } from '../../mcp/packages/mcp-package-service';
import { routesFor } from '../handle';

export const mcpPackagesRoutes = routesFor(channels, {
  // Resources and prompts are read from the manager together, so one request fills both.
  catalogues: () => ({ resources: mcpManager.resources(), prompts: mcpManager.prompts() }),
  packageStatus: ({ command }) => mcpPackageService.status(command),
  packageInstall: ({ command }) => mcpPackageService.install(command),
  packageUninstall: ({ command }) => mcpPackageService.uninstall(command),
});
