import { totalmem } from 'node:os';

import type { CompatibilityRating, MachineMemory } from '#shared/records/local-model';

import { detectGpuVramGb } from '../diagnostics/gpu-memory';

const GIB = 2 ** 30;
const LEAST_RAM_GB = 4;

export async function machineMemory(): Promise<MachineMemory> {
  return { systemRamGb: Math.round(totalmem() / GIB), vramGb: await detectGpuVramGb() };
}

/** What a model needs beside its own size grows with it. */
export function estimateMinRamGb(sizeBytes: number): number {
  return Math.max(LEAST_RAM_GB, Math.round((sizeBytes / GIB) * 1.5));
}

/** A model runs well in one of the two memories, and slowly across both or in somewhat too little. */
export function calculateCompatibility(
  minRamGb: number,
  systemRamGb: number,
  vramGb: number | null,
): CompatibilityRating {
  const vram = vramGb ?? 0;
  if (vram >= minRamGb || systemRamGb >= minRamGb) return 'optimal';
  const isClose = systemRamGb + vram >= minRamGb || systemRamGb >= Math.round(minRamGb * 0.75);
  return isClose ? 'moderate' : 'exceeds_ram';
}
