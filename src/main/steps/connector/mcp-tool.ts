import { standInStep } from '../stand-in-step';

export const handler = standInStep('MCP_TOOL', (settings) => ({
  connector: settings.shown(['connectorId', 'serverId'], '(not selected)'),
  tool: settings.shown('toolName', '(not selected)'),
  arguments: settings.isSet('arguments') ? 'configured' : 'none',
  outputKey: settings.key('outputKey', 'mcpResult'),
}));
