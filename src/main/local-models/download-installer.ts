/*
 * Streams the installer to disk while watching its size, its pace and the user's wish to stop. The
 * address is checked first, and again after redirects, before a byte of the body is written. The
 * body then flows through a counting step into the file; a cancel, a stall or an excess of bytes
 * breaks the pipeline, after which the file is removed and the cause is turned into an error with
 * a message for the user.
 */
import { createWriteStream } from 'node:fs';
import { rm } from 'node:fs/promises';
import { Readable, Transform } from 'node:stream';
import { pipeline } from 'node:stream/promises';

import { describeNetworkFailure } from '#node/network/network-failure';
import { outboundFetch } from '#node/network/outbound-fetch';
import { messageOf } from '#shared/errors';

import type { ReportProgress } from './install-progress';
import { isTrustedDownloadUrl } from './runtime-publisher';
import { silenceLimit } from './silence-limit';

export const MAX_INSTALLER_BYTES = 4 * 1024 ** 3;
export const DOWNLOAD_STALL_TIMEOUT_MS = 90_000;

const DOWNLOADING = 'Downloading the official Ollama runtime';

/** Writes the installer to a new file that only the user can read. Half a file never stays. */
export async function downloadInstaller(
  url: string,
  file: string,
  tell: ReportProgress,
  cancel: AbortSignal,
): Promise<void> {
  tell({ status: 'downloading', percent: 0, message: `${DOWNLOADING}…` });
  const { body, advertised } = await fetchTrustedInstaller(url, cancel);
  const silence = silenceLimit(
    DOWNLOAD_STALL_TIMEOUT_MS,
    'The Ollama download stalled. Check the network connection and try again.',
  );
  const signal = AbortSignal.any([cancel, silence.signal]);
  // With 'wx' an existing file makes the opening fail instead of being overwritten, so the caller
  // has to pass a fresh path. The mode includes the right to execute, and flush puts the data on
  // disk before the file is closed.
  const target = createWriteStream(file, { flags: 'wx', mode: 0o700, flush: true });
  try {
    await pipeline(Readable.fromWeb(body), measured(advertised, silence.heard, tell), target, {
      signal,
    });
  } catch (error) {
    await rm(file, { force: true }).catch(() => {});
    // Comes before the other cases: a cancel or a stall also surfaces as a pipeline error, and
    // would be reported as an unreachable network without this line, which throws the signal's own
    // reason.
    signal.throwIfAborted();
    if (error instanceof InstallerTooLargeError) throw error;
    throw Object(error).syscall === 'write' ? unwritable(error) : unreachable(error);
  } finally {
    silence.stop();
  }
}

/** Asks for the installer. It may come only from where its publisher keeps it. */
async function fetchTrustedInstaller(url: string, cancel: AbortSignal) {
  if (!isTrustedDownloadUrl(url)) throw new Error('The Ollama download URL is not trusted.');
  const response = await outboundFetch(url, { signal: cancel }).catch((error: unknown) => {
    cancel.throwIfAborted();
    throw unreachable(error);
  });
  const { body, headers, ok, status } = response;
  const refuse = async (error: Error): Promise<never> => {
    await body?.cancel().catch(() => {});
    throw error;
  };
  if (response.url && !isTrustedDownloadUrl(response.url)) {
    return refuse(
      new Error('The Ollama download was redirected to an untrusted location and was stopped.'),
    );
  }
  if (!ok || !body) {
    return refuse(new Error(`Ollama runtime download failed with HTTP ${status}.`));
  }
  // A missing header gives 0, which later means that the total is unknown and no percentage is
  // told. The header is only a claim, so the bytes are counted again as they pass.
  const advertised = Number(headers.get('content-length') ?? 0);
  if (advertised > MAX_INSTALLER_BYTES) return refuse(new InstallerTooLargeError());
  return { body, advertised };
}

/** Counts what passes. The user is told of each further megabyte. */
function measured(advertised: number, heard: () => void, tell: ReportProgress): Transform {
  let received = 0;
  let told = '';
  return new Transform({
    transform(piece: Buffer, _encoding, done) {
      heard();
      received += piece.length;
      if (received > MAX_INSTALLER_BYTES) return done(new InstallerTooLargeError());
      const size = advertised
        ? `${megabytes(received)} of ${megabytes(advertised)}`
        : megabytes(received);
      // Compares the rounded text, so pieces that do not change it stay silent: 157_286_400 of
      // 314_572_800 bytes reads "150 MB of 300 MB" at 50 percent.
      if (size !== told) {
        told = size;
        const percent = advertised
          ? Math.min(100, Math.round((received / advertised) * 100))
          : null;
        tell({ status: 'downloading', percent, message: `${DOWNLOADING} — ${size}` });
      }
      done(null, piece);
    },
  });
}

const megabytes = (bytes: number): string => `${Math.round(bytes / 1_048_576)} MB`;

class InstallerTooLargeError extends Error {
  constructor() {
    super('Ollama runtime download exceeded the safety limit.');
  }
}

function unreachable(error: unknown): Error {
  const { reason } = describeNetworkFailure(error);
  return new Error(
    `The Ollama download could not be reached — ${reason}. Use "Open download page" to install it manually.`,
    { cause: error },
  );
}

/** Mostly the disk is full. */
function unwritable(error: unknown): Error {
  return new Error(
    `The Ollama installer could not be saved (${messageOf(error)}). Make room on the disk and try again.`,
    { cause: error },
  );
}
