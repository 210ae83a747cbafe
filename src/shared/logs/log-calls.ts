import type { LogEntry } from '#shared/log-entry';
import type { LogExportContents, LogQuery } from '#shared/logs/log-query';
import type { ExportedFile } from '#shared/records/exported-file';

/** Where the log stands: its folder, and the newest entries as the main process remembers them. */
interface LogSource {
  readonly folder: string;
  /** Oldest first. */
  readonly recent: readonly LogEntry[];
}

/** What a support bundle tells beside the log. */
export interface SupportFacts {
  readonly application: object;
  readonly environment: object;
  readonly health: object;
  readonly metrics: object;
  readonly system: object;
}

/** What the thread that reads the log does. */
export interface LogCalls {
  query: { input: LogSource & { readonly query: LogQuery }; result: readonly LogEntry[] };
  export: {
    input: LogSource & { readonly query: LogQuery; readonly exportsFolder: string };
    result: ExportedFile;
  };
  supportBundle: {
    input: LogSource & {
      readonly exportsFolder: string;
      readonly facts: SupportFacts;
      /** Folders whose paths name the user, each with what the bundle calls it. */
      readonly folders: readonly (readonly [folder: string, name: string])[];
    };
    result: ExportedFile;
  };
  readExport: {
    input: { readonly path: string; readonly limit: number };
    result: LogExportContents;
  };
}
