/*
 * Reduces two manifests to comparable scopes and reports what was gained, lost or altered between
 * them. Operations, sign-in and webhook trigger are compared as stable JSON text, hosts and
 * methods as sets. The lists of gains and losses then decide the risk.
 */
import { stableJson } from '#shared/workflow/stable-json';

import { writesRemoteData } from './connector-manifest';
import type { ConnectorManifest } from './manifest-fields';

/** What a new version of a connector may do that an earlier one could not, and the reverse. */
export interface PermissionDiff {
  /**
   * A gain outweighs a loss: swapping one host for another is "expanded".
   */
  readonly risk: 'expanded' | 'reduced' | 'none';
  readonly addedHosts: readonly string[];
  readonly removedHosts: readonly string[];
  readonly addedMethods: readonly string[];
  readonly removedMethods: readonly string[];
  /** By their ids, as those that follow. */
  readonly addedOperations: readonly string[];
  readonly removedOperations: readonly string[];
  /**
   * Ids found in both versions whose operations differ in any way, even in the description.
   */
  readonly changedOperations: readonly string[];
  readonly authChanged: boolean;
  /**
   * True for the first operation that writes; a further one beside it leaves this false.
   */
  readonly remoteWriteAccessAdded: boolean;
  /**
   * Reported for display or other checks, but without effect on "risk".
   */
  readonly webhookTriggerChanged: boolean;
}

/**
 * The newer manifest comes first. Swapping the arguments would turn gains into losses.
 */
export function connectorPermissionDiff(
  candidate: ConnectorManifest,
  baseline: ConnectorManifest,
): PermissionDiff {
  const now = scopeOf(candidate);
  const before = scopeOf(baseline);
  // A non-empty list in here makes the risk "expanded", so a new list belongs here only if it
  // means more access.
  const added = {
    addedHosts: onlyIn(now.hosts, before.hosts),
    addedMethods: onlyIn(now.methods, before.methods),
    addedOperations: onlyIn(now.operations, before.operations),
    changedOperations: [...now.operations.keys()]
      .filter((id) => before.operations.has(id))
      .filter((id) => now.operations.get(id) !== before.operations.get(id))
      .toSorted(),
  };
  const removed = {
    removedHosts: onlyIn(before.hosts, now.hosts),
    removedMethods: onlyIn(before.methods, now.methods),
    removedOperations: onlyIn(before.operations, now.operations),
  };
  // Any difference counts as an expansion, since the texts do not tell which sign-in reaches
  // further.
  const authChanged = now.auth !== before.auth;
  const remoteWriteAccessAdded = now.writes && !before.writes;
  const isExpanded = hasAny(added) || authChanged || remoteWriteAccessAdded;
  return {
    risk: isExpanded ? 'expanded' : hasAny(removed) ? 'reduced' : 'none',
    ...added,
    ...removed,
    authChanged,
    remoteWriteAccessAdded,
    webhookTriggerChanged: now.webhookTrigger !== before.webhookTrigger,
  };
}

/** What a manifest asks for, in a form to compare. */
const scopeOf = ({ permissions, operations, auth, webhookTrigger }: ConnectorManifest) => ({
  hosts: new Set(permissions.hosts.map((host) => host.toLowerCase())),
  methods: new Set(permissions.methods),
  operations: new Map(operations.map((operation) => [operation.id, stableJson(operation)])),
  auth: stableJson(auth),
  webhookTrigger: stableJson(webhookTrigger),
  writes: operations.some(writesRemoteData),
});

/**
 * A Set and a Map both fit, as a Set's keys() gives its values.
 */
interface Keyed {
  keys(): Iterable<string>;
  has(key: string): boolean;
}

/**
 * Sorted, so the order in a manifest does not show in the result.
 */
const onlyIn = (one: Keyed, other: Keyed): string[] =>
  [...one.keys()].filter((key) => !other.has(key)).toSorted();

/**
 * Takes lists alone, which is why the booleans are kept out of "added" and "removed".
 */
const hasAny = (lists: Readonly<Record<string, readonly string[]>>): boolean =>
  Object.values(lists).some(({ length }) => length > 0);
