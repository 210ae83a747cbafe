import { counted } from '#shared/text/counted';

/** What one model did in project builds on this machine. */
export interface BuildHistoryEntry {
  readonly model: string;
  readonly completed: number;
  /** Builds that failed because of the model. */
  readonly modelFailures: number;
  readonly lastFailureMessage?: string | null;
}

export interface BuildSuitability {
  readonly level: SuitabilityLevel;
  /** A few words, or none. */
  readonly badge: string;
  readonly headline: string;
  readonly detail: string;
  /** Whether builds on this machine tell it, and not the size of the model. */
  readonly fromObservedRuns: boolean;
}

/** Better first. */
const LEVELS = ['proven', 'untested', 'caution', 'unreliable'] as const;
export type SuitabilityLevel = (typeof LEVELS)[number];

/** How the coding skills of an agent's model were measured. Better first. */
const MEASUREMENT_TIER = ['verified', 'unmeasured', 'rejected'] as const;
export type CodingMeasurement = (typeof MEASUREMENT_TIER)[number];

/** Smaller models often stall in a whole build. */
const BUILD_CAPABLE_MIN_BILLIONS = 7;
const UNRELIABLE_FAILURE_THRESHOLD = 2;

/** How fit a model is for a whole project build. What it did here outweighs its size. */
export function assessModelBuildSuitability(facts: {
  readonly model: string;
  readonly history?: BuildHistoryEntry | undefined;
}): BuildSuitability {
  const model = facts.model.trim();
  const { completed = 0, modelFailures: failed = 0, lastFailureMessage } = facts.history ?? {};
  if (failed >= UNRELIABLE_FAILURE_THRESHOLD && failed > completed) {
    return {
      level: 'unreliable',
      badge: 'stalls on builds',
      headline: `${model} has failed ${failed} builds on this machine.`,
      detail: sentences(
        completed > 0
          ? `It completed ${completed}, so it is not impossible — just unreliable for work this size.`
          : 'It has not completed one yet.',
        lastFailureMessage && `Last failure: ${lastFailureMessage}`,
        'Choose a stronger coding agent, or split the spec into smaller pieces before retrying.',
      ),
      fromObservedRuns: true,
    };
  }
  if (completed > 0) {
    return {
      level: 'proven',
      badge: failed > 0 ? `${completed} built` : 'proven here',
      headline: `${model} has completed ${counted(completed, 'build')} on this machine.`,
      detail: failed > 0 ? `It also failed ${failed}, which is normal for harder specs.` : '',
      fromObservedRuns: true,
    };
  }
  if (failed > 0) {
    return {
      level: 'caution',
      badge: 'failed once',
      headline: `${model} failed its only build attempt on this machine.`,
      detail: sentences(
        lastFailureMessage && `Reason: ${lastFailureMessage}`,
        'One failure can be the spec rather than the model — but it has not finished a build here yet.',
      ),
      fromObservedRuns: true,
    };
  }
  const billions = parseParameterBillions(model);
  if (billions !== null && billions < BUILD_CAPABLE_MIN_BILLIONS) {
    const size = formatBillions(billions);
    return {
      level: 'caution',
      badge: `${size} — may stall`,
      headline: `${model} is a ${size} model, which often stalls on multi-step builds.`,
      detail:
        'It passed the coding checks, which are short single-step exercises. A full build runs up to 20 steps — exploring, writing files, running commands and recovering from errors — and models under 7B commonly run out of actions without writing any implementation. Expect to retry with a larger agent if it stalls.',
      fromObservedRuns: false,
    };
  }
  return {
    level: 'untested',
    badge: '',
    headline: `${model} has not run a build on this machine yet.`,
    detail: '',
    fromObservedRuns: false,
  };
}

/** The same agents, the fittest for a build first. Without a history only the measurement counts. */
export function orderAgentsForBuild<Agent>(
  agents: readonly Agent[],
  accessors: {
    readonly measurementOf: (agent: Agent) => CodingMeasurement;
    readonly modelOf: (agent: Agent) => string | null | undefined;
  },
  history: readonly BuildHistoryEntry[] | null,
): Agent[] {
  const recordRank = (agent: Agent) => {
    const model = accessors.modelOf(agent)?.trim();
    if (!history) return 0;
    if (!model) return LEVELS.indexOf('untested');
    const entry = history.find((each) => each.model === model);
    return LEVELS.indexOf(assessModelBuildSuitability({ model, history: entry }).level);
  };
  return agents
    .map((agent) => ({
      agent,
      tier: MEASUREMENT_TIER.indexOf(accessors.measurementOf(agent)),
      record: recordRank(agent),
    }))
    .sort((one, other) => one.tier - other.tier || one.record - other.record)
    .map(({ agent }) => agent);
}

const MIXTURE_SIZE = /(?<![a-z0-9])(\d{1,2})\s*x\s*(\d+(?:\.\d+)?)\s*b(?![a-z0-9])/;
const PLAIN_SIZE = /(?<![a-z0-9.])(\d+(?:\.\d+)?)\s*b(?![a-z0-9])/;

/** The number of parameters that a model's name tells, as in "mixtral:8x7b" and "phi3:3.8b". */
export function parseParameterBillions(model: string): number | null {
  const name = model.trim().toLowerCase();
  const mixture = MIXTURE_SIZE.exec(name);
  if (mixture) return Number(mixture[1]) * Number(mixture[2]) || null;
  const billions = Number(PLAIN_SIZE.exec(name)?.[1]);
  return billions > 0 && billions < 1000 ? billions : null;
}

function formatBillions(billions: number): string {
  return `${Number.isInteger(billions) ? billions : billions.toFixed(1)}B`;
}

function sentences(...parts: (string | null | undefined)[]): string {
  return parts.filter(Boolean).join(' ');
}
