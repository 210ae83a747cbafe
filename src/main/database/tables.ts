import { agentRuns, agentTraceEvents } from './schema/agent-runs';
import {
  appCategories,
  appDefinitions,
  appFormDefinitions,
  appTemplateDefinitions,
  connectorCategories,
} from './schema/apps';
import { assistantMessages, assistantSessions } from './schema/assistant';
import { taskVibeMessages, vibeMemories } from './schema/chat-coding';
import { dashboards } from './schema/dashboards';
import {
  apiIntegrations,
  databaseConnections,
  mcpDurableTasks,
  mcpElicitations,
  mcpServers,
} from './schema/integrations';
import { knowledgeChunks, knowledgeDocuments } from './schema/knowledge';
import {
  projectQualityGateEvidence,
  projectQualityProfiles,
  projectSchedulerItems,
  projectSchedulerRuns,
  projectSpecCheckpoints,
} from './schema/project-assurance';
import { projects, projectSpecs } from './schema/projects';
import { providers } from './schema/providers';
import { auditEvents, metrics, secrets, settings } from './schema/settings';
import { fileChanges, repairHistory, taskAttachments, tasks, taskSteps } from './schema/tasks';
import { emailTriggers, schedules, webhookTriggers } from './schema/triggers';
import { workflowDefinitions, workflowVersions } from './schema/workflows';
import type { Table } from './table';

/** Every table, in the order in which a new file gets them. */
export const TABLES: readonly Table[] = [
  tasks,
  taskSteps,
  taskAttachments,
  schedules,
  webhookTriggers,
  taskVibeMessages,
  vibeMemories,
  emailTriggers,
  providers,
  settings,
  workflowDefinitions,
  workflowVersions,
  appDefinitions,
  appCategories,
  connectorCategories,
  appFormDefinitions,
  appTemplateDefinitions,
  dashboards,
  auditEvents,
  fileChanges,
  repairHistory,
  mcpServers,
  mcpDurableTasks,
  mcpElicitations,
  apiIntegrations,
  metrics,
  knowledgeDocuments,
  knowledgeChunks,
  secrets,
  assistantSessions,
  assistantMessages,
  projects,
  projectSpecs,
  projectSchedulerRuns,
  projectSchedulerItems,
  projectSpecCheckpoints,
  projectQualityProfiles,
  projectQualityGateEvidence,
  databaseConnections,
  agentRuns,
  agentTraceEvents,
];
