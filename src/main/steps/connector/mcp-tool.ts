import { standInStep } from '../stand-in-step';

export const handler = standInStep('MCP_TOOL');
