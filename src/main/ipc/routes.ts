/*
 * Gathers the route starters of the IPC layer in one list and runs them in a single pass.
 * Importing a starter answers nothing yet: the commands of its group are taken up when the loop
 * calls it. A new group therefore needs two edits, the import and the entry in the list; with the
 * import alone its commands stay unanswered. Starters made by `routesFor` look up the desktop
 * while they run, so a desktop has to be installed before the handlers are registered. The list
 * itself is fixed and holds no state between calls.
 */
import { createLogger } from '../core/logger';
import { agentRoutes } from './routes/agent';
import { analyticsRoutes } from './routes/analytics';
import { appRoutes } from './routes/app';
import { appsRoutes } from './routes/apps';
import { appsAuthoringRoutes } from './routes/apps-authoring';
import { appsBundlesRoutes } from './routes/apps-bundles';
import { appsFieldsRoutes } from './routes/apps-fields';
import { appsFormsRoutes } from './routes/apps-forms';
import { appsTemplatesRoutes } from './routes/apps-templates';
import { assistantRoutes } from './routes/assistant';
import { auditRoutes } from './routes/audit';
import { backupRoutes } from './routes/backup';
import { canvasRoutes } from './routes/canvas';
import { clipboardRoutes } from './routes/clipboard';
import { configurationReviewRoutes } from './routes/configuration-review';
import { connectorsRoutes } from './routes/connectors';
import { costQualityRoutes } from './routes/cost-quality';
import { dashboardsRoutes } from './routes/dashboards';
import { dataSourcesRoutes } from './routes/data-sources';
import { emailTriggerRoutes } from './routes/email-trigger';
import { exportsRoutes } from './routes/exports';
import { gitRoutes } from './routes/git';
import { humanWorkRoutes } from './routes/human-work';
import { integrationsRoutes } from './routes/integrations';
import { integrationsCategoriesRoutes } from './routes/integrations-categories';
import { integrationsConnectorsRoutes } from './routes/integrations-connectors';
import { integrationsOauthRoutes } from './routes/integrations-oauth';
import { knowledgeRoutes } from './routes/knowledge';
import { langRoutes } from './routes/lang';
import { logsRoutes } from './routes/logs';
import { marketplaceRoutes } from './routes/marketplace';
import { mcpRoutes } from './routes/mcp';
import { mcpPackagesRoutes } from './routes/mcp-packages';
import { mcpServerRoutes } from './routes/mcp-server';
import { mentionsRoutes } from './routes/mentions';
import { metricsRoutes } from './routes/metrics';
import { ollamaRoutes } from './routes/ollama';
import { onboardingRoutes } from './routes/onboarding';
import { policyRoutes } from './routes/policy';
import { projectRoutes } from './routes/project';
import { projectGenerationRoutes } from './routes/project-generation';
import { projectIntakeRoutes } from './routes/project-intake';
import { projectObservabilityRoutes } from './routes/project-observability';
import { projectQualityRoutes } from './routes/project-quality';
import { projectSpecsRoutes } from './routes/project-specs';
import { projectToolchainRoutes } from './routes/project-toolchain';
import { providerRoutes } from './routes/provider';
import { schedulerRoutes } from './routes/scheduler';
import { secretsRoutes } from './routes/secrets';
import { sessionRoutes } from './routes/session';
import { settingsRoutes } from './routes/settings';
import { skillsRoutes } from './routes/skills';
import { supportRoutes } from './routes/support';
import { syncRoutes } from './routes/sync';
import { taskRoutes } from './routes/task';
import { taskChatRoutes } from './routes/task-chat';
import { taskExportRoutes } from './routes/task-export';
import { taskFilesRoutes } from './routes/task-files';
import { taskFoldersRoutes } from './routes/task-folders';
import { taskRunRoutes } from './routes/task-run';
import { taskSearchRoutes } from './routes/task-search';
import { terminalRoutes } from './routes/terminal';
import { userDataRoutes } from './routes/user-data';
import { webhookRoutes } from './routes/webhook';
import { webhookApprovalsRoutes } from './routes/webhook-approvals';
import { webhookRelayRoutes } from './routes/webhook-relay';
import { workerFleetRoutes } from './routes/worker-fleet';
import { workflowRoutes } from './routes/workflow';
import { workflowApprovalRoutes } from './routes/workflow-approval';
import { workflowAuthoringRoutes } from './routes/workflow-authoring';
import { workflowDebugRoutes } from './routes/workflow-debug';
import { workflowPromotionRoutes } from './routes/workflow-promotion';
import { workflowSharingRoutes } from './routes/workflow-sharing';

