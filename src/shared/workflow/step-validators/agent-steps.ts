/*
 * Finds faults in the configured inputs of steps that put work before AI models, and words them
 * for the person who configures the step. The generators yield one sentence ending per fault and
 * go on where the rest can still be read, so one pass can report several. Lists of routes and
 * agents are taken apart entry by entry; the names gathered on the way then serve the checks
 * across the whole list, such as duplicates and the fallback route. The exported map ties the
 * rules to step types, and STEP_INPUT_VALIDATORS merges it with the maps of the other step
 * families.
 */
import { messageOf } from '#shared/errors';
import type { WorkflowStep } from '#shared/workflow/definition';
import { isRecord, plainText } from '#shared/workflow/json-value';
import { executionEnvironmentIssues, isTemplate, stringInput } from '#shared/workflow/step-inputs';
import {
  fault,
  faults,
  first,
  hasDuplicates,
  lines,
  number,
  option,
  required,
  rules,
  whole,
} from '#shared/workflow/step-validators/rules';

/** Steps that put work before AI models, alone or as a team. */

const MAX_ROUTES = 50;
const MAX_ROUTE_DESCRIPTION = 500;
const MIN_AGENTS = 2;
const MAX_AGENTS = 12;
const MAX_AGENT_NAME = 80;
const MAX_AGENT_INSTRUCTIONS = 4000;

/**
 * The limit is written out in words here, so this text must change together with
 * MAX_AGENT_INSTRUCTIONS.
 */
const TOO_LONG_INSTRUCTIONS = 'instructions exceed 4,000 characters.';

function* routeFaults(step: WorkflowStep): Generator<string> {
  const routes = lines(stringInput(step, 'routes'));
  if (routes.length > MAX_ROUTES) yield `supports at most ${MAX_ROUTES} routes.`;
  const keys: string[] = [];
  for (const line of routes) {
    const [key, description] = splitAtColon(line);
    // Undefined means that there was no colon, while an empty text means that nothing followed it.
    // Such a line adds no key, so it takes no part in the checks after the loop.
    if (description === undefined) {
      yield `has a route missing a colon separator: "${line}". Format: "key: description"`;
      continue;
    }
    // Kept before its form is checked: a malformed key still counts as a duplicate or as the
    // target of the fallback, which spares the reader a second, misleading fault. In lower case,
    // "Bug" and "bug" are the same route.
    keys.push(key.toLowerCase());
    if (!/^[A-Za-z][A-Za-z0-9_-]{0,63}$/.test(key)) {
      yield `has invalid route key "${key}". Use 1-64 letters, numbers, underscores, or hyphens, starting with a letter.`;
    }
    if (!description) yield `route "${key || '(empty)'}" requires a description.`;
    if (description.length > MAX_ROUTE_DESCRIPTION) {
      yield `route "${key}" description exceeds ${MAX_ROUTE_DESCRIPTION} characters.`;
    }
  }
  if (hasDuplicates(keys)) yield 'has duplicate route keys.';
  // With any other onFailure, fallbackRoute is not looked at, even if it is filled in.
  if (stringInput(step, 'onFailure') !== 'fallback') return;
  const fallback = stringInput(step, 'fallbackRoute');
  if (!fallback) {
    yield 'requires fallbackRoute when onFailure is fallback.';
  } else if (!keys.includes(fallback.toLowerCase())) {
    yield `fallback route "${fallback}" is not one of its configured route keys.`;
  }
}

function* swarmFaults(step: WorkflowStep): Generator<string> {
  const agents = stringInput(step, 'agents');
  if (!agents) {
    yield 'requires agents (format: "Researcher: instructions", one per line).';
  } else {
    // yield* passes on the faults of the chosen reader and then evaluates to what that generator
    // returns, the agent names. An opening bracket is what marks the text as JSON.
    const names = yield* agents.startsWith('[') ? jsonAgentFaults(agents) : lineAgentFaults(agents);
    // Empty names are dropped first, as they already have a fault of their own and two of them
    // would also be reported as duplicates.
    if (hasDuplicates(names.filter(Boolean).map((name) => name.toLowerCase()))) {
      yield 'has duplicate agent names.';
    }
  }
  // An empty mode counts as parallel, so between-agents approval is a fault unless sequential mode
  // is named.
  const mode = stringInput(step, 'mode') || 'parallel';
  if (mode === 'parallel' && stringInput(step, 'approvalMode') === 'between-agents') {
    yield 'cannot use between-agents approval in parallel mode. Choose sequential mode or before-final approval.';
  }
}

