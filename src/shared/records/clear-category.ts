import type { ClearCategoryId } from '#shared/channels/user-data';

export interface ClearCategory {
  readonly label: string;
  readonly description: string;
  /** Each before those that it refers to. */
  readonly tables: readonly string[];
  /** How the keys of the settings begin that hold more of the same. */
  readonly settings?: readonly string[];
  readonly removesFiles?: 'vector-index' | 'task-workspaces';
}

/** The kinds of data that the user can clear, in the order in which they are offered. */
export const CLEAR_CATEGORIES: Readonly<Record<ClearCategoryId, ClearCategory>> = {
  workflows: {
    label: 'Workflows',
    description: 'Every workflow you have built, and their version history.',
    tables: ['workflow_versions', 'workflow_definitions'],
  },
  apps: {
    label: 'Apps',
    description: 'Apps built on your workflows, with their forms and categories.',
    tables: ['app_form_definitions', 'app_definitions', 'app_categories'],
  },
  templates: {
    label: 'Templates',
    description: 'Document and output templates.',
    tables: ['app_template_definitions'],
  },
  connectors: {
    label: 'Connectors & integrations',
    description: 'Saved API integrations and the MCP runtimes you connected.',
    tables: ['mcp_elicitations', 'mcp_durable_tasks', 'mcp_servers', 'api_integrations'],
    settings: [
      'mcp.oauth.',
      'integration.oauth.',
      'connector.provenance.',
      'connector.webhook-template.',
    ],
  },
  knowledge: {
    label: 'Knowledge',
    description: 'Ingested documents and the search index built from them.',
    tables: ['knowledge_chunks', 'knowledge_documents'],
    removesFiles: 'vector-index',
  },
  projects: {
    label: 'Projects',
    description: 'Projects, their specifications, build history and quality evidence.',
    tables: [
      'project_quality_gate_evidence',
      'project_quality_profiles',
      'project_spec_checkpoints',
      'project_scheduler_items',
      'project_scheduler_runs',
      'project_specs',
      'projects',
    ],
  },
  tasks: {
    label: 'Tasks & run history',
    description:
      'Every task and its steps, logs, attachments and agent traces. Folders you chose yourself are never touched.',
    tables: [
      'agent_trace_events',
      'agent_runs',
      'repair_history',
      'file_changes',
      'task_vibe_messages',
      'task_attachments',
      'task_steps',
      'tasks',
    ],
    removesFiles: 'task-workspaces',
  },
  assistant: {
    label: 'Assistant conversations',
    description: 'Your chat history with the Orvane assistant.',
    tables: ['assistant_messages', 'assistant_sessions'],
  },
  memories: {
    label: 'Saved memories',
    description: 'Facts the assistant remembered between conversations.',
    tables: ['vibe_memories'],
  },
  triggers: {
    label: 'Triggers & schedules',
    description: 'Webhook triggers, email triggers and scheduled runs.',
    tables: ['webhook_triggers', 'email_triggers', 'schedules'],
    settings: [
      'webhook.security.',
      'webhook.chats.',
      'webhook.deliveries.',
      'webhook.deadLetters.',
      'webhook.replay.',
    ],
  },
  agents: {
    label: 'AI agents',
    description: 'Providers and models you configured, including their stored keys.',
    tables: ['providers'],
  },
  secrets: {
    label: 'Stored secrets',
    description: 'Credentials saved in the Orvane vault for workflows and connectors.',
    tables: ['secrets'],
  },
  analytics: {
    label: 'Usage history',
    description: 'Local metrics and the activity trail shown on the dashboard.',
    tables: ['metrics', 'audit_events'],
  },
};
