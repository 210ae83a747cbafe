import type { z } from 'zod';

import { parseJson } from '#shared/workflow/json-value';

import { settingsRepo } from '../database/repos/settings-repo';

const MOST_RECEIPTS = 1000;

/** The receipts under a key of the settings, newest first. One that cannot be read is left out. */
export function readReceipts<Schema extends z.ZodType>(
  key: string,
  schema: Schema,
): z.infer<Schema>[] {
  const stored = parseJson(settingsRepo.get(key) ?? '');
  if (!Array.isArray(stored)) return [];
  return stored.flatMap((entry) => schema.safeParse(entry).data ?? []).slice(0, MOST_RECEIPTS);
}

export const writeReceipts = (key: string, receipts: readonly object[]): void =>
  settingsRepo.set(key, JSON.stringify(receipts.slice(0, MOST_RECEIPTS)));
