/*
 * Tests the tool service on a temporary database with four sources: the workspace, the web APIs, a
 * stubbed MCP source and one that cannot be listed. The sources are handed over again before each
 * test, and the stub's tools and recorded calls are reset, so a test may change them. The cases go
 * from listing through finding to a call by the assistant, whose traces are read from the audit
 * and the log.
 */
import { beforeEach, expect, it } from 'vitest';

import type { ToolPermission } from '#shared/connectors/tool-permission';

import { listAudit } from '../../audit/audit';
import { logBuffer } from '../../core/log-buffer';
import { useTemporaryDatabase } from '../../database/database.fixture';
import { updateSettings } from '../../settings/settings';
import { apiIntegrationService } from '../api-integration-service';
import type { ConnectorSourceService } from '../connector-source';
import type { ApiIntegrationChange } from '../records/integration-change';
import { apiConnectors } from '../runtime/api-connectors';
import { connectorToolService as service, provideConnectorSources } from './connector-tool-service';
import { workspaceConnectors } from './workspace-connectors';

useTemporaryDatabase();

const tool = (name: string, permission: ToolPermission | null = null) => ({
  name,
  description: '',
  inputSchema: null,
  permission,
});
const status = { status: 'ready', statusLabel: 'Ready', statusDetail: '' } as const;
/**
 * The stub's list reads this variable at each call, so a tool pushed during a test shows up in the
 * next listing.
 */
let mcpTools = [tool('search')];
const called: unknown[] = [];
const mcpConnectors: ConnectorSourceService = {
  source: 'mcp',
  list: () => [{ id: 'mcp-1', name: 'Notes', enabled: true, tools: mcpTools, status }],
  async run(...call) {
    // Keeps the whole argument list, options included, to compare with what the service passed on.
    called.push(call);
    return { notes: [{ text: 'Hello', password: 'x', email: 'ada@example.org' }] };
  },
};
/**
 * Takes part in every test, so each listing also shows that a source that throws does not stop the
 * others.
 */
const broken: ConnectorSourceService = {
  source: 'database',
  list: () => {
    throw new Error('Not readable.');
  },
  run: async () => {},
};

/**
 * Has a bearer type but no credential, hence "auth-required" in the listing and no tools under
 * readyOnly.
 */
const SHOP: ApiIntegrationChange = {
  name: 'Shop',
  baseUrl: 'https://shop.example',
  authType: 'bearer',
  endpoints: [
    { id: 'orders', name: '', method: 'GET', path: '/orders' },
    { id: 'drop', name: '', method: 'DELETE', path: '/orders' },
  ],
};

beforeEach(() => {
  provideConnectorSources([workspaceConnectors, mcpConnectors, apiConnectors, broken]);
  mcpTools = [tool('search'), tool('write')];
  // Emptied in place, because the stub pushes to this same array.
  called.length = 0;
});

it('lists what offers tools, whatever becomes of one source', () => {
  apiIntegrationService.upsert(SHOP);
  apiIntegrationService.upsert({ ...SHOP, name: 'Off', enabled: false });
  const workspace = { id: 'orvane.git', toolCount: 11, ...status };
  // Sorted by name. "Off" is missing because it is turned off, and Notes has null permissions
  // because neither of its tools states one.
  expect(service.listConnectors()).toEqual([
    expect.objectContaining({ name: 'Notes', toolCount: 2, permissions: null }),
    expect.objectContaining({
      name: 'Shop',
      permissions: { read: 1, write: 0, destructive: 1 },
      status: 'auth-required',
    }),
    expect.objectContaining({ ...workspace, permissions: { read: 4, write: 7, destructive: 0 } }),
  ]);
  mcpTools.push(tool('read', 'read'));
  // One stated permission is enough to end the null: "search" and "write" state none and count as
  // write, which makes two.
  expect(service.listConnectors()[0]?.permissions).toEqual({ read: 1, write: 2, destructive: 0 });
});

it('finds tools by the id or the name of their connector', () => {
  apiIntegrationService.upsert({ ...SHOP, name: 'Off', enabled: false });
  // Eleven tools of the workspace and two of Notes; the connector that is turned off adds none.
  expect(service.listTools()).toHaveLength(13);
  expect(service.listTools('workspace files & GIT')).toHaveLength(11);
  expect(service.listTools('Off')).toEqual([]);
  // Case and outer blanks do not matter, and findTool also looks at connectors that are turned
  // off.
  expect(service.findTool(' off', 'orders')?.connectorName).toBe('Off');
  expect(service.findTool('', 'orders')).toBeUndefined();

  const { id } = apiIntegrationService.upsert({ ...SHOP, name: 'notes' });
  // Two connectors now answer to this name, so it points to neither; the id still works.
  expect(service.listTools('Notes')).toEqual([]);
  expect(service.listTools(id)).toHaveLength(2);
  expect(service.listTools(id, { readyOnly: true })).toEqual([]);
});

it('runs tools for the assistant, and hides secrets from its model', async () => {
  const note = { text: 'Hello', password: '[redacted]', email: 'ada@example.org' };
  const signal = AbortSignal.timeout(1000);
  const ask = () => service.executeAssistantTool('Notes', 'search', { for: 'a' }, { signal });
  expect(await ask()).toEqual({ notes: [note] });
  expect(called).toEqual([['mcp-1', 'search', { for: 'a' }, { signal }]]);
  expect(listAudit()[0]).toMatchObject({ actor: 'assistant', action: 'Assistant Used Connector' });
  // Only the password is masked here; the email is withheld once the setting below is on.
  expect(logBuffer.all().at(-1)).toMatchObject({ meta: { masked: 1, redactions: { key: 1 } } });

  updateSettings({ maskContactDetailsForModel: true });
  expect(await ask()).toEqual({ notes: [{ ...note, email: '[redacted]' }] });
});

it.each([
  ['Shop', 'drop', 'can delete data and cannot be run from a chat.'],
  ['orvane.git', 'read-workspace-file', 'can only be used from a workflow.'],
  ['Shop', 'none', '"none" is not available on that connector.'],
])('refuses the assistant what it may not call: %s, %s', async (connector, name, reason) => {
  apiIntegrationService.upsert(SHOP);
  // Counted after the upsert, so that only an entry from the refused call could change the number.
  const before = listAudit().length;
  await expect(service.executeAssistantTool(connector, name, {})).rejects.toThrow(reason);
  expect(listAudit()).toHaveLength(before);
});
