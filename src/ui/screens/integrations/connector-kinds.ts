import { ApiConnectorList } from './list/api-connector-list';
import type { ConnectorKind } from './connector-kind';
import { DatabaseConnectorList } from './list/database-connector-list';
import { McpServerList } from './mcp/mcp-server-list';

/** All that the page lists, in the order in which it stands there. */
export const CONNECTOR_KINDS: readonly ConnectorKind[] = [
  {
    id: 'api',
    icon: 'globe',
    label: 'APIs',
    purpose:
      'Web services Orvane calls over HTTP — each endpoint becomes an action for workflow steps, dashboard widgets, app form pickers and the Assistant.',
    addLabel: 'Add API',
    hasGroups: true,
    none: {
      title: 'No APIs yet.',
      message: 'Install a ready-made one, or describe your own from an OpenAPI or Postman file.',
      galleryLabel: 'Open Connector Gallery',
      actionLabel: 'Build your own',
    },
    list: ApiConnectorList,
  },
  {
    id: 'database',
    icon: 'database',
    label: 'Databases',
    purpose:
      'SQL databases Orvane queries directly — dashboards chart them, workflows read and write rows, app forms fill pickers from them.',
    addLabel: 'Add database',
    none: {
      title: 'No databases yet.',
      message:
        'Connect PostgreSQL, MySQL/MariaDB, SQL Server, Oracle, or a SQLite file — configured once, shared by every dashboard, workflow and app.',
      actionLabel: 'Connect a database',
    },
    list: DatabaseConnectorList,
  },
  {
    id: 'mcp',
    icon: 'plug',
    label: 'Your own tools',
    purpose:
      'Programs and services that lend their own tools to agents and workflows, as “MCP servers”.',
    addLabel: 'Connect your own tool',
    none: {
      title: 'No tools of your own yet.',
      message:
        'Many programs and services offer tools for AI agents under the name “MCP server”. Connect one, and your agents and workflows can use it.',
      actionLabel: 'Connect your own tool',
    },
    list: McpServerList,
  },
];
