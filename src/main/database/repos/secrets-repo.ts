import type { SecretKeyEntry } from '#shared/records/secret';

import { encryptSecret } from '../../core/crypto';
import { getDb, getRawDb, now } from '../client';
import { secrets } from '../schema/settings';
import { readToken } from './read-token';

const WORKFLOW_SECRET_PREFIX = 'workflow:';

export function workflowSecretStorageKey(workflowId: string, name: string): string {
  return `${WORKFLOW_SECRET_PREFIX}${workflowId}:${name}`;
}

/** The parts of a workflow's storage key, or null: the key is then the name of a global secret. */
export function parseWorkflowSecretKey(key: string): { workflowId: string; name: string } | null {
  if (!key.startsWith(WORKFLOW_SECRET_PREFIX)) return null;
  const scoped = key.slice(WORKFLOW_SECRET_PREFIX.length);
  const colon = scoped.indexOf(':');
  const name = scoped.slice(colon + 1);
  return colon > 0 && name ? { workflowId: scoped.slice(0, colon), name } : null;
}

/** The name that a key has in the list of a workflow, or in the global one; null hides it there. */
export function displaySecretKey(key: string, workflowId?: string): string | null {
  const scoped = parseWorkflowSecretKey(key);
  if (workflowId === undefined) return scoped ? null : key;
  return scoped?.workflowId === workflowId ? scoped.name : null;
}

/** Named secrets for workflow templates, encrypted. Without a workflow id, the global ones. */
export const secretsRepo = {
  list(workflowId?: string): SecretKeyEntry[] {
    return getDb()
      .list(secrets)
      .flatMap((row) => {
        const name = displaySecretKey(row.key, workflowId);
        if (name === null) return [];
        const { createdAt, updatedAt } = row;
        const isLost = decrypt(row) === null;
        return [{ key: name, createdAt, updatedAt, ...(isLost && { isLost }) }];
      });
  },

  /** A workflow's own secret goes before the global one of its name. */
  getValue(name: string, workflowId?: string): string | null {
    const own = workflowId === undefined ? null : find(storageKey(name, workflowId));
    const row = own ?? find(name);
    return row && decrypt(row);
  },

  /** The values of all global secrets. Those that can no longer be read are left out. */
  getAll: (): Record<string, string> => readable(undefined),

  /** The same, with the workflow's own secrets on top. */
  getForWorkflow: (workflowId: string): Record<string, string> => ({
    ...readable(undefined),
    ...readable(workflowId),
  }),

  set(name: string, value: string, workflowId?: string): void {
    const valueEnc = encryptSecret(value);
    getRawDb()
      .prepare(
        `INSERT INTO secrets (key, value_enc, created_at, updated_at) VALUES (:key, :valueEnc, :time, :time)
         ON CONFLICT (key) DO UPDATE SET value_enc = :valueEnc, updated_at = :time`,
      )
      .run({ key: storageKey(name, workflowId), valueEnc, time: now() });
  },

  delete(name: string, workflowId?: string): void {
    getDb().delete(secrets, { key: storageKey(name, workflowId) });
  },
};

interface StoredSecret {
  readonly key: string;
  readonly valueEnc: string;
}

function storageKey(name: string, workflowId?: string): string {
  return workflowId === undefined ? name : workflowSecretStorageKey(workflowId, name);
}

const find = (key: string): StoredSecret | null => getDb().one(secrets, { key });

function readable(workflowId: string | undefined): Record<string, string> {
  const values: Record<string, string> = {};
  for (const row of getDb().list(secrets)) {
    const name = displaySecretKey(row.key, workflowId);
    const value = name === null ? null : decrypt(row);
    if (name !== null && value !== null) values[name] = value;
  }
  return values;
}

const decrypt = ({ key, valueEnc }: StoredSecret) => readToken(valueEnc, `secret ${key}`);
