/*
 * Repairs the code after a failed build through verifyAndRepair, and fails the step when the build
 * still does not pass.
 */
import { renderPrerequisite } from '#shared/toolchains/prerequisites';
import { WorkflowBlockedError } from '#shared/workflow/errors';

import type { StepHandler } from '../../step-kit/step-handler';
import { buildCommands, readBuildStep } from './build-inputs';
import { unmendedBuild, verifyAndRepair } from './repair-loop';

/** Mends the run's code when an earlier build of it has failed. */
export const handler: StepHandler = {
  type: 'BUG_FIXING',
  async execute(step, context) {
    // A run that has no build result yet is skipped too; only an explicit false goes on.
    if (context.bag.buildResult?.ok !== false) {
      context.log.info('No outstanding build failures; bug fixing skipped.');
      return;
    }
    const { options, run } = readBuildStep(step, context, 'Bug fixing');
    const { ok, blocked } = await verifyAndRepair(run, options);
    // Checked before ok, so that a missing prerequisite is named instead of being reported as
    // unresolved build errors.
    if (blocked) throw new WorkflowBlockedError(renderPrerequisite(blocked));
    if (!ok) throw unmendedBuild(step, 'Bug fixing could not resolve all build errors.');
  },
  summary: buildCommands,
};
