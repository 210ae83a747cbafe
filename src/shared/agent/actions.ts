interface ActionFacts {
  /** What the policy editor calls it. Without a label, no policy can take it away. */
  readonly label?: string;
  /** It may change files or more, so it can need an approval. */
  readonly changes?: true;
  /** It only finds something out. Doing so again and again gets nowhere. */
  readonly explores?: true;
  /** Whether the model is offered it always, only on request, or until it is withheld. */
  readonly offered?: 'always' | 'on request';
}

/** What the coding agent can do in one turn, in the order in which its model reads it. */
const ACTIONS = {
  list_files: { label: 'List files', explores: true },
  read_file: { label: 'Read files', explores: true },
  search: { label: 'Search', explores: true },
  write_file: { label: 'Write files', changes: true, offered: 'always' },
  patch_file: { label: 'Edit files', changes: true },
  delete_file: { label: 'Delete files', changes: true },
  rename_file: { label: 'Rename / move', changes: true },
  create_directory: { label: 'Create folders', changes: true, offered: 'always' },
  run_command: { label: 'Run commands', changes: true },
  fetch_url: { label: 'Fetch URLs', explores: true },
  call_mcp_tool: { label: 'MCP tools', changes: true },
  use_skill: { explores: true, offered: 'on request' },
  ask_user: { explores: true, offered: 'on request' },
  finish: { offered: 'always' },
} as const satisfies Record<string, ActionFacts>;

export type AgentActionName = keyof typeof ACTIONS;

const isActionName = (value: unknown): value is AgentActionName =>
  typeof value === 'string' && Object.hasOwn(ACTIONS, value);

export const AGENT_ACTION_NAMES = Object.keys(ACTIONS).filter(isActionName);

const factsOf = (name: AgentActionName): ActionFacts => ACTIONS[name];
const actionsThat = (test: (facts: ActionFacts) => boolean): readonly AgentActionName[] =>
  AGENT_ACTION_NAMES.filter((name) => test(factsOf(name)));

export const MUTATING_AGENT_TOOLS = actionsThat(({ changes }) => changes === true);
export const READ_ONLY_AGENT_ACTIONS = actionsThat(({ explores }) => explores === true);
/** Nothing can withhold these from the model. */
export const ALWAYS_AVAILABLE_AGENT_ACTIONS = actionsThat(({ offered }) => offered === 'always');
/** The model has these only where somebody enables them. */
export const OPTIONAL_AGENT_ACTIONS = actionsThat(({ offered }) => offered === 'on request');
/** No tool scope restricts these. */
export const UNRESTRICTED_AGENT_ACTIONS = actionsThat(({ label }) => label === undefined);

/** The tools that a policy can allow one by one. */
export const CONFIGURABLE_AGENT_TOOLS = AGENT_ACTION_NAMES.flatMap((id) => {
  const { label, changes } = factsOf(id);
  return label === undefined ? [] : [{ id, label, mutating: changes === true }];
});

const TEXT = { type: 'string' } as const;
const FLAG = { type: 'boolean' } as const;
const LINE_NUMBER = { type: 'integer', minimum: 1 } as const;

/** What an action can carry beside its name, as JSON schemas. */
const FIELDS = {
  /** Why the model does this. */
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
  /** Starts a service that goes on, instead of waiting for the command's end. */
  background: FLAG,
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
  multi_select: FLAG,
} as const;

interface ValueOf {
  string: string;
  integer: number;
  boolean: boolean;
  object: Readonly<Record<string, unknown>>;
  array: readonly string[];
}
type Fields = {
  readonly [Name in keyof typeof FIELDS]?: ValueOf[(typeof FIELDS)[Name]['type']];
};

/** One step that the agent's model has chosen. Each action reads the fields that it needs. */
export interface AgentAction extends Fields {
  readonly action: AgentActionName;
  /**
   * Where a command runs, below the workspace; in the workspace itself when absent. No model sends
   * this: it is for commands that Orvane starts for the agent.
   */
  readonly cwd?: string;
}

const FITS: { readonly [Type in keyof ValueOf]: (value: unknown) => boolean } = {
  string: (value) => typeof value === 'string',
  integer: (value) => Number.isFinite(value),
  boolean: (value) => typeof value === 'boolean',
  object: (value) => typeof value === 'object' && value !== null && !Array.isArray(value),
  array: (value) => Array.isArray(value) && value.every((item) => typeof item === 'string'),
};

/**
 * The action that a value describes, or undefined when it names none. A field of another type than
 * the action can use counts as missing, so that the model is told what to send.
 */
export function readAgentAction(value: unknown): AgentAction | undefined {
  const given: Readonly<Record<string, unknown>> = Object(value);
  if (!isActionName(given.action)) return undefined;
  const fields = Object.entries(FIELDS).filter(([name, { type }]) => FITS[type](given[name]));
  return {
    action: given.action,
    ...Object.fromEntries(fields.map(([name]) => [name, given[name]])),
  };
}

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
    properties: { action: { type: 'string', enum: available }, ...FIELDS },
    required: ['action'],
    additionalProperties: false,
  } as const;
}

/** What a model answers with when it must answer with JSON and nobody says with which. */
export const AGENT_ACTION_JSON_SCHEMA = agentActionJsonSchema();
