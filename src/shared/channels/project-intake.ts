import { MINUTE, commandGroup, eventGroup, takes } from '#shared/commands/declare';
import { z } from '#shared/commands/schema-language';
import type { BuildPreparation, ProjectIntakeContract } from '#shared/projects/readiness';

export const events = eventGroup({});

/** Whether a project is ready to be built. */
export const commands = commandGroup('project', {
  intakeCompile: {},
  intakeAutoFix: {},
  intakePrepare: { timeLimit: 30 * MINUTE, callsPerMinute: 30 },
  intakeWaive: {},
  intakeRevokeWaiver: {},
});

const projectId = () => z.string().min(1).max(200);
const findingId = () => z.string().min(1).max(100);
/** Of the finding as the user saw it: it may have changed since. */
const findingFingerprint = () => z.string().length(64);

export const contracts = () => ({
  intakeCompile: takes(() => z.object({ projectId: projectId() })).answers<ProjectIntakeContract>(),
  intakeAutoFix: takes(() =>
    z.object({
      projectId: projectId(),
      findingId: findingId(),
      findingFingerprint: findingFingerprint(),
    }),
  ).answers<ProjectIntakeContract>(),
  /** Completes drafts and mends what has one right answer, as a build would before it starts. */
  intakePrepare: takes(() =>
    z.object({
      projectId: projectId(),
      providerId: z.string().min(1).max(200).optional(),
      model: z.string().min(1).max(160).optional(),
    }),
  ).answers<BuildPreparation>(),
  intakeWaive: takes(() =>
    z.object({
      projectId: projectId(),
      findingId: findingId(),
      findingFingerprint: findingFingerprint(),
      reason: z.string().trim().min(10).max(1000),
    }),
  ).answers<ProjectIntakeContract>(),
  intakeRevokeWaiver: takes(() =>
    z.object({ projectId: projectId(), findingId: findingId() }),
  ).answers<ProjectIntakeContract>(),
});
