import { release } from 'node:os';

import type { AppInfo } from '#shared/channels/app';
import type { HardwareSummary } from '#shared/channels/metrics';
import type { ExportedFile } from '#shared/records/exported-file';

import { desktop } from '../../desktop/desktop';
import { logsService } from '../logs/logs-service';
import { metricsService } from '../metrics/metrics-service';
import { detectGpuVramGb } from './gpu-memory';
import { collectSystemDiagnostics } from './system-diagnostics';

/** What this computer has, and a report about Orvane that the user can give to others. */
export const diagnosticsService = {
  async getHardware(): Promise<HardwareSummary> {
    const [system, gpuVramGb] = await Promise.all([collectSystemDiagnostics(), detectGpuVramGb()]);
    const { cpuCount, totalMemoryBytes, freeMemoryBytes, disk } = system;
    return { cpuCount, totalMemoryBytes, freeMemoryBytes, gpuVramGb, disk };
  },

  /** Writes the report beside the exported logs. It stays on this computer until the user shares it. */
  async exportSupportBundle(application: AppInfo): Promise<ExportedFile> {
    return logsService.exportSupportBundle({
      application,
      environment: {
        platform: process.platform,
        architecture: process.arch,
        osRelease: release(),
        runtime: `Node.js ${process.version}`,
        packaged: desktop().app.packaged,
      },
      health: metricsService.health(),
      metrics: metricsService.system(),
      system: await collectSystemDiagnostics(),
    });
  },
};
