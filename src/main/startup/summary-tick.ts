import { IPC_EVENTS } from '#shared/channels';

import { desktop } from '../../desktop/desktop';
import { eventBus } from '../core/event-bus';
import { metricsService } from '../metrics/metrics-service';

const EVERY_MS = 5000;

let timer: NodeJS.Timeout | undefined;

/** Keeps the figures and the health that the windows show up to date, while anybody can see them. */
export function startSummaryTick(): void {
  timer ??= setInterval(() => {
    const seen = desktop()
      .windows.all()
      .some(({ visible, minimized }) => visible && !minimized);
    if (!seen) return;
    try {
      eventBus.publish(IPC_EVENTS.metricsUpdated, metricsService.dashboard());
    } finally {
      // Whatever keeps the figures from being read, the health tells.
      eventBus.publish(IPC_EVENTS.healthChanged, metricsService.health());
    }
  }, EVERY_MS);
}

export function stopSummaryTick(): void {
  clearInterval(timer);
  timer = undefined;
}
