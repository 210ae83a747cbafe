import { commandGroup, eventGroup, notYet } from '#shared/commands/declare';

export const events = eventGroup({
  /** A schedule fired. */
  scheduleTriggered: notYet(),
});

/** Cron schedules. */
export const commands = commandGroup('scheduler', {
  create: {},
  update: {},
  delete: {},
  list: {},
  enable: {},
  disable: {},
  runNow: {},
});

export const contracts = () => ({
  create: notYet('The scheduler'),
  update: notYet('The scheduler'),
  delete: notYet('The scheduler'),
  list: notYet('The scheduler'),
  enable: notYet('The scheduler'),
  disable: notYet('The scheduler'),
  runNow: notYet('The scheduler'),
});
