import type { ScanCalls } from '#shared/worker-calls/scan';

import { WorkThread } from './work-thread';

/** The first look at a large project reads all of it. */
const TIMEOUT_MS = 10 * 60_000;
const IDLE_MS = 5 * 60_000;

class FolderReader {
  readonly #thread = new WorkThread<ScanCalls>('scan');
  readonly #idle = setTimeout(() => this.#end(), IDLE_MS).unref();
  #calls = 0;

  constructor(private readonly root: string) {}

  readonly call: WorkThread<ScanCalls>['call'] = async (name, input) => {
    this.#calls++;
    try {
      return await this.#thread.call(name, input, { timeoutMs: TIMEOUT_MS });
    } finally {
      this.#calls--;
      this.#idle.refresh();
    }
  };

  #end(): void {
    if (this.#calls > 0) return;
    readers.delete(this.root);
    this.#thread.end();
  }
}

const readers = new Map<string, FolderReader>();

/**
 * The thread that reads a folder. It remembers the hashes of the files for as long as somebody asks
 * for them, and no other folder has to wait for it.
 */
export function folderReader(root: string): FolderReader {
  const reader = readers.get(root) ?? new FolderReader(root);
  readers.set(root, reader);
  return reader;
}
