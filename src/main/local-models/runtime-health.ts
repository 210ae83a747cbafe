/*
 * Finds out whether a runtime answers at an address and, for this machine, whether its program is
 * on the disk. `checkHealth` decides by HTTP alone, and `getRuntimeStatus` adds a search of the
 * file system to its result. Nothing is remembered between calls, so each one looks anew.
 */
import { existsSync } from 'node:fs';
import { homedir } from 'node:os';

import { findOnPath } from '#node/toolchains/toolchain-path';
import type { OllamaRuntimeStatus } from '#shared/records/local-model';

import { healthProbeUrls, isLocalHost } from '../providers/runtime/runtime-address';
import {
  desktopAppCandidates,
  executableCandidates,
  isSupportedPlatform,
  type OllamaPlatform,
} from './runtime-platforms';
import { requestRuntime, type RuntimeHeaders } from '../providers/runtime/runtime-request';
import { getTargetHeaders } from '../providers/runtime/runtime-target';

/** Whether a runtime answers at the address. */
export async function checkHealth(
  baseUrl: string,
  headers: RuntimeHeaders = {},
): Promise<OllamaRuntimeStatus> {
  const isLocalTarget = isLocalHost(baseUrl);
  // A local runtime may be probed at several addresses, in order, until one answers. The result
  // does not tell which one it was.
  for (const address of isLocalTarget ? healthProbeUrls(baseUrl) : [baseUrl]) {
    if (await answers(address, headers)) return { reachable: true, isLocalTarget };
  }
  return { reachable: false, isLocalTarget };
}

async function answers(address: string, headers: RuntimeHeaders): Promise<boolean> {
  try {
    const response = await requestRuntime(address, '/api/tags', { headers });
    // Only the status matters. Cancelling the unread body lets go of the connection.
    await response.body?.cancel();
    return response.ok;
  } catch {
    return false;
  }
}

/** The same, and for this machine whether the runtime is there at all. */
export async function getRuntimeStatus(
  baseUrl: string,
  headers: RuntimeHeaders = getTargetHeaders(baseUrl),
): Promise<OllamaRuntimeStatus> {
  const health = await checkHealth(baseUrl, headers);
  // For another machine `installed` and `running` stay unset, because this disk says nothing about
  // it.
  if (!health.isLocalTarget) return health;
  // The two are found separately: a runtime can answer while its program lies in none of the
  // places searched.
  const installed = findOllamaExecutable() !== undefined;
  return { ...health, installed, running: health.reachable };
}

/** The runtime's program on this machine. */
export function findOllamaExecutable(): string | undefined {
  const { platform } = process;
  if (!isSupportedPlatform(platform)) return undefined;
  const names = platform === 'win32' ? ['ollama.exe', 'ollama.cmd'] : ['ollama'];
  return (
    executableCandidates(platform, pathEnvironment()).find(existsSync) ??
    names.map((name) => findOnPath(name)).find((path) => path !== undefined)
  );
}

/** The program with a window that runs the runtime in the background. */
export function findDesktopApp(platform: OllamaPlatform): string | undefined {
  return desktopAppCandidates(platform, pathEnvironment()).find(existsSync);
}

const pathEnvironment = () => ({ env: process.env, home: homedir() });
