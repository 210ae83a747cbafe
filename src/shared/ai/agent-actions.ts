/** What the coding agent can do in one turn, in the order in which its model reads it. */
export const AGENT_ACTION_NAMES = [
  'list_files',
  'read_file',
  'search',
  'write_file',
  'patch_file',
  'delete_file',
  'rename_file',
  'create_directory',
  'run_command',
  'fetch_url',
  'call_mcp_tool',
  'use_skill',
  'ask_user',
  'finish',
] as const;
export type AgentActionName = (typeof AGENT_ACTION_NAMES)[number];

/** Nothing can withhold these from the model. */
export const ALWAYS_AVAILABLE_AGENT_ACTIONS: readonly AgentActionName[] = [
  'write_file',
  'create_directory',
  'finish',
];

/** The model has these only where somebody enables them. */
export const OPTIONAL_AGENT_ACTIONS: readonly AgentActionName[] = ['use_skill', 'ask_user'];

const TEXT = { type: 'string' } as const;
const LINE_NUMBER = { type: 'integer', minimum: 1 } as const;

/** The JSON schema of one action. */
export function agentActionJsonSchema(
  excluded: readonly AgentActionName[] = [],
  enabledOptional: readonly AgentActionName[] = [],
) {
  const available = AGENT_ACTION_NAMES.filter(
    (name) =>
      (!excluded.includes(name) || ALWAYS_AVAILABLE_AGENT_ACTIONS.includes(name)) &&
      (!OPTIONAL_AGENT_ACTIONS.includes(name) || enabledOptional.includes(name)),
  );
  return {
    type: 'object',
    properties: {
      action: { type: 'string', enum: available },
      thought: TEXT,
      path: TEXT,
      line_start: LINE_NUMBER,
      line_end: LINE_NUMBER,
      new_path: TEXT,
      contents: TEXT,
      old_str: TEXT,
      new_str: TEXT,
      query: TEXT,
      command: TEXT,
      background: { type: 'boolean' },
      port: { type: 'integer', minimum: 1, maximum: 65_535 },
      url: TEXT,
      server: TEXT,
      tool_name: TEXT,
      tool_input: { type: 'object' },
      name: TEXT,
      arguments: TEXT,
      summary: TEXT,
      question: TEXT,
      options: { type: 'array', items: TEXT, maxItems: 6 },
      multi_select: { type: 'boolean' },
    },
    required: ['action'],
    additionalProperties: false,
  } as const;
}

/** What a model answers with when it must answer with JSON and nobody says with which. */
export const AGENT_ACTION_JSON_SCHEMA = agentActionJsonSchema();
