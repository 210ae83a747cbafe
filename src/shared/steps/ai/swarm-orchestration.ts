/*
 * Describes the step that lets several agents work on one task, and checks the settings it is
 * given. The agents arrive as one text in either of two notations, a JSON list or lines of "Name:
 * instructions". swarmFaults picks the matching generator, passes its faults on and takes back the
 * names, so that duplicates are found in the same way for both. Faults are yielded and not thrown,
 * which lets a check go on after the first one. The presets come from the list of ready teams, and
 * their agents are written in the JSON notation.
 */
import { messageOf } from '#shared/errors';
import { swarmTeams } from '#shared/steps/ai/swarm-teams';
import {
  faults,
  hasDuplicates,
  isUnset,
  lines,
  number,
  option,
  rules,
  splitAtColon,
} from '#shared/steps/input-rules';
import { byOutputKey } from '#shared/steps/result-key-rules';
import type { StepFacts } from '#shared/steps/step-facts';
import type { WorkflowStep } from '#shared/workflow/definition';
import { isRecord, plainText } from '#shared/workflow/json-value';
import { stringInput } from '#shared/workflow/step-inputs';

/**
 * Both notations share these limits, and both ends count as allowed: 2 and 12 agents pass, 1 and
 * 13 do not.
 */
const MIN_AGENTS = 2;
const MAX_AGENTS = 12;
const MAX_AGENT_NAME = 80;
const MAX_AGENT_INSTRUCTIONS = 4000;

/**
 * The figure is written out here, so it has to be changed together with MAX_AGENT_INSTRUCTIONS.
 */
const TOO_LONG_INSTRUCTIONS = 'instructions exceed 4,000 characters.';

/**
 * Missing agents do not end the check: the rule about mode and approval below is still applied.
 */
function* swarmFaults(step: WorkflowStep): Generator<string> {
  const agents = stringInput(step, 'agents');
  if (!agents) {
    yield 'requires agents (format: "Researcher: instructions", one per line).';
  } else {
    // The first character decides the notation, so a list of lines must not begin with a square
    // bracket. yield* hands on each fault of the chosen generator and then evaluates to the names
    // that it returns.
    const names = yield* agents.startsWith('[') ? jsonAgentFaults(agents) : lineAgentFaults(agents);
    // Names are compared without regard to case, so "Critic" and "critic" clash. Empty names are
    // dropped first, because two unnamed agents are reported for the missing name and not as
    // duplicates.
    if (hasDuplicates(names.filter(Boolean).map((name) => name.toLowerCase()))) {
      yield 'has duplicate agent names.';
    }
  }
  // A blank mode counts as parallel, so between-agents approval is refused there as well. Agents
  // that run side by side leave no moment between them at which to ask.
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
    agents = JSON.parse(json);
  } catch (error) {
    yield `has invalid agent JSON: ${messageOf(error)}`;
    // With no list to look at, the empty names keep the caller from adding a fault about
    // duplicates.
    return names;
  }
  if (!Array.isArray(agents)) {
    yield 'has invalid agent JSON: Agent JSON must be an array.';
    return names;
  }
  // A wrong count does not stop the check, so the entries themselves are still looked at.
  if (agents.length < MIN_AGENTS || agents.length > MAX_AGENTS) {
    yield `requires between ${MIN_AGENTS} and ${MAX_AGENTS} agents.`;
  }
  for (const [index, agent] of agents.entries()) {
    // Positions in the messages count from 1, as a user would.
    const position = index + 1;
    if (!isRecord(agent)) {
      yield `agent ${position} must be an object.`;
      continue;
    }
    // The fallback applies to null or a missing name, not to an empty one: { name: '', role:
    // 'Critic' } is reported as having no name.
    const name = plainText(agent.name ?? agent.role).trim();
    const instructions = plainText(agent.instructions ?? agent.prompt ?? agent.description).trim();
    names.push(name);
    if (!name) yield `agent ${position} requires a name.`;
    // An agent without a name is called by its position, as in: agent "2" requires instructions.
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
  // Too few or too many lines are reported, and the lines are then checked one by one all the
  // same.
  if (agents.length < MIN_AGENTS) yield 'requires at least two agents.';
  if (agents.length > MAX_AGENTS) yield `supports at most ${MAX_AGENTS} agents.`;
  for (const line of agents) {
    // Everything from the first bar on is cut off before the split. "Critic: Find gaps | x" is
    // checked as "Critic: Find gaps", and the options do not count towards the length. A colon
    // after the bar does not help: "Critic | a: b" leaves "Critic", which has no separator.
    const [name, instructions] = splitAtColon(line.replace(/\|.*/s, ''));
    // Undefined means that there was no colon, while empty instructions after a colon get their
    // own message below.
    if (instructions === undefined) {
      yield `has an agent missing a colon separator: "${line}". Format: "Name: instructions"`;
      continue;
    }
    names.push(name);
    if (!name) yield 'has an agent with no name.';
    if (!instructions) yield `agent "${name || '(empty)'}" requires instructions.`;
    if (name.length > MAX_AGENT_NAME) {
      // The name is cut to 80 characters, so that the message stays short however long the name
      // is.
      yield `agent name "${name.slice(0, MAX_AGENT_NAME)}" is too long.`;
    }
    if (instructions.length > MAX_AGENT_INSTRUCTIONS) {
      yield `agent "${name}" ${TOO_LONG_INSTRUCTIONS}`;
    }
  }
  return names;
}

