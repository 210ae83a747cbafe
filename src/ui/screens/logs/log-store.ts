import { Service, computed, inject, signal } from '@angular/core';

import { IPC, IPC_EVENTS } from '#shared/channels';
import { LOG_LEVELS, type LogEntry } from '#shared/log-entry';
import { type LogExportContents, type LogQuery, logEntryIdentity } from '#shared/logs/log-query';
import type { ExportedFile } from '#shared/records/exported-file';

import { IpcClient } from '../../services/ipc-client';
import { LatestRequest } from '../../services/latest-request';

const MOST_ENTRIES = 1000;
const FIRST_LOAD = 500;
const RANKS: Readonly<Record<string, number>> = LOG_LEVELS;

export type LogFilters = Pick<LogQuery, 'search' | 'level' | 'component'>;

/** The newest entries of the application's own log. It follows new ones as long as the window lives. */
@Service()
export class LogStore {
  private readonly ipc = inject(IpcClient);
  private readonly request = new LatestRequest();
  private readonly state = {
    logs: signal<readonly LogEntry[]>([]),
    streaming: signal(true),
    components: signal<ReadonlySet<string>>(new Set()),
  };
  /** The filters of what is shown. */
  private query: LogFilters = {};
  /** What arrived while a request was under way would be missing in its answer. */
  private live: readonly { readonly entry: LogEntry; readonly number: number }[] = [];
  private lastNumber = 0;

  /** Newest first. */
  readonly logs = this.state.logs.asReadonly();
  /** Whether new entries show at once. A text search is a snapshot. */
  readonly streaming = this.state.streaming.asReadonly();
  /** Every component that has logged something, by name. */
  readonly components = computed(() => [...this.state.components()].sort());

  constructor() {
    this.ipc.on(IPC_EVENTS.logAppended, (entries) => this.append(entries));
  }

  async load(): Promise<void> {
    await this.show({}, () => this.ipc.invoke(IPC.logs.get, { limit: FIRST_LOAD }));
  }

  async search(filters: LogFilters): Promise<void> {
    await this.show(filters, () => this.ipc.invoke(IPC.logs.search, filters));
  }

  /** What is on its way will not be shown any more. */
  invalidatePendingSearch(): void {
    this.request.begin();
  }

  /** Writes the entries that the filters of the list match to a file. */
  export(): Promise<ExportedFile> {
    return this.ipc.invoke(IPC.logs.export, this.query);
  }

  async openExport(path: string, mode: 'open' | 'reveal'): Promise<void> {
    await this.ipc.invoke(IPC.logs.openExport, { path, mode });
  }

  readExport(path: string): Promise<LogExportContents> {
    return this.ipc.invoke(IPC.logs.readExport, { path });
  }

  private append(entries: readonly LogEntry[]): void {
    const numbered = entries.map((entry) => ({ entry, number: ++this.lastNumber }));
    this.live = [...this.live, ...numbered].slice(-MOST_ENTRIES);
    this.remember(entries);
    if (!this.streaming()) return;
    const wanted = entries.filter((entry) => matches(entry, this.query)).reverse();
    if (wanted.length === 0) return;
    this.state.logs.update((logs) => [...wanted, ...logs].slice(0, MOST_ENTRIES));
  }

  private async show(
    filters: LogFilters,
    request: () => Promise<readonly LogEntry[]>,
  ): Promise<void> {
    const isLatest = this.request.begin();
    const askedAt = this.lastNumber;
    const snapshot = await request();
    if (!isLatest()) return;
    this.query = filters;
    this.state.streaming.set(!filters.search);
    this.remember(snapshot);
    const since = this.streaming()
      ? this.live
          .filter(({ entry, number }) => number > askedAt && matches(entry, filters))
          .map(({ entry }) => entry)
          .reverse()
      : [];
    const once = new Map<string, LogEntry>();
    for (const entry of [...since, ...snapshot]) {
      const identity = logEntryIdentity(entry);
      if (!once.has(identity)) once.set(identity, entry);
    }
    this.state.logs.set([...once.values()].slice(0, MOST_ENTRIES));
  }

  private remember(entries: readonly LogEntry[]): void {
    const known = this.state.components();
    const fresh = entries.flatMap(({ component }) => component || []);
    if (fresh.some((component) => !known.has(component))) {
      this.state.components.set(new Set([...known, ...fresh]));
    }
  }
}

function matches(entry: LogEntry, { level, component }: LogFilters): boolean {
  const rankOf = (name: string) => RANKS[name] ?? 99;
  return (
    (!level || rankOf(entry.level) <= rankOf(level)) &&
    (!component || entry.component === component)
  );
}
