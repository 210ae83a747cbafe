import { type Entry, fromBufferPromise } from 'yauzl';

/** Small files can unpack to more than any memory holds. */
const MOST_UNPACKED_BYTES = 500 * 1024 * 1024;

/** The parts of an office document, which is a ZIP archive of texts. */
export interface OfficeFile {
  readonly paths: readonly string[];
  /** The text of a part; undefined when there is none of exactly this name. */
  read(path: string): Promise<string | undefined>;
}

export async function openOfficeFile(bytes: Buffer): Promise<OfficeFile> {
  const archive = await fromBufferPromise(bytes, { lazyEntries: true }).catch((cause: unknown) => {
    throw new Error(
      'This is not an office document that can be read. It may be damaged, protected with a password, or in an older format.',
      { cause },
    );
  });
  const entries = new Map<string, Entry>();
  let unpacked = 0;
  for await (const entry of archive.eachEntry()) {
    entries.set(entry.fileName, entry);
    unpacked += entry.uncompressedSize;
    if (unpacked > MOST_UNPACKED_BYTES) {
      throw new Error('This document unpacks to more than 500 MB. Split it into smaller ones.');
    }
  }
  return {
    paths: [...entries.keys()],
    async read(path) {
      const entry = entries.get(path);
      if (!entry) return undefined;
      // Fails for a part that is longer than it says.
      const stream = await archive.openReadStreamPromise(entry);
      return Buffer.concat(await stream.toArray()).toString();
    },
  };
}
