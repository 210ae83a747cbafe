/*
 * Runs the project-wide quality gates once the specs are built, lets an agent repair what they
 * find, and turns the result into one ending of the build. `finalChecks` awaits `verify`,
 * fingerprints the workspace and hands both results to `complete`; an error goes to
 * `endWithFailure`, which ends the build only for the two error classes it knows. Any other error,
 * and one that arrives during a pause, is thrown on to the caller. Success and failure both pass
 * `unlessProcessEnds` before anything is recorded, so a shutdown leaves no verdict behind.
 */
import type { Project } from '#shared/records/project';

import { agentRequestService } from '../../agents/requests/agent-request-service';
import { runAgenticCodingWithContinuation } from '../../agents/session/continuation';
import { recordAudit } from '../../audit/audit';
import { createLogger } from '../../core/logger';
import { projectSpecRepo } from '../../database/repos/project-spec-repo';
import { workspaceFingerprint } from '../../records/workspace-verification';
import { runService } from '../../workspaces/run/run-service';
import { FinalDecisionDeferredError, ProjectQualityGateError } from '../build-errors';
import { MAX_TURNS_PER_SPEC } from '../build-registry';
import { isEnvironmentOnlyFailure } from '../quality/gate-failures';
import { describeGateFailure } from '../quality/gate-output';
import { projectQualityGateService } from '../quality/project-quality-gate-service';
import { recordVerification, verificationFromRun } from '../quality/project-verification';
import {
  type FinalVerificationOutcome,
  verifyProjectWithRepair,
} from '../quality/verify-project-with-repair';
import { sessionEndGuidance } from '../specs/goal/goal-additions';
import { isAcceptedProjectCompletion } from '../specs/scheduler-plan';
import { agentContext, buildPolicy } from './agent-context';
import { type Build, isPausing, traceBuild } from './build';
import { endBuild } from './endings';
import { unlessProcessEnds } from './process-end';
import { createSpecStream } from './spec-stream';

const log = createLogger('project-build');

/**
 * Goes to the agent as a limit for one repair round: two sessions of up to `MAX_TURNS_PER_SPEC`
 * turns each.
 */
const SESSIONS_PER_REPAIR = 2;

/** Proves the whole project once every spec is built, and ends the build with the verdict. */
export async function finalChecks(build: Build, project: Project): Promise<void> {
  let outcome: FinalVerificationOutcome;
  let fingerprint: string;
  try {
    outcome = await verify(build, project);
    // Taken after the last gates and repairs, so that it describes the files the verdict is about
    // and not those the checks began with.
    fingerprint = await workspaceFingerprint(project.workspaceRoot);
  } catch (error) {
    await unlessProcessEnds();
    // The order of the conditions matters: during a pause `endWithFailure` is not even called, so
    // an error that comes from the abort is not recorded as a failed verification.
    if (isPausing(build) || !endWithFailure(build, error)) throw error;
    return;
  }
  await unlessProcessEnds();
  complete(build, outcome, fingerprint);
}

async function verify(build: Build, project: Project): Promise<FinalVerificationOutcome> {
  const { id: projectId, name, workspaceRoot } = project;
  // The repair of the project shows as the build of its last spec.
  const anchor = projectSpecRepo.listByProject(projectId).at(-1);
  // Specs can be gone by the time the checks begin. This is no verdict, so `finalChecks` throws it
  // on.
  if (!anchor) throw new Error('The project has no specs any more.');
  const stream = createSpecStream(build, anchor.id, null);
  const context = agentContext(build, project, anchor, stream);
  const policy = buildPolicy(build);
  const isCancelled = () => isPausing(build);
  // Not awaited here: the promise is kept so that the cleanup at the end covers success and
  // failure alike.
  const outcome = verifyProjectWithRepair({
    isCancelled,
    runGates: () =>
      projectQualityGateService.run({
        projectId,
        workspaceRoot,
        stage: 'project',
        ctx: context,
        policy,
      }),
    async repair(goal) {
      // All rounds share one context, so what an earlier step left in the input parameters is
      // emptied before the agent starts again.
      context.bag.input.params = {};
      await runAgenticCodingWithContinuation({
        ctx: context,
        goal,
        policy,
        workspaceRoot,
        maxTurnsPerSession: MAX_TURNS_PER_SPEC,
        maxSessions: SESSIONS_PER_REPAIR,
        isCancelled,
      }).catch((error: unknown) => {
        // The next run of the checks judges what it has done.
        if (!sessionEndGuidance(error)) throw error;
      });
    },
    // Passed as a function, so that each call reads the folder as it is at that moment, repairs
    // included.
    workspaceFingerprint: () => workspaceFingerprint(workspaceRoot),
    // The fields after the spread win over fields of the same name in the question. The signal
    // ties an open question to the build, so aborting the build reaches it too.
    ask: (question) =>
      agentRequestService.askQuestion({
        ...question,
        scopeId: projectId,
        surface: 'project',
        context: name,
        allowFreeText: true,
        signal: build.controller.signal,
        timeoutMs: 0,
      }),
    // An empty detail becomes null, and the progress stays at 97 however many rounds there are.
    progress(message, detail) {
      stream.emit('running', message, 'warning', detail || null, { progress: 97 });
      traceBuild(build, { category: 'verification', name: message });
    },
  });
  // Runs after a verdict and after an error, and passes either on unchanged unless stopping itself
  // fails.
  return outcome.finally(() => runService.stop(anchor.id));
}

