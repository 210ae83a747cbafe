import { DialogRef } from '@angular/cdk/dialog';
import {
  Component,
  ElementRef,
  afterRenderEffect,
  computed,
  inject,
  signal,
  viewChild,
} from '@angular/core';
import { Router } from '@angular/router';

import { formatBytes } from '#shared/text/byte-size';

import { StatusBadgeComponent } from '../../kit/badge/status-badge';
import { ExportResultCardComponent } from '../../kit/export/export-result-card';
import { IconComponent } from '../../kit/icon/icon';
import { IconButtonComponent } from '../../kit/icon/icon-button';
import { PageStateComponent } from '../../kit/page/page-state';
import { LoaderComponent } from '../../kit/small/loader';
import { AppInfoStore } from '../../services/app-info-store';
import { ConnectivityService } from '../network/connectivity';
import { prefetchScreen } from '../sidebar/prefetch';
import { MetricsStore } from '../status/metrics-store';
import { HEALTH_ROWS, healthVerdict } from './health-summary';
import { SupportBundle } from './support-bundle';

/** How Orvane and this computer are, and where to go when something is wrong. */
@Component({
  selector: 'qx-system-health-dialog',
  imports: [
    ExportResultCardComponent,
    IconButtonComponent,
    IconComponent,
    LoaderComponent,
    PageStateComponent,
    StatusBadgeComponent,
  ],
  providers: [SupportBundle],
  host: { class: 'qx-dialog', '[style.--color]': 'verdict().color' },
  templateUrl: './system-health-dialog.html',
  styleUrl: './system-health-dialog.css',
})
export class SystemHealthDialogComponent {
  private readonly dialog = inject(DialogRef);
  private readonly router = inject(Router);
  protected readonly metrics = inject(MetricsStore);
  protected readonly connectivity = inject(ConnectivityService);
  protected readonly app = inject(AppInfoStore).info;
  protected readonly bundle = inject(SupportBundle);
  private readonly bundleCard = viewChild(ExportResultCardComponent, {
    read: ElementRef<HTMLElement>,
  });
  protected readonly refreshing = signal(false);

  protected readonly verdict = computed(() =>
    healthVerdict(this.connectivity.online(), this.metrics.health()),
  );
  protected readonly rows = computed(() => {
    const health = this.metrics.health();
    return HEALTH_ROWS.map((row) => ({ ...row, status: health?.[row.key] ?? 'pending' }));
  });
  /** What is known stays in view, whatever becomes of the next question. */
  protected readonly collectionState = computed(() => {
    if (this.metrics.health()) return 'content';
    const isWaiting = this.metrics.loading() || this.refreshing();
    return !isWaiting && this.metrics.healthError() ? 'error' : 'loading';
  });
  protected readonly runtime = computed(() => {
    const system = this.metrics.system();
    return (
      system && [
        { label: 'Queue size', value: system.queueSize.toLocaleString() },
        { label: 'Tasks executed', value: system.tasksExecuted.toLocaleString() },
        { label: 'Tasks failed', value: system.tasksFailed.toLocaleString() },
        { label: 'Build success', value: `${Math.round(system.buildSuccessRate * 100)}%` },
        { label: 'AI tokens', value: Math.round(system.tokenUsage.total).toLocaleString() },
      ]
    );
  });
  protected readonly hardware = computed(() => {
    const machine = this.metrics.hardware();
    if (!machine) return null;
    const { cpuCount, gpuVramGb, totalMemoryBytes, freeMemoryBytes, disk } = machine;
    return [
      { label: 'CPU Cores', value: `${cpuCount} Cores` },
      { label: 'GPU VRAM', value: gpuVramGb === null ? 'CPU Mode' : `${gpuVramGb} GB VRAM` },
      { label: 'System RAM', value: formatBytes(totalMemoryBytes) },
      { label: 'Free RAM', value: formatBytes(freeMemoryBytes) },
      ...(disk
        ? [
            {
              label: 'Disk Storage',
              value: `${formatBytes(disk.freeBytes)} free of ${formatBytes(disk.totalBytes)}`,
            },
          ]
        : []),
    ];
  });

  constructor() {
    this.dialog.keydownEvents.subscribe(({ key }) => {
      if (key === 'Escape') this.close();
    });
    // It may come below the fold.
    afterRenderEffect(() => {
      this.bundleCard()?.nativeElement.scrollIntoView({ block: 'nearest' });
    });
    const { health, system, healthError, systemError } = this.metrics;
    if (!health() || !system() || healthError() || systemError()) void this.refresh();
  }

  protected async refresh(): Promise<void> {
    if (this.refreshing()) return;
    this.refreshing.set(true);
    // Each keeps its own failure, which shows in its place.
    await Promise.allSettled([this.metrics.load(), this.connectivity.refresh()]);
    this.refreshing.set(false);
  }

  protected prefetchLogs(): void {
    prefetchScreen('/logs');
  }

  protected leaveTo(path: '/logs' | '/support'): void {
    this.close();
    void this.router.navigateByUrl(path);
  }

  protected close(): void {
    this.dialog.close();
  }
}
