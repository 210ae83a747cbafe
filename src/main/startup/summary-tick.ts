import { IPC_EVENTS } from '#shared/channels';

import { desktop } from '../../desktop/desktop';
import { eventBus } from '../core/event-bus';
import { createLogger } from '../core/logger';
import { metricsService } from '../metrics/metrics-service';

const EVERY_MS = 5000;

const logger = createLogger('main');
let timer: NodeJS.Timeout | undefined;
let hasFigures = true;

/** Keeps the figures and the health that the windows show up to date, while anybody can see them. */
export function startSummaryTick(): void {
  timer ??= setInterval(() => {
    const seen = desktop()
      .windows.all()
      .some(({ visible, minimized }) => visible && !minimized);
    if (!seen) return;
    try {
      eventBus.publish(IPC_EVENTS.metricsUpdated, metricsService.dashboard());
      hasFigures = true;
    } catch (error) {
      // The health tells the user; the log has it once, not at every turn.
      if (hasFigures) logger.error('The figures could not be read', { error });
      hasFigures = false;
    }
    eventBus.publish(IPC_EVENTS.healthChanged, metricsService.health());
  }, EVERY_MS);
}

export function stopSummaryTick(): void {
  clearInterval(timer);
  timer = undefined;
}
