import { MINUTE, answers, carries, commandGroup, eventGroup } from '#shared/commands/declare';
import type { UpdateState } from '#shared/records/update-state';

export const events = eventGroup({
  /** The in-app update state changed. */
  updateChanged: carries<UpdateState>(),
});

/**
 * The application's own update. Each command answers how it stands afterwards, outside the routes.
 */
export const commands = commandGroup('update', {
  check: {},
  download: { timeLimit: 30 * MINUTE },
  install: {},
  state: {},
});

export const contracts = () => ({
  check: answers<UpdateState>(),
  download: answers<UpdateState>(),
  install: answers<UpdateState>(),
  state: answers<UpdateState>(),
});
