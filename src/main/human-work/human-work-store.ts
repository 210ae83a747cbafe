/*
 * Stores all items as one JSON list under a single setting, so each write replaces the whole list.
 */
import type { HumanWorkItem } from '#shared/records/human-work';
import { isRecord } from '#shared/workflow/json-value';

import { safeParse } from '../database/client';
import { settingsRepo } from '../database/repos/settings-repo';

const SETTING = 'workflow.human-work.v1';
const MAX_ITEMS = 500;

/** The last 500 items, newest first. One damaged item does not lose the others. */
export function readHumanWork(): HumanWorkItem[] {
  // A missing setting or anything but a list reads as no items.
  const stored = safeParse<unknown>(settingsRepo.get(SETTING) ?? null, null);
  return Array.isArray(stored) ? stored.filter(isItem).slice(0, MAX_ITEMS) : [];
}

/**
 * Callers put new items first, since the cut takes from the end.
 */
export function writeHumanWork(items: readonly HumanWorkItem[]): void {
  settingsRepo.set(SETTING, JSON.stringify(items.slice(0, MAX_ITEMS)));
}

/**
 * Checks just these fields; the others are taken as stored.
 */
function isItem(entry: unknown): entry is HumanWorkItem {
  return (
    isRecord(entry) &&
    [entry.id, entry.taskId, entry.status].every((text) => typeof text === 'string') &&
    Array.isArray(entry.comments) &&
    Array.isArray(entry.evidenceIds)
  );
}
