/*
 * Describes, as plain data, what the user can choose to clear: a label and a description to show,
 * and what goes besides database rows. The record is keyed by the category ids of the user-data
 * channel, so an id added there does not compile until it has an entry here. Nothing is deleted
 * here; the entries only name setting prefixes and kinds of files.
 */
import type { ClearCategoryId } from '#shared/channels/user-data';

/**
 * An entry with neither optional field, such as workflows, names nothing beyond its tables. The
 * setting prefixes end with a dot, so "webhook.chats." covers "webhook.chats.1" but not
 * "webhook.chatsOld".
 */
export interface ClearCategory {
  readonly label: string;
  /**
   * No type ties this text to what is removed, so it has to change along with it: that of tasks
   * promises that folders the user chose stay untouched.
   */
  readonly description: string;
  /** How the keys of the settings begin that hold more of the same. */
  readonly settings?: readonly string[];
  /**
   * Holds one kind at most: knowledge names the index, tasks the workspaces.
   */
  readonly removesFiles?: 'vector-index' | 'task-workspaces';
}

/**
 * The kinds of data that the user can clear, in the order in which they are offered. Each table of
 * the database says itself with which of them it goes.
 */
export const CLEAR_CATEGORIES: Readonly<Record<ClearCategoryId, ClearCategory>> = {
  workflows: {
    label: 'Workflows',
    description: 'Every workflow you have built, and their version history.',
  },
  apps: {
    label: 'Apps',
    description: 'Apps built on your workflows, with their forms and categories.',
  },
  templates: {
    label: 'Templates',
    description: 'Document and output templates.',
  },
  dashboards: {
    label: 'Dashboards',
    description: 'Every dashboard, with its widgets and alerts.',
  },
  connectors: {
    label: 'Connectors & integrations',
    description:
      'Saved API integrations, database connections with their passwords, connector categories, and the MCP runtimes you connected.',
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
    removesFiles: 'vector-index',
  },
  projects: {
    label: 'Projects',
    description: 'Projects, their specifications, build history and quality evidence.',
  },
  tasks: {
    label: 'Tasks & run history',
    description:
      'Every task and its steps, logs, attachments and agent traces. Folders you chose yourself are never touched.',
    removesFiles: 'task-workspaces',
  },
  assistant: {
    label: 'Assistant conversations',
    description: 'Your chat history with the Orvane assistant.',
  },
  memories: {
    label: 'Saved memories',
    description: 'Facts the assistant remembered between conversations.',
  },
  triggers: {
    label: 'Triggers & schedules',
    description: 'Webhook triggers, email triggers and scheduled runs.',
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
  },
  secrets: {
    label: 'Stored secrets',
    description: 'Credentials saved in the Orvane vault for workflows and connectors.',
  },
  analytics: {
    label: 'Usage history',
    description: 'Local metrics and the activity trail shown on the dashboard.',
  },
};