/**
 * One for each file of channels. The commands of the window, quit, shell and update groups are
 * answered where these things are.
 */
const ROUTES: readonly (() => void)[] = [
  agentRoutes,
  analyticsRoutes,
  appRoutes,
  appsRoutes,
  appsAuthoringRoutes,
  appsBundlesRoutes,
  appsFieldsRoutes,
  appsFormsRoutes,
  appsTemplatesRoutes,
  assistantRoutes,
  auditRoutes,
  backupRoutes,
  canvasRoutes,
  clipboardRoutes,
  configurationReviewRoutes,
  connectorsRoutes,
  costQualityRoutes,
  dashboardsRoutes,
  dataSourcesRoutes,
  emailTriggerRoutes,
  exportsRoutes,
  gitRoutes,
  humanWorkRoutes,
  integrationsRoutes,
  integrationsCategoriesRoutes,
  integrationsConnectorsRoutes,
  integrationsOauthRoutes,
  knowledgeRoutes,
  langRoutes,
  logsRoutes,
  marketplaceRoutes,
  mcpRoutes,
  mcpPackagesRoutes,
  mcpServerRoutes,
  mentionsRoutes,
  metricsRoutes,
  ollamaRoutes,
  onboardingRoutes,
  policyRoutes,
  projectRoutes,
  projectGenerationRoutes,
  projectIntakeRoutes,
  projectObservabilityRoutes,
  projectQualityRoutes,
  projectSpecsRoutes,
  projectToolchainRoutes,
  providerRoutes,
  schedulerRoutes,
  secretsRoutes,
  sessionRoutes,
  settingsRoutes,
  skillsRoutes,
  supportRoutes,
  syncRoutes,
  taskRoutes,
  taskChatRoutes,
  taskExportRoutes,
  taskFilesRoutes,
  taskFoldersRoutes,
  taskRunRoutes,
  taskSearchRoutes,
  terminalRoutes,
  userDataRoutes,
  webhookRoutes,
  webhookApprovalsRoutes,
  webhookRelayRoutes,
  workerFleetRoutes,
  workflowRoutes,
  workflowApprovalRoutes,
  workflowAuthoringRoutes,
  workflowDebugRoutes,
  workflowPromotionRoutes,
  workflowSharingRoutes,
];

/**
 * Call this once the desktop is installed. Nothing here remembers that it ran, so a second call
 * starts every route again. `disposeIpcHandlers` is the counterpart, but it reaches further: it
 * also removes handlers that were registered elsewhere, and those do not come back by calling this
 * function again. For routes made by `routesFor`, input schemas are not built here but at the
 * first call that gets as far as needing them, which keeps startup short and means that a schema
 * that cannot be built shows up only then.
 */
export function registerIpcHandlers(): void {
  // Runs in list order and synchronously, without catching anything. If one starter throws, the
  // ones after it are not started and the error goes to the caller, while the routes before it
  // stay registered. A starter from `routesFor` skips a command that has no handler without an
  // error, so a finished loop does not prove that every declared command is answered.
  for (const register of ROUTES) register();
  // Written only after the whole loop went through, so this line in the log means that no starter
  // threw.
  createLogger('ipc').info('IPC handlers registered');
}
