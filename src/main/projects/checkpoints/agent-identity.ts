/*
 * Describes how the agent now in use differs from the one recorded earlier. identityOf flattens an
 * attempt into one record, and identityChanges compares two such records key by key, leaving to
 * isChanged what counts as a difference and to shown how values are printed.
 */
import { isDeepStrictEqual } from 'node:util';

import { startOf } from '#shared/text/start-of';

import type { NewAttempt } from './spec-checkpoint';

export type AgentIdentity = Readonly<Record<string, unknown>>;

const LABELS: Readonly<Record<string, string>> = {
  provider: 'provider',
  model: 'model',
  protocol: 'protocol',
  runtimeVersion: 'Ollama runtime',
};
/** Every spec that is built adds to it. */
const ALWAYS_CHANGING: readonly string[] = ['memoryHash'];
/** Nothing is known of these before the model is measured. */
const MEASURED: readonly string[] = ['modelDigest', 'runtimeVersion'];

const MAX_SHOWN = 24;
const SHOWN_OF_LONG = 8;

/**
 * The provenance is spread last, so a key of the same name in it would win.
 */
export const identityOf = ({
  provider,
  model,
  protocol,
  provenance,
}: Pick<NewAttempt, 'provider' | 'model' | 'protocol' | 'provenance'>): AgentIdentity => ({
  provider,
  model,
  protocol,
  ...provenance,
});

/** What tells two agents apart, for people. Empty for the same one. */
export function identityChanges(before: AgentIdentity, now: AgentIdentity): string[] {
  // Goes through the keys of now only, so a key that exists just in before is not reported.
  const changed = Object.keys(now).filter((key) => isChanged(key, before[key], now[key]));
  if (changed.length === 0) return [];
  if (Object.keys(before).length === 0) return ['no recorded agent identity'];
  const others = changed.filter((key) => !LABELS[key]);
  return [
    ...changed
      .filter((key) => LABELS[key])
      .map((key) => `${LABELS[key]} ${shown(before[key])} to ${shown(now[key])}`),
    ...(others.length > 0 ? [`${others.join(', ')} changed`] : []),
  ];
}

/**
 * The defaults turn undefined into null, so a missing key equals one stored as null.
 */
function isChanged(key: string, before: unknown = null, now: unknown = null): boolean {
  if (ALWAYS_CHANGING.includes(key)) return false;
  if (MEASURED.includes(key) && (before === null || now === null)) return false;
  return !isDeepStrictEqual(before, now);
}

function shown(value: unknown): string {
  if (value === null || value === undefined) return 'none';
  const text = typeof value === 'string' ? value : JSON.stringify(value);
  // A text of 24 characters is shown whole; one of 25 is cut with a limit of 8.
  return text.length > MAX_SHOWN ? `${startOf(text, SHOWN_OF_LONG)}…` : text;
}
