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

/** Whether a stored definition names the connector anywhere. */
export function referencesConnector(
  value: unknown,
  identity: ConnectorIdentity,
  depth = 0,
): boolean {
  if (typeof value !== 'object' || value === null || depth > MAX_DEPTH) return false;
  return Object.entries(value).some(([key, member]) => {
    // A request that does not go through its connector keeps the id of the last one.
    const sourceMode = 'sourceMode' in value && value.sourceMode;
    if (key === 'integrationId' && sourceMode && sourceMode !== 'integration') return false;
    const { id, name, manifestId } = identity;
    if (ID_KEYS.has(key) && [id, name, manifestId].some((wanted) => names(member, wanted))) {
      return true;
    }
    if (NAME_KEYS.has(key) && names(member, name)) return true;
    return referencesConnector(member, identity, depth + 1);
  });
}

function names(value: unknown, wanted: string | undefined): boolean {
  if (typeof value !== 'string' || !value.trim() || !wanted) return false;
  const text = value.trim();
  return (connectionIdFromConnector(text) ?? text).toLowerCase() === wanted.toLowerCase();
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
