/*
 * Fetches an archive into a staging folder, compares its SHA-256 checksum with the published one,
 * unpacks it with `tar` and moves the single folder inside to its final place. The checksum is
 * computed while the bytes are being written, so the file is not read a second time. The caller
 * provides an empty staging folder and removes it afterwards, whatever the outcome.
 */
import { createHash } from 'node:crypto';
import { createWriteStream } from 'node:fs';
import { mkdir, readdir, rename, rm } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { Readable, Transform } from 'node:stream';
import { pipeline } from 'node:stream/promises';

import { orvaneFetch } from '#node/network/outbound-fetch';
import { startProcess } from '#node/processes/start-process';

const MAX_ARCHIVE_BYTES = 1024 ** 3;
/**
 * Covers the whole transfer, as the signal also aborts a body that is still being read.
 */
const DOWNLOAD_LIMIT_MS = 30 * 60_000;
const UNPACK_LIMIT_MS = 5 * 60_000;

export interface VerifiedArchive {
  readonly url: string;
  readonly fileName: string;
  /**
   * SHA-256 in lower-case hex: it is compared as text with what `digest('hex')` returns.
   */
  readonly checksum: string;
  /** Whose checksum it is: "nodejs.org". */
  readonly publisher: string;
  /** "Could not download …", followed by the status of the answer. */
  readonly failure: string;
}

/**
 * Downloads and unpacks an archive, and puts its folder in the place of `installRoot`. That happens
 * last: before the checksum has matched and all is unpacked, nothing changes there.
 */
export async function installVerifiedArchive(
  archive: VerifiedArchive,
  staging: string,
  installRoot: string,
): Promise<void> {
  // `basename` drops any folders in the name, so the download stays inside the staging folder.
  const file = join(staging, basename(archive.fileName));
  if ((await download(archive, file)) !== archive.checksum) {
    throw new Error(
      `The downloaded archive does not match the checksum ${archive.publisher} publishes. Nothing was installed.`,
    );
  }
  await extractArchive(file, staging);
  const entries = await readdir(staging, { withFileTypes: true });
  // The archive file lies in the same folder, so only directories are considered.
  const folder = entries.find((entry) => entry.isDirectory());
  if (!folder) throw new Error('The downloaded archive did not contain the expected directory.');
  await mkdir(dirname(installRoot), { recursive: true });
  // A rename does not replace a folder that has content, so an earlier one has to go first.
  // Staging and target must share a file system.
  await rm(installRoot, { recursive: true, force: true });
  await rename(join(staging, folder.name), installRoot);
}

/** Answers the checksum of what arrived. */
async function download({ url, failure }: VerifiedArchive, file: string): Promise<string> {
  const response = await orvaneFetch(url, { signal: AbortSignal.timeout(DOWNLOAD_LIMIT_MS) });
  if (!response.ok || !response.body) throw new Error(`${failure} (HTTP ${response.status}).`);
  const hash = createHash('sha256');
  let size = 0;
  const measure = new Transform({
    transform(chunk: Buffer, _encoding, done) {
      hash.update(chunk);
      size += chunk.length;
      // Counts the bytes that arrive instead of relying on an announced length. Exactly 1024 ** 3
      // bytes still pass; one more makes the pipeline reject.
      done(size > MAX_ARCHIVE_BYTES ? new Error('The archive is larger than 1 GB.') : null, chunk);
    },
  });
  await pipeline(Readable.fromWeb(response.body), measure, createWriteStream(file));
  return hash.digest('hex');
}

async function extractArchive(archive: string, folder: string): Promise<void> {
  const { outcome } = startProcess(['tar', '-xf', archive, '-C', folder], {
    cwd: folder,
    env: process.env,
    label: 'unpacking a toolchain',
    timeoutMs: UNPACK_LIMIT_MS,
  });
  const { exitCode, output, error } = await outcome;
  if (exitCode === 0) return;
  // Prefers the error of the process, then what `tar` printed, then the exit code: blank output
  // and code 2 give "tar ended with code 2".
  const reason = error?.message ?? (output.trim() || `tar ended with code ${exitCode}`);
  throw new Error(`The downloaded archive could not be unpacked: ${reason}`);
}
