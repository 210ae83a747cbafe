import { statfs } from 'node:fs/promises';
import { cpus, freemem, loadavg, totalmem } from 'node:os';

import type { DiskSpace } from '#shared/channels/metrics';

import { getAppPaths } from '../core/paths';

const LOW_DISK_MIN_BYTES = 2 * 1024 ** 3;
const LOW_DISK_MIN_RATIO = 0.05;

export interface SystemDiagnostics {
  readonly cpuCount: number;
  readonly totalMemoryBytes: number;
  readonly freeMemoryBytes: number;
  /** What the main process holds. */
  readonly processResidentBytes: number;
  /** Over 1, 5 and 15 minutes; zeros on systems without such averages. */
  readonly loadAverage: readonly number[];
  /** Null when the volume cannot be asked. */
  readonly disk: DiskSpace | null;
}

/** What this computer has to offer, with the volume that holds the folder. */
export async function collectSystemDiagnostics(
  folder = getAppPaths().root,
): Promise<SystemDiagnostics> {
  return {
    cpuCount: cpus().length,
    totalMemoryBytes: totalmem(),
    freeMemoryBytes: freemem(),
    processResidentBytes: process.memoryUsage.rss(),
    loadAverage: loadavg(),
    disk: await diskSpace(folder).catch(() => null),
  };
}

async function diskSpace(folder: string): Promise<DiskSpace> {
  const { blocks, bavail, bsize } = await statfs(folder);
  const [totalBytes, freeBytes] = [blocks * bsize, bavail * bsize];
  return { totalBytes, freeBytes, low: isLowDiskSpace(freeBytes, totalBytes) };
}

export function isLowDiskSpace(freeBytes: number, totalBytes: number): boolean {
  if (!Number.isFinite(freeBytes) || !Number.isFinite(totalBytes) || totalBytes <= 0) return false;
  return freeBytes < LOW_DISK_MIN_BYTES || freeBytes / totalBytes < LOW_DISK_MIN_RATIO;
}