function complete(build: Build, outcome: FinalVerificationOutcome, fingerprint: string): void {
  const { projectId } = build;
  const { kind, run, repairRounds } = outcome;
  const specs = projectSpecRepo.listByProject(projectId);
  // Specs without an accepted assurance do not hold up the ending; they are only reported. With
  // five specs of which two are not accepted, the trace says 3 verified, 2 awaiting, status
  // `info`.
  const toReview = specs
    .filter(({ assuranceStatus }) => !isAcceptedProjectCompletion(assuranceStatus))
    .map(({ id }) => id);
  traceBuild(build, {
    category: 'integration',
    name: 'Project integration status',
    status: toReview.length > 0 ? 'info' : 'ok',
    attributes: {
      verifiedSpecs: specs.length - toReview.length,
      specsAwaitingAssuranceReview: toReview.length,
      qualityGates: run.evidence.length,
    },
  });
  const facts = {
    specs: specs.length,
    qualityGateRunId: run.runId,
    repairRounds,
    qualityGates: run.evidence.length,
    specsAwaitingAssuranceReview: toReview,
  };
  if (kind === 'passed') {
    // A run without evidence still completes the build, but its verdict says that nothing was
    // checked.
    const verdict = run.evidence.length > 0 ? 'passed' : 'no_checks';
    recordVerification(projectId, { ...verificationFromRun(run, verdict), fingerprint });
    endBuild(build, 'completed', { message: null, facts });
    return;
  }
  // Whatever is not `passed` counts as failures the user accepted, and is recorded as that and not
  // as a pass.
  recordVerification(projectId, { ...verificationFromRun(run, 'accepted'), fingerprint });
  // One bullet for each failure, below the heading: two failures with one-line descriptions make a
  // message of three lines.
  const failures = outcome.failures.map(describeGateFailure).map((line) => `• ${line}`);
  endBuild(build, 'accepted', {
    message: ['Completed with failing checks you accepted:', ...failures].join('\n'),
    facts: { failures: outcome.failures.map(({ gate }) => gate.id) },
  });
  recordAudit({ action: 'Project Build Completed', newValue: { projectId, ...facts } });
}

/** Answers whether the error was a verdict. */
function endWithFailure(build: Build, error: unknown): boolean {
  const { projectId } = build;
  // The user has not decided yet, so the build ends without a verification being recorded.
  if (error instanceof FinalDecisionDeferredError) {
    endBuild(build, 'finalDecisionOpen', { message: error.message });
    return true;
  }
  // Returns before anything is written, so the caller can throw the error on with no half-recorded
  // ending.
  if (!(error instanceof ProjectQualityGateError)) return false;
  const { message, result: run } = error;
  const { runId } = run;
  // Recorded as failed even when only the environment is to blame; that difference shows in the
  // log, the kind of ending and its facts.
  recordVerification(projectId, verificationFromRun(run, 'failed'));
  const isEnvironment = isEnvironmentOnlyFailure(run);
  log.warn(
    isEnvironment
      ? 'Final project verification paused for environment setup'
      : 'Final project checks failed',
    { projectId, error: message, runId },
  );
  endBuild(build, isEnvironment ? 'finalToolMissing' : 'finalChecksFailed', {
    message,
    facts: isEnvironment ? { runId, error: message } : { runId },
  });
  return true;
}