/** Agents as a JSON list. Gives their names. */
function* jsonAgentFaults(json: string): Generator<string, string[]> {
  const names: string[] = [];
  let agents: unknown;
  try {
    // Parsed here directly because the message of the parser's error becomes part of the fault.
    agents = JSON.parse(json);
  } catch (error) {
    yield `has invalid agent JSON: ${messageOf(error)}`;
    return names;
  }
  if (!Array.isArray(agents)) {
    yield 'has invalid agent JSON: Agent JSON must be an array.';
    return names;
  }
  // A wrong count does not end the check: the entries are still examined, so their faults show up
  // in the same pass.
  if (agents.length < MIN_AGENTS || agents.length > MAX_AGENTS) {
    yield `requires between ${MIN_AGENTS} and ${MAX_AGENTS} agents.`;
  }
  for (const [index, agent] of agents.entries()) {
    const position = index + 1;
    if (!isRecord(agent)) {
      yield `agent ${position} must be an object.`;
      continue;
    }
    // The second name is used only when the first is null or undefined. An agent with name "" and
    // role "Critic" therefore has no name.
    const name = plainText(agent.name ?? agent.role).trim();
    const instructions = plainText(agent.instructions ?? agent.prompt ?? agent.description).trim();
    names.push(name);
    if (!name) yield `agent ${position} requires a name.`;
    // Agents without a name are identified by their position, counted from 1.
    if (!instructions) yield `agent "${name || position}" requires instructions.`;
    if (name.length > MAX_AGENT_NAME) {
      yield `agent ${position} name exceeds ${MAX_AGENT_NAME} characters.`;
    }
    if (instructions.length > MAX_AGENT_INSTRUCTIONS) {
      yield `agent "${name || position}" ${TOO_LONG_INSTRUCTIONS}`;
    }
  }
  return names;
}

/** Agents as lines of "Name: instructions", with options after a bar. Gives their names. */
function* lineAgentFaults(text: string): Generator<string, string[]> {
  const names: string[] = [];
  const agents = lines(text);
  if (agents.length < MIN_AGENTS) yield 'requires at least two agents.';
  if (agents.length > MAX_AGENTS) yield `supports at most ${MAX_AGENTS} agents.`;
  for (const line of agents) {
    // The options are cut off before the split, so a colon among them cannot pass for the
    // separator: "Ann: check | x: y" gives "Ann" and "check", while "Ann | x: y" has no colon left
    // and is reported.
    const [name, instructions] = splitAtColon(line.replace(/\|.*/s, ''));
    if (instructions === undefined) {
      yield `has an agent missing a colon separator: "${line}". Format: "Name: instructions"`;
      continue;
    }
    names.push(name);
    if (!name) yield 'has an agent with no name.';
    if (!instructions) yield `agent "${name || '(empty)'}" requires instructions.`;
    if (name.length > MAX_AGENT_NAME) {
      // The name is shortened to the permitted length so that an overlong one does not flood the
      // message.
      yield `agent name "${name.slice(0, MAX_AGENT_NAME)}" is too long.`;
    }
    if (instructions.length > MAX_AGENT_INSTRUCTIONS) {
      yield `agent "${name}" ${TOO_LONG_INSTRUCTIONS}`;
    }
  }
  return names;
}

/** The trimmed texts before and after the first colon; only the first when there is no colon. */
function splitAtColon(line: string): [before: string, after?: string] {
  const colon = line.indexOf(':');
  // "Ann: see: log" gives "Ann" and "see: log", "Ann:" gives "Ann" and an empty text, and "Ann"
  // gives a single entry, which callers recognise by the undefined second one.
  return colon < 0 ? [line.trim()] : [line.slice(0, colon).trim(), line.slice(colon + 1).trim()];
}

export const agentStepValidators = {
  AI_TRANSFORM: rules(
    'AI Transform',
    required('prompt', 'requires a prompt.'),
    whole('maxPages', 1, 20),
  ),
  AGENTIC_CODING: rules(
    'Agentic coding',
    executionEnvironmentIssues,
    whole('maxContextTokens', 1000, 2_000_000),
    number('maxIterations', 1, 60),
  ),
  TASK_EXECUTION: rules(
    'Task Execution',
    fault((step) => {
      const text = stringInput(step, 'subTaskTimeoutMs');
      const value = Number(text);
      // Text that is no number becomes NaN, which fails both comparisons and so is reported. Both
      // ends are allowed: 5000 passes and 4999 does not. A template passes because its value is
      // not known yet.
      return !text || isTemplate(text) || (value >= 5000 && value <= 3_600_000)
        ? undefined
        : `has an invalid subTaskTimeoutMs "${text}". Provide a number between 5000 and 3600000 (ms).`;
    }),
  ),
  AGENT_ROUTER: rules(
    'Router',
    first(
      required('routes', 'requires at least one route (format: "key: description", one per line).'),
      faults(routeFaults),
      option('onFailure', 'fail', 'fallback'),
    ),
  ),
  SWARM_ORCHESTRATION: rules(
    'Swarm',
    faults(swarmFaults),
    number('maxConcurrency', 1, 6),
    number('timeoutMinutes', 1, 1440),
    option('mode', 'parallel', 'sequential'),
    option('approvalMode', 'none', 'between-agents', 'before-final'),
    option('onReject', 'fail', 'continue'),
    option('synthesize', 'true', 'false'),
    option('continueOnAgentFailure', 'true', 'false'),
    option('includeContext', 'yes', 'no', 'true', 'false'),
  ),
};
