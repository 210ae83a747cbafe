import {
  COST_SCOPE_TYPES,
  type CostDecision,
  type CostQualityConfiguration,
  type CostUsageEvent,
  DEFAULT_CONFIGURATION,
} from '#shared/governance/cost-quality';

import { getDb, now, withTransaction } from '../database/client';
import type { Records } from '../database/records';
import { settingsRepo } from '../database/repos/settings-repo';
import { normalizeConfiguration } from './cost-configuration';
import { callsIn, eventScope, sumMoney } from './spending';

/** Newest first. */
interface History {
  readonly usage: readonly CostUsageEvent[];
  readonly decisions: readonly CostDecision[];
}

export interface CostQualityState extends History {
  readonly version: 1;
  readonly configuration: CostQualityConfiguration;
}

/** Holds the user's configuration beside what was spent on this machine. */
export const COST_STATE_KEY = 'cost-quality.governance.v1';

/**
 * The whole state can be megabytes, too much to write for every AI call. What happened since it was
 * last written lies here, and joins it once there is this much.
 */
const LATEST_KEY = 'cost-quality.governance.latest.v1';
const MAX_LATEST = 150;

const MAX_USAGE = 10_000;
const MAX_DECISIONS = 500;

const NOTHING: History = { usage: [], decisions: [] };

export class UnreadableCostStateError extends Error {
  readonly code = 'COST_GOVERNANCE_UNREADABLE';

  constructor(cause: unknown) {
    super(
      'Cost and quality governance data is unreadable. AI execution is blocked until it is repaired.',
      { cause },
    );
  }
}

/** The state of an open database, and the part of its history that only lies under `LATEST_KEY`. */
interface Loaded {
  readonly state: CostQualityState;
  readonly latest: History;
}

const loaded = new WeakMap<Records, Loaded>();

/** The stored state, which is read once. Where there is none, a new one begins. */
export const loadState = (): CostQualityState => load().state;

function load(): Loaded {
  return loaded.get(getDb()) ?? remember(read());
}

function remember(current: Loaded): Loaded {
  loaded.set(getDb(), current);
  return current;
}

function read(): Loaded {
  const stored = settingsRepo.get(COST_STATE_KEY);
  if (stored === undefined) {
    return write({ version: 1, configuration: DEFAULT_CONFIGURATION, ...NOTHING });
  }
  const storedLatest = settingsRepo.get(LATEST_KEY);
  try {
    const { version, configuration, ...history }: Partial<Record<string, unknown>> = Object(
      JSON.parse(stored),
    );
    if (version !== 1) throw new Error(`The version is ${String(version)}.`);
    const latest = storedLatest === undefined ? NOTHING : toHistory(JSON.parse(storedLatest));
    return {
      state: {
        version,
        configuration: normalizeConfiguration(configuration),
        ...joined(latest, toHistory(history)),
      },
      latest,
    };
  } catch (error) {
    throw new UnreadableCostStateError(error);
  }
}

/** The entries were written by this file, so only the lists are checked. */
function toHistory(stored: unknown): History {
  const { usage, decisions }: Partial<History> = Object(stored);
  if (!Array.isArray(usage) || !Array.isArray(decisions)) throw new Error('A list is missing.');
  return { usage, decisions };
}

const joined = (newer: Partial<History>, older: History): History => ({
  usage: withinLimit([...(newer.usage ?? []), ...older.usage]),
  decisions: [...(newer.decisions ?? []), ...older.decisions].slice(0, MAX_DECISIONS),
});

/**
 * The newest calls, each by itself. Those before them in the same month become one entry for all that
 * they have in common: budgets must count what they cost.
 */
function withinLimit(usage: readonly CostUsageEvent[]): readonly CostUsageEvent[] {
  if (usage.length <= MAX_USAGE) return usage;
  const month = usage[0]?.recordedAt.slice(0, 7) ?? '';
  const older = usage.slice(MAX_USAGE).filter(({ recordedAt }) => recordedAt.startsWith(month));
  const alike = Map.groupBy(older, (event) =>
    JSON.stringify([
      event.estimatedCostUsd === null,
      ...COST_SCOPE_TYPES.map((type) => eventScope(event, type)),
    ]),
  );
  return [...usage.slice(0, MAX_USAGE), ...Array.from(alike.values(), sumOf)];
}

function sumOf(events: readonly CostUsageEvent[]): CostUsageEvent {
  return events.reduce((sum, event) => ({
    ...sum,
    taskId: null,
    calls: callsIn([sum, event]),
    inputTokens: sum.inputTokens + event.inputTokens,
    outputTokens: sum.outputTokens + event.outputTokens,
    estimatedCostUsd:
      sum.estimatedCostUsd === null
        ? null
        : sumMoney([sum.estimatedCostUsd, event.estimatedCostUsd]),
  }));
}

/** Adds what just happened. It is stored when this returns. */
export function addToState(news: Partial<History>): void {
  const before = load();
  const state = { ...before.state, ...joined(news, before.state) };
  const latest = joined(news, before.latest);
  if (latest.usage.length + latest.decisions.length > MAX_LATEST) {
    saveState(state);
    return;
  }
  settingsRepo.set(LATEST_KEY, JSON.stringify(latest));
  remember({ state, latest });
}

export function saveState(state: CostQualityState): void {
  remember(write(state));
}

function write(state: CostQualityState): Loaded {
  withTransaction(() => {
    settingsRepo.set(COST_STATE_KEY, JSON.stringify(state));
    settingsRepo.remove(LATEST_KEY);
  });
  return { state, latest: NOTHING };
}

/** Moves a state that cannot be read to keys of its own, which it returns, so that a new one begins. */
export function setStateAside(): string[] {
  const time = now();
  return withTransaction(() =>
    [COST_STATE_KEY, LATEST_KEY].flatMap((key) => {
      const stored = settingsRepo.get(key);
      if (stored === undefined) return [];
      const keptAs = `${key}.damaged.${time}`;
      settingsRepo.set(keptAs, stored);
      settingsRepo.remove(key);
      return keptAs;
    }),
  );
}
