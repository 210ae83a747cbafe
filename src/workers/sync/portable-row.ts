import { withoutSecretValues } from '#shared/connectors/secret-values';
import { LOGINS, SEALED_LOGINS } from '#shared/redaction/logins';
import type { SyncedRow } from '#shared/worker-calls/sync';

/** By table: what is left out inside of columns that do travel, because it is a secret. */
const CLEANERS: Readonly<Record<string, (row: SyncedRow) => SyncedRow>> = {
  workflow_definitions: withoutLogins,
  workflow_versions: withoutLogins,
  api_integrations: withoutKeys,
};

export const portableRow = (table: string, row: SyncedRow): SyncedRow =>
  CLEANERS[table]?.(row) ?? row;

/** They are sealed with a key that no other computer has. */
function withoutLogins(row: SyncedRow): SyncedRow {
  const text = row['json_content'];
  if (typeof text !== 'string') return row;
  return { ...row, json_content: text.replace(SEALED_LOGINS, '').replace(LOGINS, '') };
}

function withoutKeys(row: SyncedRow): SyncedRow {
  const { headers, endpoints } = withoutSecretValues({
    headers: JSON.parse(String(row['headers_json'] ?? '[]')),
    endpoints: JSON.parse(String(row['endpoints_json'] ?? '[]')),
  });
  return {
    ...row,
    headers_json: JSON.stringify(headers),
    endpoints_json: JSON.stringify(endpoints),
  };
}

const SENSITIVE =
  /(?:^|_)(?:secret|password|passwd|token|api_key|apikey|auth_value|authvalue|credential|private_key|privatekey)(?:$|_)/i;

/** Whether a column sounds as if no other computer may see it. */
export const looksSensitive = (column: string): boolean => SENSITIVE.test(column);
