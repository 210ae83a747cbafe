import { Service, inject, signal } from '@angular/core';

import { IPC, IPC_EVENTS } from '#shared/channels';
import type {
  DashboardMetrics,
  HardwareSummary,
  SystemHealth,
  SystemMetrics,
} from '#shared/channels/metrics';

import { failureText } from '../../services/failure-text';
import { IpcClient } from '../../services/ipc-client';
import { LatestRequest } from '../../services/latest-request';

/** What is known of one kind of figures. A failure keeps the last good value. */
class Figures<Value> {
  readonly value = signal<Value | null>(null);
  /** Empty when there is none. */
  readonly error = signal('');

  constructor(private readonly failure: string) {}

  set(value: Value): void {
    this.value.set(value);
    this.error.set('');
  }

  settle(outcome: PromiseSettledResult<Value>): void {
    if (outcome.status === 'fulfilled') this.set(outcome.value);
    else this.error.set(failureText(outcome.reason, this.failure));
  }
}

/**
 * What the workspace holds, and how the application is. The main process reports both every few
 * seconds; a report is always newer than the answer to a question that was under way.
 */
@Service()
export class MetricsStore {
  private readonly ipc = inject(IpcClient);
  private readonly loadRequest = new LatestRequest();
  private readonly systemRequest = new LatestRequest();
  private readonly dashboardReports = new LatestRequest();
  private readonly healthReports = new LatestRequest();
  private readonly figures = {
    dashboard: new Figures<DashboardMetrics>('Dashboard metrics are unavailable.'),
    system: new Figures<SystemMetrics>('Runtime metrics are unavailable.'),
    health: new Figures<SystemHealth>('System health is unavailable.'),
    hardware: new Figures<HardwareSummary>('Hardware telemetry is unavailable.'),
  };
  private readonly isLoading = signal(false);

  /** Each is null until it is known. */
  readonly dashboard = this.figures.dashboard.value.asReadonly();
  readonly system = this.figures.system.value.asReadonly();
  readonly health = this.figures.health.value.asReadonly();
  readonly hardware = this.figures.hardware.value.asReadonly();
  readonly dashboardError = this.figures.dashboard.error.asReadonly();
  readonly systemError = this.figures.system.error.asReadonly();
  readonly healthError = this.figures.health.error.asReadonly();
  readonly hardwareError = this.figures.hardware.error.asReadonly();
  readonly loading = this.isLoading.asReadonly();

  constructor() {
    this.ipc.on(IPC_EVENTS.metricsUpdated, (dashboard) => {
      this.dashboardReports.begin();
      this.figures.dashboard.set(dashboard);
    });
    this.ipc.on(IPC_EVENTS.healthChanged, (health) => {
      this.healthReports.begin();
      this.figures.health.set(health);
    });
  }

  /** Rejects with all that is missing, unless that is the hardware alone. */
  async load(): Promise<void> {
    const isLatest = this.loadRequest.begin();
    const isLatestSystem = this.systemRequest.begin();
    const noDashboardReport = this.dashboardReports.begin();
    const noHealthReport = this.healthReports.begin();
    this.isLoading.set(true);
    const [dashboard, system, health, hardware] = await Promise.allSettled([
      this.ipc.invoke(IPC.metrics.dashboard),
      this.ipc.invoke(IPC.metrics.system),
      this.ipc.invoke(IPC.metrics.health),
      this.ipc.invoke(IPC.metrics.hardware),
    ]);
    if (!isLatest()) return;
    if (noDashboardReport()) this.figures.dashboard.settle(dashboard);
    if (isLatestSystem()) this.figures.system.settle(system);
    if (noHealthReport()) this.figures.health.settle(health);
    this.figures.hardware.settle(hardware);
    this.isLoading.set(false);
    const missing = [this.dashboardError(), this.systemError(), this.healthError()].filter(Boolean);
    if (missing.length > 0) throw new Error(missing.join(' '));
  }

  /** Asks for the runtime figures alone, which no event carries. */
  async refreshSystem(): Promise<void> {
    const isLatest = this.systemRequest.begin();
    this.figures.system.error.set('');
    const [outcome] = await Promise.allSettled([this.ipc.invoke(IPC.metrics.system)]);
    if (isLatest()) this.figures.system.settle(outcome);
    if (outcome.status === 'rejected') throw outcome.reason;
  }
}
