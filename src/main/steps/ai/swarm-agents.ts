/*
 * Turns what was written about a swarm's specialists into agents with ids, then gives each one a
 * provider. parseSwarmAgents picks a reader, fromRecord for a JSON list or fromLine for lines, and
 * renders the templates in each part only afterwards. Entries without a name or instructions fall
 * out, and the rest are cut to the limit. assignProviders takes that result and needs a chain that
 * is not empty.
 */
import { NonRetryableError } from '#shared/errors';
import type { ResolvedProvider } from '#shared/ai/resolved-provider';
import { lines, splitAtColon } from '#shared/steps/input-rules';
import { isRecord, type JsonRecord, parseJson, plainText } from '#shared/workflow/json-value';
import { templateReference } from '#shared/workflow/step-inputs';

import { slugify } from '../support/slug';
import type { StepInputs } from '../../step-kit/step-inputs';

const MAX_AGENTS = 12;
const MAX_ID_LENGTH = 40;

export interface SwarmAgent {
  readonly id: string;
  readonly name: string;
  readonly instructions: string;
  /** The configured AI agent that it thinks with. */
  readonly providerId?: string;
  readonly model?: string;
}

type WrittenAgent = Omit<SwarmAgent, 'id'>;

/**
 * The specialists of a swarm, from lines ("Name: instructions | model=… | agent=…") or a JSON list.
 * The list is read before its texts are rendered, so that no value can add an agent or break it.
 */
export function parseSwarmAgents(agents: unknown, inputs: StepInputs): SwarmAgent[] {
  const written = (typeof agents === 'string' ? agents : JSON.stringify(agents ?? '')).trim();
  const writtenList = jsonList(written);
  // Such a template makes the list itself.
  const isMade = !writtenList && (templateReference(written) || written.includes('{{#'));
  const text = isMade ? inputs.text('agents') : written;
  const list = writtenList ?? jsonList(text);
  // Parts of a made list are already rendered; a second pass would run templates that came in with
  // a value.
  const render = (part: string) => (isMade ? part : inputs.render(part)).trim();

  // Entries that cannot be read stay as null, so that the index below is still the written
  // position.
  const found = list
    ? list.map((value, index) => (isRecord(value) ? fromRecord(value, index + 1) : null))
    : lines(text).map((line, index) => fromLine(line, index + 1));
  return found
    .flatMap((agent, index) => {
      // Dropped entries still count: when the second line has no name, Bob on the third gets the
      // id 3-bob.
      if (!agent) return [];
      const name = render(agent.name);
      const instructions = render(agent.instructions);
      if (!name || !instructions) return [];
      return {
        id: `${index + 1}-${slugify(name, MAX_ID_LENGTH, 'agent')}`,
        name,
        instructions,
        providerId: render(agent.providerId ?? '') || undefined,
        model: render(agent.model ?? '') || undefined,
      };
    })
    .slice(0, MAX_AGENTS);
}

function jsonList(text: string): unknown[] | undefined {
  const value = text.startsWith('[') ? parseJson(text) : undefined;
  return Array.isArray(value) ? value : undefined;
}

function fromRecord(agent: JsonRecord, position: number): WrittenAgent {
  // Takes the first field that has text after trimming, so a blank name falls through to the role.
  const first = (...fields: readonly string[]) =>
    fields.map((field) => plainText(agent[field]).trim()).find(Boolean) ?? '';
  return {
    name: first('name', 'role') || `Agent ${position}`,
    instructions: first('instructions', 'prompt', 'description'),
    providerId: first('providerId', 'agentId'),
    model: first('model'),
  };
}

function fromLine(line: string, position: number): WrittenAgent | null {
  // "Bob: Check | model = m2" gives first "Bob: Check" and the option "model = m2", so
  // instructions on a line cannot hold a bar.
  const [first, ...options] = line
    .split('|')
    .map((segment) => segment.trim())
    .filter(Boolean);
  if (!first) return null;
  const [before, after] = splitAtColon(first);
  const option = (name: RegExp) =>
    options.map((text) => name.exec(text)?.[1]).find((value) => value !== undefined);
  return {
    name: after === undefined ? `Agent ${position}` : before,
    instructions: after ?? before,
    providerId: option(/^(?:provider|agent)(?:Id)?\s*=\s*(.+)$/i),
    model: option(/^model\s*=\s*(.+)$/i),
  };
}

/** Hands the configured agents out in turn to those who name none. Fails for one that is gone. */
export function assignProviders(
  agents: readonly SwarmAgent[],
  chain: readonly ResolvedProvider[],
): (SwarmAgent & { readonly provider: ResolvedProvider })[] {
  return agents.map((agent, index) => {
    const { name, providerId, model } = agent;
    // The index counts agents that name a provider too: with two entries in the chain, agents 0, 1
    // and 2 would get entries 0, 1 and 0.
    const provider = providerId
      ? chain.find(({ id }) => id === providerId)
      : chain[index % chain.length];
    // The model goes into a copy, since several agents can share one entry of the chain.
    if (provider) return { ...agent, provider: model ? { ...provider, model } : provider };
    throw new NonRetryableError(
      `Swarm specialist "${name}" selects configured agent "${providerId}", but that agent is no longer ready. Choose another configured agent.`,
    );
  });
}
