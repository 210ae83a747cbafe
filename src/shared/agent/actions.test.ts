/*
 * Pins down which actions a model is offered, how an action is put into words and which of its
 * fields survive reading.
 */
import { expect, it } from 'vitest';

import {
  AGENT_ACTION_JSON_SCHEMA,
  AGENT_ACTION_NAMES,
  agentActionJsonSchema,
  describeAgentAction,
  OPTIONAL_AGENT_ACTIONS,
  readAgentAction,
} from './actions';

it('offers the actions that are neither optional nor withheld', () => {
  const offered = (...lists: Parameters<typeof agentActionJsonSchema>) =>
    agentActionJsonSchema(...lists).properties.action.enum;
  const usual = AGENT_ACTION_NAMES.filter((name) => !OPTIONAL_AGENT_ACTIONS.includes(name));

  expect(AGENT_ACTION_JSON_SCHEMA.properties.action.enum).toEqual(usual);
  expect(usual).not.toContain('ask_user');
  expect(offered([], ['ask_user'])).toContain('ask_user');
  // Excluding `finish` and `write_file` has no effect because they are always available, so only
  // `read_file` drops out.
  expect(offered(['finish', 'write_file', 'read_file'])).toEqual(
    usual.filter((name) => name !== 'read_file'),
  );
});

it('describes an action by what it has', () => {
  expect(describeAgentAction({ action: 'list_files' })).toBe('listing "."');
  // The missing `new_str` counts as 0 characters.
  expect(describeAgentAction({ action: 'patch_file', path: 'a', old_str: 'xy' })).toBe(
    'patching "a" (2→0 chars)',
  );
});

it('reads the fields that an action can use', () => {
  const given = { action: 'run_command', command: 'npm start', url: 1, query: null };
  const read = { action: 'run_command', command: 'npm start' };
  expect(readAgentAction({ ...given, port: 8080 })).toEqual({ ...read, port: 8080 });
  // Zero, a fraction, a number above 65535 and a string are each dropped as a port, while the
  // action itself is still read.
  for (const port of [0, 3.5, 70_000, '80'])
    expect(readAgentAction({ ...given, port })).toEqual(read);
});
