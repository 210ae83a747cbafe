import { MINUTE, commandGroup, eventGroup, notYet } from '#shared/commands/declare';

export const events = eventGroup({});

/** Whether a project is ready to be built. */
export const commands = commandGroup('project', {
  intakeCompile: {},
  intakeAutoFix: {},
  intakePrepare: { timeLimit: 30 * MINUTE, callsPerMinute: 30 },
  intakeWaive: {},
  intakeRevokeWaiver: {},
});

export const contracts = () => ({
  intakeCompile: notYet('The readiness check of projects'),
  intakeAutoFix: notYet('The readiness check of projects'),
  intakePrepare: notYet('The readiness check of projects'),
  intakeWaive: notYet('The readiness check of projects'),
  intakeRevokeWaiver: notYet('The readiness check of projects'),
});
