/*
 * Handles the build step: it reads the inputs, has the build verified and repaired, stores the
 * outcome in the results of the bag, and only then turns a bad outcome into an error. A failed or
 * blocked build therefore leaves its results behind as well.
 */
import { renderPrerequisite } from '#shared/toolchains/prerequisites';
import { WorkflowBlockedError } from '#shared/workflow/errors';

import { stepResultKey } from '../../step-kit/result-keys';
import type { StepHandler } from '../../step-kit/step-handler';
import { buildCommands, readBuildStep } from './build-inputs';
import { unmendedBuild, verifyAndRepair } from './repair-loop';
import { hasChecked } from './run-build';

const MAX_SHOWN_ERRORS = 3;

/** Builds and tests the run's code, and has it mended where that helps. */
export const handler: StepHandler = {
  type: 'BUILD_VERIFICATION',
  async execute(step, context) {
    const { results } = context.bag;
    // Only a count of exactly 0 skips the build; when no count was stored, it goes on.
    if (step.metadata.onlyAfterChanges === true && results.totalEdits === 0) {
      const nothing = 'Nothing was changed, so nothing was built.';
      context.setTaskMessage?.(nothing);
      context.log.info(nothing);
      results[stepResultKey(step, 'buildOk')] = null;
      return;
    }
    const { options, run } = readBuildStep(step, context, 'Build verification');
    const build = await verifyAndRepair(run, options);
    const { ok, errors, blocked, sandbox, environmental, leftBecause } = build;

    // A build that is ok without having checked anything is stored as null, so it does not pass
    // for a verified one.
    results[stepResultKey(step, 'buildOk')] = ok && !hasChecked(build) ? null : ok;
    results.buildSandboxMode = sandbox.mode;
    results.buildSandboxImage = sandbox.image ?? null;
    results.buildEnvironmental = environmental ?? false;

    // Asked before `ok`, so that a missing tool is reported with its setup guide and not as a
    // failed build.
    if (blocked) throw new WorkflowBlockedError(renderPrerequisite(blocked));
    if (!ok) {
      const shown = errors.slice(0, MAX_SHOWN_ERRORS).join('; ');
      if (environmental) {
        // A plain error whatever the step's `retryCount` says, unlike the one from
        // `unmendedBuild`.
        throw new Error(`The project builds, but its tests could not run: ${shown}`);
      }
      const reason = leftBecause ? `\nThe agent changed nothing: ${leftBecause}` : '';
      throw unmendedBuild(step, `Build verification failed: ${shown}${reason}`);
    }
  },
  summary: (settings) => ({
    ...buildCommands(settings),
    image: settings.shown('sandboxImage', 'auto'),
    env: settings.isSet('env') ? '(custom env vars)' : 'inherit',
  }),
};
