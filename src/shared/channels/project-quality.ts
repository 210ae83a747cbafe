import { commandGroup, eventGroup, notYet } from '#shared/commands/declare';

export const events = eventGroup({});

/** Quality gates of a project. */
export const commands = commandGroup('project', {
  qualityProfile: {},
  qualityReview: {},
  qualityEvidence: {},
});

export const contracts = () => ({
  qualityProfile: notYet('The quality gate of projects'),
  qualityReview: notYet('The quality gate of projects'),
  qualityEvidence: notYet('The quality gate of projects'),
});
