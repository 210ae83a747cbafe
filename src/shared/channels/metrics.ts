import { SECOND, carries, commandGroup, eventGroup, notYet } from '#shared/commands/declare';

export const events = eventGroup({
  /** The periodic metrics snapshot. */
  metricsUpdated: notYet(),
  /** The periodic health snapshot. */
  healthChanged: notYet(),
  /** Network reachability changed. */
  networkStatusChanged: carries<{ readonly online: boolean }>(),
});

/** Metrics, health, hardware and connectivity. */
export const commands = commandGroup('metrics', {
  clearAgentErrors: {},
  dashboard: {},
  system: {},
  health: {},
  hardware: {},
  checkConnectivity: { slowAfter: 5 * SECOND },
});

export const contracts = () => ({
  clearAgentErrors: notYet('This measurement'),
  dashboard: notYet('This measurement'),
  system: notYet('This measurement'),
  health: notYet('This measurement'),
  hardware: notYet('This measurement'),
  checkConnectivity: notYet('This measurement'),
});
