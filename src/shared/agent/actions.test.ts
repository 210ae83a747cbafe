import { expect, it } from 'vitest';

import {
  AGENT_ACTION_JSON_SCHEMA,
  AGENT_ACTION_NAMES,
  agentActionJsonSchema,
  OPTIONAL_AGENT_ACTIONS,
} from './actions';

it('offers the actions that are neither optional nor withheld', () => {
  const offered = (...lists: Parameters<typeof agentActionJsonSchema>) =>
    agentActionJsonSchema(...lists).properties.action.enum;
  const usual = AGENT_ACTION_NAMES.filter((name) => !OPTIONAL_AGENT_ACTIONS.includes(name));

  expect(AGENT_ACTION_JSON_SCHEMA.properties.action.enum).toEqual(usual);
  expect(offered([], ['ask_user']).slice(-3)).toEqual(['call_mcp_tool', 'ask_user', 'finish']);
  expect(offered(['finish', 'write_file', 'read_file'])).toEqual(
    usual.filter((name) => name !== 'read_file'),
  );
});
