/*
 * Checks which connector tools may fill a picker, against one made-up connector whose run function
 * notes each call. The first test covers finding the connector and a failed answer, the second the
 * refusals that must come before any call.
 */
import { expect, it } from 'vitest';

import type { ToolPermission } from '#shared/connectors/tool-permission';

import { provideConnectorSources } from '../../integrations/tools/connector-tool-service';
import { connectorItems } from './connector-items';

const tool = (name: string, permission: ToolPermission | null) => ({
  name,
  description: '',
  inputSchema: null,
  permission,
});
const called: string[] = [];
provideConnectorSources([
  {
    source: 'api',
    list: () => [
      {
        id: 'shop-1',
        name: 'Shop',
        enabled: true,
        tools: [tool('list', 'read'), tool('add', 'write'), tool('unclear', null)],
        status: { status: 'ready', statusLabel: 'Ready', statusDetail: '' },
      },
    ],
    // Without q the tool answers 503, which lets one tool serve for both success and failure.
    async run(_id, name, { q }) {
      called.push(name);
      return q ? { ok: true, status: 200, body: [q] } : { ok: false, status: 503, body: null };
    },
  },
]);

// No connector has the id "shop-9", so the name has to find it, and "shop" must match "Shop"
// despite the capital.
it('reads from a connector that has another id on this machine', async () => {
  const request = { connectorId: 'shop-9', connectorName: 'shop', toolName: 'list' };
  expect(await connectorItems({ ...request, arguments: { q: 'oak' } })).toEqual({ data: ['oak'] });
  await expect(connectorItems(request)).rejects.toThrow('"list" returned HTTP 503');
});

it.each([
  ['add', '"add" changes data, so it cannot fill a picker. Choose a read-only capability.'],
  ['unclear', '"unclear" does not declare that it only reads data, so it cannot fill a picker.'],
  ['gone', '"gone" is not available on that connector. Re-select the source on this field.'],
])('never calls the tool "%s"', async (toolName, message) => {
  // The list is shared, and the first test leaves two calls in it.
  called.length = 0;
  await expect(connectorItems({ connectorId: 'shop-1', toolName })).rejects.toThrow(message);
  expect(called).toEqual([]);
});
