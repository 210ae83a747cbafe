/*
 * Checks how the two lists of agentActionJsonSchema change the offered action names.
 */
import { expect, it } from 'vitest';

import { AGENT_ACTION_JSON_SCHEMA, agentActionJsonSchema } from './agent-actions';

it('offers the actions that are neither optional nor withheld', () => {
  const offered = (...lists: Parameters<typeof agentActionJsonSchema>) =>
    agentActionJsonSchema(...lists).properties.action.enum;

  // Fourteen names less the two optional ones.
  expect(AGENT_ACTION_JSON_SCHEMA.properties.action.enum).toHaveLength(12);
  expect(offered([], ['ask_user']).slice(-3)).toEqual(['call_mcp_tool', 'ask_user', 'finish']);
  // Of the three withheld names two are always available, so only "read_file" goes: 12 becomes 11.
  const withheld = offered(['finish', 'write_file', 'read_file']);
  expect(withheld).toHaveLength(11);
  expect(withheld).not.toContain('read_file');
});
