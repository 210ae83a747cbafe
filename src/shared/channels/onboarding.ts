import { commandGroup, eventGroup, notYet } from '#shared/commands/declare';

export const events = eventGroup({});

/** First-run onboarding. */
export const commands = commandGroup('onboarding', {
  status: {},
  saveRole: {},
  complete: {},
  skip: {},
  reset: {},
});

export const contracts = () => ({
  status: notYet('Onboarding'),
  saveRole: notYet('Onboarding'),
  complete: notYet('Onboarding'),
  skip: notYet('Onboarding'),
  reset: notYet('Onboarding'),
});
