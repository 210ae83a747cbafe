import { ACTION_FIELDS, type ActionFields, readActionFields } from './action-fields';
import type { ToolFacts } from './agent-tool';
import { AGENT_TOOLS } from './agent-tools';

export type AgentActionName = keyof typeof AGENT_TOOLS;

export const isAgentActionName = (value: unknown): value is AgentActionName =>
  typeof value === 'string' && Object.hasOwn(AGENT_TOOLS, value);

export const AGENT_ACTION_NAMES = Object.keys(AGENT_TOOLS).filter(isAgentActionName);

/** All that is known of what an action uses. */
export const factsOf = ({ action }: Pick<AgentAction, 'action'>): ToolFacts => AGENT_TOOLS[action];

const actionsThat = (test: (facts: ToolFacts) => boolean): readonly AgentActionName[] =>
  AGENT_ACTION_NAMES.filter((name) => test(AGENT_TOOLS[name]));

export const MUTATING_AGENT_TOOLS = actionsThat(({ effect }) => effect === 'changes');
/** These look at more than one thing. */
export const EXPLORING_AGENT_ACTIONS = actionsThat(({ effect }) => effect === 'explores');
export const READ_ONLY_AGENT_ACTIONS = actionsThat(
  ({ effect }) => effect === 'explores' || effect === 'reads',
);
/** Nothing can withhold these from the model. */
export const ALWAYS_AVAILABLE_AGENT_ACTIONS = actionsThat(({ offered }) => offered === 'always');
/** The model has these only where somebody enables them. */
export const OPTIONAL_AGENT_ACTIONS = actionsThat(
  ({ offered }) => offered !== 'always' && offered !== 'usually',
);
/** No tool scope restricts these. */
export const UNRESTRICTED_AGENT_ACTIONS = actionsThat(({ label }) => label === null);

/** The tools that a policy can allow one by one. */
export const CONFIGURABLE_AGENT_TOOLS = AGENT_ACTION_NAMES.flatMap((id) => {
  const { label, effect } = AGENT_TOOLS[id];
  return label === null ? [] : [{ id, label, mutating: effect === 'changes' }];
});

/** One step that the agent's model has chosen. Each action reads the fields that it needs. */
export interface AgentAction extends ActionFields {
  readonly action: AgentActionName;
  /**
   * Where a command runs, below the workspace; in the workspace itself when absent. No model sends
   * this: it is for commands that Orvane starts for the agent.
   */
  readonly cwd?: string;
}

/**
 * The action that a value describes, or undefined when it names none. A field of another type than
 * the action can use counts as missing, so that the model is told what to send. Many models call the
 * contents of a file "content".
 */
export function readAgentAction(value: unknown): AgentAction | undefined {
  const given: Readonly<Record<string, unknown>> = Object(value);
  return isAgentActionName(given.action)
    ? { action: given.action, ...readActionFields({ contents: given.content, ...given }) }
    : undefined;
}

/** Whether it changes the files at its paths, and nothing else. */
export const changesFilesOnly = (action: AgentAction): boolean => {
  const { effect, isForFiles } = factsOf(action);
  return effect === 'changes' && isForFiles;
};

/** Empty texts are something to write into a file, and nothing else. */
const MAY_BE_EMPTY: readonly string[] = ['contents', 'old_str', 'new_str'];

/** Whether an action lacks what it needs to change anything. Its tool tells the model. */
export function isIncomplete(action: AgentAction): boolean {
  const facts = factsOf(action);
  return (
    facts.effect === 'changes' &&
    facts.needs.some((name) => {
      const value = action[name];
      return value === undefined || (value === '' && !MAY_BE_EMPTY.includes(name));
    })
  );
}

/** What an action does, in a few words that go on a sentence. */
export const describeAgentAction = (action: AgentAction): string =>
  factsOf(action).describe(action);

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
    properties: { action: { type: 'string', enum: available }, ...ACTION_FIELDS },
    required: ['action'],
    additionalProperties: false,
  } as const;
}

/** What a model answers with when it must answer with JSON and nobody says with which. */
export const AGENT_ACTION_JSON_SCHEMA = agentActionJsonSchema();
