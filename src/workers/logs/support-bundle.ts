import type { LogEntry } from '#shared/log-entry';
import type { SupportFacts } from '#shared/logs/log-calls';
import type { ExportedFile } from '#shared/records/exported-file';

import { diagnosticSanitizer, type FolderNames } from './diagnostic-text';
import { writeExportedFile } from './exported-file';

/** The command channel logs the calls that failed. */
const COMMAND_CHANNEL = 'ipc';
const MOST_FAILED_CALLS = 100;

const PRIVACY = {
  collection: 'local-only until the user explicitly shares this file',
  included:
    'application identity, operating-system summary, health, aggregate runtime metrics, recent sanitized warnings and errors',
  excluded:
    'secrets, credentials, prompts, document content, database records, workspace files and full configuration',
  redactionsApplied: true,
};

/** Writes one report about the application and its recent troubles, without what is private. */
export function writeSupportBundle(
  directory: string,
  facts: SupportFacts,
  entries: readonly LogEntry[],
  folders: FolderNames,
): Promise<ExportedFile> {
  const { sanitizeText, sanitizeValue } = diagnosticSanitizer(folders);
  const recent = entries.map(({ timestamp, level, message, component, meta }) => ({
    timestamp,
    level,
    message: sanitizeText(message),
    ...(component && { component }),
    ...(meta && { meta: sanitizeValue(meta, 'meta') }),
  }));
  const levelCounts: Record<string, number> = {};
  for (const { level } of recent) levelCounts[level] = (levelCounts[level] ?? 0) + 1;
  const createdAt = new Date().toISOString();
  const bundle = {
    schemaVersion: 1,
    createdAt,
    privacy: PRIVACY,
    ...facts,
    logs: { levelCounts, recent },
    failingIpc: recent
      .filter(({ component }) => component === COMMAND_CHANNEL)
      .slice(0, MOST_FAILED_CALLS),
  };
  return writeExportedFile(
    directory,
    `orvane-support-${createdAt.replaceAll(/[:.]/g, '-')}.json`,
    JSON.stringify(bundle, null, 2),
    recent.length,
  );
}
