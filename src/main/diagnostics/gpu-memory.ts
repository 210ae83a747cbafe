import { homedir } from 'node:os';

import { messageOf } from '#shared/errors';
import { startProcess, type Command } from '#node/processes/start-process';

import { createLogger } from '../core/logger';

const TOOL_TIMEOUT_MS = 4000;
const MOST_OUTPUT = 1_000_000;
const GIB = 2 ** 30;

const logger = createLogger('gpu-detection');

/** How a system is asked for the memory of its graphics cards, and what its answer says. */
interface Detector {
  readonly command: Command;
  /** In whole gigabytes; null when the answer names none. */
  readonly read: (output: string) => number | null;
  readonly failure: string;
}

const DISPLAY_ADAPTERS =
  'HKLM:\\SYSTEM\\CurrentControlSet\\Control\\Class\\{4d36e968-e325-11ce-bfc1-08002be10318}';
const LARGEST_ADAPTER = [
  "$ErrorActionPreference = 'SilentlyContinue'; $most = 0;",
  `Get-ChildItem '${DISPLAY_ADAPTERS}' | ForEach-Object {`,
  "$size = (Get-ItemProperty $_.PSPath).'HardwareInformation.qwMemorySize';",
  'if ($size -gt $most) { $most = $size } }; Write-Output $most',
].join(' ');

export const GPU_DETECTORS: Partial<Record<NodeJS.Platform, Detector>> = {
  win32: {
    command: [
      'powershell.exe',
      '-NoProfile',
      '-NonInteractive',
      '-ExecutionPolicy',
      'Bypass',
      '-Command',
      LARGEST_ADAPTER,
    ],
    read: (output) => toGigabytes(Number.parseFloat(output), GIB),
    failure: 'Windows GPU VRAM detection failed',
  },
  darwin: {
    command: ['system_profiler', 'SPDisplaysDataType', '-json'],
    read: readMacDisplays,
    failure: 'macOS GPU VRAM detection failed',
  },
  linux: {
    command: ['nvidia-smi', '--query-gpu=memory.total', '--format=csv,noheader,nounits'],
    // The first card counts.
    read: (output) => toGigabytes(Number.parseFloat(output), 1024),
    failure: 'Linux GPU VRAM detection failed (no nvidia-smi, or no NVIDIA GPU)',
  },
};

/** The first answer, which holds until Orvane ends. */
let known: { readonly gigabytes: number | null } | undefined;

/** The memory of the graphics card in whole gigabytes, or null when it cannot be told. */
export async function detectGpuVramGb(): Promise<number | null> {
  known ??= { gigabytes: await detect() };
  return known.gigabytes;
}

async function detect(): Promise<number | null> {
  const detector = GPU_DETECTORS[process.platform];
  // Apple's own processors share their memory with the graphics.
  if (!detector || (process.platform === 'darwin' && process.arch === 'arm64')) return null;
  try {
    return detector.read(await outputOf(detector.command));
  } catch (error) {
    logger.debug(detector.failure, { error: messageOf(error) });
    return null;
  }
}

async function outputOf(command: Command): Promise<string> {
  let output = '';
  const { exitCode, stopped, error } = await startProcess(command, {
    cwd: homedir(),
    label: 'graphics memory',
    timeoutMs: TOOL_TIMEOUT_MS,
    maxOutput: MOST_OUTPUT,
    onOutput: (text, from) => {
      if (from === 'stdout') output += text;
    },
  }).outcome;
  if (error) throw error;
  if (stopped || exitCode !== 0) throw new Error(`It ended with ${stopped ?? exitCode}.`);
  return output;
}

/** The largest card. Each says something like "1536 MB" or "4 GB". */
function readMacDisplays(output: string): number | null {
  const { SPDisplaysDataType: displays } = Object(JSON.parse(output));
  if (!Array.isArray(displays)) return null;
  const megabytes = displays.map((display) => {
    const { spdisplays_vram: own, spdisplays_vram_shared: shared } = Object(display);
    const [, size, unit] = /([\d.]+)\s*(GB|MB)/i.exec(String(own ?? shared)) ?? [];
    return Number(size ?? 0) * (unit?.toUpperCase() === 'GB' ? 1024 : 1);
  });
  return toGigabytes(Math.max(0, ...megabytes), 1024);
}

function toGigabytes(size: number, unitsPerGigabyte: number): number | null {
  return Number.isFinite(size) && size > 0 ? Math.round(size / unitsPerGigabyte) : null;
}
