import { connectionIdFromConnector } from '#shared/steps/database/database-connector';
import { counted } from '#shared/text/counted';

/** Under what a definition may name a connector. */
export interface ConnectorIdentity {
  readonly id: string;
  /** Absent when another connector of its kind bears the same name: then it means neither. */
  readonly name?: string;
  /** Of the connector that it was installed from, which steps from elsewhere name. */
  readonly manifestId?: string;
}

export interface ConnectorUsage {
  readonly kind: 'workflow' | 'dashboard' | 'app' | 'form';
  readonly id: string;
  readonly name: string;
  /** The screen on which it is changed. */
  readonly route: string;
}

const ID_KEYS = new Set(['connectionId', 'connectorId', 'integrationId', 'serverId']);
const NAME_KEYS = new Set(['connectorName', 'integrationName', 'connectionName']);
const MAX_DEPTH = 40;
const NAMED_IN_MESSAGE = 4;

/** What a stored definition calls its connectors, in lower case. */
export interface NamedConnectors {
  /** Where an id is expected. Many steps have a name there. */
  readonly ids: Set<string>;
  readonly names: Set<string>;
}

/** Finds all that the definition names, at any depth. */
export function connectorsNamedIn(
  value: unknown,
  found: NamedConnectors = { ids: new Set(), names: new Set() },
  depth = 0,
): NamedConnectors {
  if (typeof value !== 'object' || value === null || depth > MAX_DEPTH) return found;
  // A request that does not go through its connector keeps the id of the last one.
  const sourceMode = 'sourceMode' in value && value.sourceMode;
  const isLeftOver = sourceMode && sourceMode !== 'integration';
  for (const [key, member] of Object.entries(value)) {
    if (key === 'integrationId' && isLeftOver) continue;
    if (typeof member === 'object') connectorsNamedIn(member, found, depth + 1);
    else if (typeof member === 'string' && member.trim()) {
      if (ID_KEYS.has(key)) found.ids.add(plainName(member));
      else if (NAME_KEYS.has(key)) found.names.add(plainName(member));
    }
  }
  return found;
}

export function isNamed(
  { id, name, manifestId }: ConnectorIdentity,
  { ids, names }: NamedConnectors,
): boolean {
  const has = (named: Set<string>, wanted = '') => named.has(wanted.toLowerCase());
  return [id, name, manifestId].some((wanted) => has(ids, wanted)) || has(names, name);
}

function plainName(value: string): string {
  const text = value.trim();
  return (connectionIdFromConnector(text) ?? text).toLowerCase();
}

/** Why a connector cannot be removed: "The connector "Shop" is still used by 2 workflows (…)". */
export function connectorInUseMessage(
  kindLabel: string,
  name: string,
  usages: readonly ConnectorUsage[],
): string {
  const counts = [...Map.groupBy(usages, ({ kind }) => kind)].map(([kind, { length }]) =>
    counted(length, kind),
  );
  const named = usages.slice(0, NAMED_IN_MESSAGE).map((usage) => `"${usage.name}"`);
  const more =
    usages.length > NAMED_IN_MESSAGE ? ` and ${usages.length - NAMED_IN_MESSAGE} more` : '';
  return `The ${kindLabel} "${name}" is still used by ${counts.join(', ')} (${named.join(', ')}${more}). Point them at another connection, or remove them, before deleting it.`;
}
