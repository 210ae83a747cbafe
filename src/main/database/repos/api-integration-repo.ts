import type { ApiEndpoint, ApiParameter } from '#shared/records/api-endpoint';
import type { ApiIntegration } from '#shared/records/integration';

import { encryptSecret, IV_LENGTH, TAG_LENGTH } from '../../core/crypto';
import { Id } from '../../core/ids';
import { getDb, now, safeParse } from '../client';
import { apiIntegrations } from '../schema/integrations';
import type { RecordOf } from '../table';
import { readToken } from './read-token';
import { openKeys, sealKeys } from './typed-keys';

type IntegrationRow = RecordOf<typeof apiIntegrations>;

/** An imported API with its credential. This record never leaves the main process. */
export interface StoredApiIntegration extends Omit<ApiIntegration, 'hasCredential' | 'authValue'> {
  readonly authValue: string | null;
}

export type ApiIntegrationInput = Pick<StoredApiIntegration, 'name' | 'baseUrl'> &
  Partial<Omit<StoredApiIntegration, 'createdAt' | 'updatedAt'>>;

export const apiIntegrationRepo = {
  /** By category, then by name. */
  list: (): StoredApiIntegration[] =>
    getDb()
      .list(apiIntegrations, { order: ['category asc', 'name asc'] })
      .map(toIntegration),

  get(id: string): StoredApiIntegration | null {
    const row = getDb().one(apiIntegrations, { id });
    return row && toIntegration(row);
  },

  /** Whether a credential is stored that can no longer be decrypted. It counts as missing. */
  hasUnreadCredential(id: string): boolean {
    const row = getDb().one(apiIntegrations, { id });
    return row !== null && isUnread(row);
  },

  /**
   * Stores an API with exactly the given credential: none removes a stored one. Only one that cannot
   * be read stays, while the API signs in at the same place: a backup may bring back its key.
   */
  upsert(input: ApiIntegrationInput): StoredApiIntegration {
    const { authType = 'none', enabled = true, sourceType = 'manual' } = input;
    const credential = authType === 'oauth2' ? null : trimmed(input.authValue);
    const baseUrl = input.baseUrl.trim();
    const stored = input.id ? getDb().one(apiIntegrations, { id: input.id }) : null;
    const staysUnread =
      stored?.authType === authType && stored.baseUrl === baseUrl && isUnread(stored);
    const time = now();
    const { headers, endpoints } = sealKeys({
      headers: input.headers ?? [],
      endpoints: input.endpoints ?? [],
    });
    return toIntegration(
      getDb().upsert(
        apiIntegrations,
        {
          id: input.id || Id.apiIntegration(),
          name: input.name.trim(),
          category: (input.category || 'General').trim(),
          description: input.description?.trim() ?? '',
          baseUrl,
          enabled,
          authType,
          authHeader: trimmed(input.authHeader),
          authQueryParam: trimmed(input.authQueryParam),
          authValue: credential ? encryptSecret(credential) : staysUnread ? stored.authValue : null,
          sourceType,
          sourceUri: trimmed(input.sourceUri),
          headersJson: JSON.stringify(headers),
          endpointsJson: JSON.stringify(endpoints),
          allowInsecureTls: input.allowInsecureTls,
          createdAt: time,
          updatedAt: time,
        },
        ['createdAt'],
      ),
    );
  },

  /** Removes also a credential that cannot be read. */
  forgetCredential: (id: string): void =>
    void getDb().update(apiIntegrations, { id }, { authValue: null }),

  remove: (id: string): void => void getDb().delete(apiIntegrations, { id }),
};

const trimmed = (text: string | null | undefined) => text?.trim() || null;

function toIntegration({
  headersJson,
  endpointsJson,
  ...row
}: IntegrationRow): StoredApiIntegration {
  const parts = {
    headers: safeParse<ApiParameter[]>(headersJson, []),
    endpoints: safeParse<ApiEndpoint[]>(endpointsJson, []),
  };
  return {
    ...row,
    ...openKeys(parts, `API ${row.name}`),
    authValue: readCredential(row),
    allowInsecureTls: row.allowInsecureTls ?? false,
  };
}

/** Credentials from before encryption are plain. A token that cannot be read must never be sent. */
function readCredential({ name, authValue }: Pick<IntegrationRow, 'name' | 'authValue'>) {
  return authValue && isToken(authValue) ? readToken(authValue, `API ${name}`) : authValue;
}

const isUnread = (row: IntegrationRow): boolean =>
  Boolean(row.authValue) && readCredential(row) === null;

function isToken(text: string): boolean {
  const bytes = Buffer.from(text, 'base64');
  return bytes.length >= IV_LENGTH + TAG_LENGTH && bytes.toString('base64') === text;
}
