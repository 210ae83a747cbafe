import { movesElsewhere } from '#shared/connectors/moves-elsewhere';
import {
  askAgainFor,
  hiddenPair,
  isHiddenValue,
  withSecretValues,
} from '#shared/connectors/secret-values';

import type { StoredApiIntegration } from '../../database/repos/api-integration-repo';
import type { ApiIntegrationChange } from './integration-change';

/**
 * Windows see dots in place of keys that were typed in as headers or parameters, and send them back.
 * Puts the stored ones there, unless the connector has moved: they belong to its old address.
 */
export function withKeptValues(
  change: ApiIntegrationChange,
  stored: StoredApiIntegration | null,
): ApiIntegrationChange {
  const given = { headers: change.headers ?? [], endpoints: change.endpoints };
  if (!hiddenPair(given)) return change;
  const isAtHome = stored && !movesElsewhere(stored.baseUrl, change.baseUrl);
  const parts = isAtHome ? withSecretValues(given, stored, isHiddenValue) : given;
  const lost = hiddenPair(parts);
  if (lost) throw new Error(askAgainFor(lost.key));
  return { ...change, ...parts };
}
