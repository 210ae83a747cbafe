/*
 * Installs the macOS application from a downloaded archive. The bundle is unpacked beside the
 * archive and checked there, so that a rejected one never reaches an applications folder; only
 * then is the earlier copy removed and the new one put in its place.
 */
import { constants } from 'node:fs';
import { access, mkdir, readdir, rm } from 'node:fs/promises';
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';

import { askTool, runProcess } from './run-process';

const CHECK_LIMIT_MS = 120_000;
const APPLICATIONS = '/Applications';

/** Unpacks the archive, and copies its application to where the user's others are. */
export async function installMacApp(archive: string, signal: AbortSignal): Promise<void> {
  const extracted = join(dirname(archive), 'extracted');
  await runProcess('/usr/bin/ditto', ['-x', '-k', archive, extracted], signal);
  const name = (await readdir(extracted)).find((entry) => entry.endsWith('.app'));
  if (!name) throw new Error('The Ollama download did not contain an application bundle.');
  const bundle = join(extracted, name);
  await verifyMacSignature(bundle);
  const target = join(await writableApplicationsDir(), name);
  // ditto merges into an existing folder, so files of the earlier version would otherwise stay in
  // the new bundle.
  await rm(target, { recursive: true, force: true }).catch(() => {});
  await runProcess('/usr/bin/ditto', [bundle, target], signal);
}

async function verifyMacSignature(bundle: string): Promise<void> {
  const signature = await askTool(
    '/usr/bin/codesign',
    ['--verify', '--deep', '--strict', bundle],
    CHECK_LIMIT_MS,
  );
  if (signature.exitCode !== 0) {
    throw new Error(
      'The downloaded Ollama app failed macOS code-signature verification and was not installed.',
    );
  }
  const { output, exitCode, stopped, error } = await askTool(
    '/usr/sbin/spctl',
    ['--assess', '--type', 'execute', '--verbose', bundle],
    CHECK_LIMIT_MS,
  );
  // An assessment that could not start, was stopped, or ended with 0 and no output gives no
  // verdict, and the codesign result alone then decides. A nonzero exit is a verdict even without
  // output.
  const hasVerdict = !error && !stopped && (exitCode !== 0 || output.trim() !== '');
  if (hasVerdict && !/accepted/i.test(output)) {
    throw new Error('The downloaded Ollama app was rejected by Gatekeeper and was not installed.');
  }
}

async function writableApplicationsDir(): Promise<string> {
  try {
    await access(APPLICATIONS, constants.W_OK);
    return APPLICATIONS;
  } catch {
    const own = join(homedir(), 'Applications');
    // With recursive, a folder that already exists is no error.
    await mkdir(own, { recursive: true });
    return own;
  }
}