/**
 * resultKeys gives the base key 'swarm' with the endings Summary and Agents; swarmSummary in the
 * contract follows that pattern. The option lists in validate are the values that the defaults,
 * the presets and correctInputs may use.
 */
export const facts: StepFacts = {
  contract: {
    type: 'SWARM_ORCHESTRATION',
    title: 'Swarm Orchestration',
    category: 'ai',
    description: 'Orchestrates multiple collaborative agents in parallel or sequence.',
    inputs: { outputKey: 'swarm' },
    requiredInputs: [],
    outputs: [
      { key: 'swarm', type: 'object', description: 'Swarm results' },
      { key: 'swarmSummary', type: 'string', description: 'Synthesized swarm summary' },
    ],
  },
  destructive: false,
  taskStatus: 'EXECUTING',
  capability: 'run multiple AI agents',
  draftName: 'Swarm Mode',
  spellings: ['SWARM', 'SWARMMODE', 'MULTIAGENT', 'MULTIAGENTORCHESTRATION', 'ORCHESTRATEAGENTS'],
  namesItsResult: true,
  resultKeys: byOutputKey('swarm', 'Summary', 'Agents'),
  validate: rules(
    'Swarm',
    faults(swarmFaults),
    number('maxConcurrency', 1, 6),
    number('timeoutMinutes', 1, 1440),
    option('mode', 'parallel', 'sequential'),
    option('approvalMode', 'none', 'between-agents', 'before-final'),
    option('onReject', 'fail', 'continue'),
    option('synthesize', 'true', 'false', 'last'),
    option('continueOnAgentFailure', 'true', 'false'),
    option('includeContext', 'yes', 'no', 'true', 'false'),
  ),
  minimumSeconds: 300,
  agent: 'required',
  // The prompt becomes the task when there is one, otherwise the incoming message does. The two
  // agents are written as lines, one "Name: instructions" each, and meet the minimum of two.
  defaultInputs: ({ prompt }) => ({
    task: isUnset(prompt) ? '{{ input.message }}' : prompt,
    agents:
      'Researcher: Gather facts, context, constraints, and unknowns.\nReviewer: Check the findings for risks, gaps, and accuracy.',
    mode: 'parallel',
    maxConcurrency: '2',
    approvalMode: 'none',
    timeoutMinutes: '5',
    onReject: 'fail',
    synthesize: 'true',
    includeContext: 'no',
    continueOnAgentFailure: 'true',
    outputKey: 'swarm',
  }),
  // Mends the one pairing that swarmFaults refuses. A missing mode counts as parallel here too: {
  // approvalMode: 'between-agents' } alone gives 'before-final', while with mode 'sequential'
  // nothing is changed. Only the key to replace is returned, and an empty object means no
  // correction.
  correctInputs: ({ mode, approvalMode }) =>
    plainText(mode).toLowerCase() !== 'sequential' &&
    plainText(approvalMode).toLowerCase() === 'between-agents'
      ? { approvalMode: 'before-final' }
      : {},
  editor: {
    group: 'ai',
    description: 'Several agents look at one task, each from its own side, and agree on an answer.',
    icon: 'users',
    alsoFoundAs: 'team, several agents, experts, discuss',
    presets: swarmTeams,
    ownForm: 'settings',
    retryCount: 0,
  },
};
