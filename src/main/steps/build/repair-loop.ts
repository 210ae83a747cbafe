/*
 * Verifies a build and tries to get a failing one to pass. `verifyAndRepair` builds once and sorts
 * the outcome: passed, blocked by a missing tool, kept from running by the environment, or failed.
 * A dependency error first goes through other install commands; what still fails goes to
 * `repairCode`, which alternates between edits of a model and new builds until the limit. Each
 * stage hands its latest build result to the next, so later repairs work on the errors that
 * remain. Attempts are recorded per task.
 */
import { existsSync } from 'node:fs';
import { rename, rm } from 'node:fs/promises';
import { join } from 'node:path';

import { messageOf, NonRetryableError } from '#shared/errors';
import { startOf } from '#shared/text/start-of';
import type { BuildVerifyResult, PrerequisiteBlock } from '#shared/worker-calls/build';
import type { WorkflowStep } from '#shared/workflow/definition';
import type { StepContext } from '#shared/workflow/step-context';

import { applyEdits } from '../../workspaces/files/file-applier';
import { repairRepo } from '../../database/repos/repair-repo';
import { buildAiContext, renderContextForPrompt } from '../ai/ai-context';
import { askForEdits } from '../ai/ask-for-edits';
import { truncateInline } from '../../step-kit/configuration-preview';
import { runGateway } from '../../step-kit/step-gateway';
import { failIfStopped, pauseWithRun } from '../../step-kit/run-turn';
import {
  type DependencyInstallStrategy,
  getDepInstallStrategies,
  readDependencyManifest,
} from './dependency-repair';
import {
  classifyFailure,
  hasFailedAssertion,
  isEnvironmentalFailure,
  summariseError,
} from './failure-classifier';
import { type BuildRunOptions, runBuild, hasChecked } from './run-build';

const MAX_REPAIR_ATTEMPTS = 20;
const MAX_ERROR_BLOB_CHARS = 8000;
const MAX_REASON_CHARS = 500;
/**
 * After each attempt of a model, the history of the task is pruned with this number.
 */
const KEPT_HISTORY = 50;
/** `price.test.js`, `tests/price.py`, `PriceTest.java` */
const TEST_FILE = /(?:^|[/_.-])(?:__)?(?:tests?|specs?)(?:__)?[/_.-]|Tests?\.\w+$/;

export interface VerifiedBuild extends BuildVerifyResult {
  /** A test needed a service that nobody runs here. The code itself was built. */
  readonly environmental?: true;
  /** Why the model would not mend it, such as a fault that has nothing to do with the request. */
  readonly leftBecause?: string;
}

const NOTHING_TO_CHECK = 'Nothing to check was found.';
const errorsOf = ({ errors }: BuildVerifyResult): string => errors.join('\n');

/**
 * Builds the workspace, and lets a model mend the code until the build passes, as often as the run's
 * settings allow. Answers the last build. Nothing is mended when the machine is at fault.
 */
export async function verifyAndRepair(
  context: StepContext,
  options: BuildRunOptions,
): Promise<VerifiedBuild> {
  const { log, settings } = context;
  const tell = (message: string) => context.setTaskMessage?.(message);
  // `readBuildStep` keeps to the same range; this makes it hold for a context whose settings come
  // from elsewhere too.
  const limit = Math.min(Math.max(settings.maxRepairAttempts, 0), MAX_REPAIR_ATTEMPTS);

  tell('Orvane Sandbox is verifying the build.');
  log.info('Orvane Sandbox: running build verification...');
  const first = await runBuild(context, options);
  // Has to come before the plain check of `ok`, since a build that found nothing to check is ok as
  // well.
  if (first.ok && !hasChecked(first)) {
    tell(NOTHING_TO_CHECK);
    log.warn(NOTHING_TO_CHECK);
    return first;
  }
  if (first.ok) {
    tell('Build verification passed.');
    log.info('Build succeeded on first verification.');
    return first;
  }
  // A missing tool ends the matter here, before any install command or model is spent on it.
  if (first.blocked) return reportBlock(context, first, first.blocked);
  // A test can fail by itself, whatever else its output tells.
  const mayBeMended = isTestFailure(first) && hasFailedAssertion(errorsOf(first));
  // At the test step, `connect ECONNREFUSED` alone is left to the environment, while
  // `AssertionError: ECONNREFUSED, expected 1 to be 2` goes on to be mended.
  if (isEnvironmentalFailure(errorsOf(first)) && !mayBeMended) {
    return judgeEnvironment(context, first);
  }

  const resolved =
    classifyFailure(errorsOf(first)) === 'Dependency Error'
      ? await repairDependencies(context, options, first)
      : first;
  if (resolved.ok || resolved.blocked) return resolved;
  // Comes after the dependency repair on purpose of order: a limit of 0 rules out the model, but
  // not the install commands.
  if (limit === 0) {
    tell('Build failed; AI repair is disabled for this step.');
    log.warn('Build verification failed and this step allows 0 AI repair attempts.');
    return resolved;
  }
  if (context.providers.length === 0) {
    tell('Build failed, and there is no agent to mend it.');
    log.warn('Build verification failed. Add an agent, and it will mend such failures.');
    return resolved;
  }
  return repairCode(context, options, resolved, limit);
}

function reportBlock(
  { log, setTaskMessage }: StepContext,
  result: BuildVerifyResult,
  { title, summary, tokenSavingReason }: PrerequisiteBlock,
): BuildVerifyResult {
  setTaskMessage?.(`Build blocked: ${title}`);
  log.warn(`${title}: ${summary}`);
  log.warn(tokenSavingReason);
  return result;
}

/** No change of the code gives a project what this machine lacks. */
function judgeEnvironment(
  { log, setTaskMessage }: StepContext,
  result: BuildVerifyResult,
): VerifiedBuild {
  // Without a test step at the end the code itself was not built, so the result is returned
  // without the `environmental` mark.
  if (!isTestFailure(result)) {
    setTaskMessage?.('Build failed because of the network or another service, not the code.');
    log.warn(
      'The build could not reach something that it needs, such as a package registry or a free port; skipping AI repair.',
    );
    return result;
  }
  setTaskMessage?.('The build passed, but its tests could not run.');
  log.warn(
    'The tests could not reach something that they need, such as a server, a database or a browser; skipping AI repair. Start it and run the step again.',
  );
  return { ...result, environmental: true };
}

/**
 * Looks at the last step that ran. A build that passes may end with the tests too, so the answer
 * means something only for a failed result; without any steps it is false.
 */
const isTestFailure = ({ steps }: BuildVerifyResult): boolean => steps.at(-1)?.name === 'Test';

/** Tries other ways to install the dependencies, until one of them helps. */
async function repairDependencies(
  context: StepContext,
  options: BuildRunOptions,
  first: BuildVerifyResult,
): Promise<BuildVerifyResult> {
  const { task, workspaceDir, log, setTaskMessage } = context;
  log.info(
    'Dependency resolution error detected. Attempting automated install strategies before AI repair...',
  );
  // Chosen once, from the errors of the first build; later results decide only whether to go on
  // through the list.
  const strategies = getDepInstallStrategies(workspaceDir, errorsOf(first));
  let result = first;
  for (const [index, strategy] of strategies.entries()) {
    const { label, installCommand } = strategy;
    await pauseWithRun(context);
    const place = `${index + 1}/${strategies.length}: ${label}`;
    setTaskMessage?.(`Dependency repair ${place}`);
    log.info(`Dep strategy ${place}`);
    // The files must be gone before the install starts, and the outcome of the install decides
    // whether they come back.
    const putBack = await removeFiles(context, strategy);
    try {
      result = await runBuild(context, { ...options, overrideInstall: installCommand });
    } finally {
      // In `finally`, so the files are also put back when the build throws.
      await putBack();
    }
    // The summary is that of the first failure, the one that every strategy tries to solve.
    // Attempt 0 tells these entries from those of a model.
    repairRepo.record(task.id, {
      attempt: 0,
      errorType: 'Dependency Error',
      errorSummary: summariseError(errorsOf(first)),
      fixApplied: `Command strategy: ${installCommand}`,
    });
    if (result.blocked) return reportBlock(context, result, result.blocked);
    if (result.ok) {
      setTaskMessage?.(`Build passed after dependency repair: ${label}`);
      log.info(`Dependency resolved using: ${label}`);
      return result;
    }
    log.warn(`Strategy "${label}" did not fully resolve the build.`);
    const category = classifyFailure(errorsOf(result));
    // Another install command can help only while the dependencies are at fault. Once the errors
    // are of another kind, the loop ends and the model gets them.
    if (category === 'Dependency Error') continue;
    log.info(
      `Install command succeeded but build has remaining ${category} errors — switching to AI repair.`,
    );
    break;
  }
  log.warn(
    'All command-line dependency strategies exhausted. Falling through to AI-powered repair.',
  );
  // This is the last build and not the first, so the code repair starts from what fails now.
  return result;
}

/** Answers how to put back what no install has made anew. */
async function removeFiles(
  { workspaceDir, log }: StepContext,
  { deleteFiles = [] }: DependencyInstallStrategy,
): Promise<() => Promise<void>> {
  const removed: { readonly path: string; readonly aside: string }[] = [];
  for (const file of deleteFiles) {
    const path = join(workspaceDir, file);
    const aside = `${path}.before-install`;
    try {
      await rename(path, aside);
      // Noted only after the rename succeeded, so a file that was never moved is not restored
      // later.
      removed.push({ path, aside });
      log.info(`Removed stale ${file} to allow clean resolution.`);
    } catch {
      // The install then meets the file as it is.
    }
  }
  return async () => {
    for (const { path, aside } of removed) {
      // When the install wrote a new file, the old copy is deleted; otherwise the old one returns
      // to its place. Either way no `.before-install` copy is meant to remain.
      await (existsSync(path) ? rm(aside, { force: true }) : rename(aside, path));
    }
  };
}

/** Asks a model for file edits and builds again, one attempt after the other. */
async function repairCode(
  context: StepContext,
  options: BuildRunOptions,
  failed: BuildVerifyResult,
  limit: number,
): Promise<VerifiedBuild> {
  const { task, log } = context;
  const tell = (message: string) => context.setTaskMessage?.(message);
  const tried: string[] = [];
  let result = failed;
  // A set, because several attempts may change the same test, which should be named once.
  const changedTests = new Set<string>();
  // True while the last answer of the model left the files as they were. `isConfirmed` notes that
  // the one rebuild without a model has been used, and it is never reset within the loop.
  let isUnchanged = false;
  let isConfirmed = false;
  let leftBecause: string | undefined;

  for (let attempt = 1; attempt <= limit; attempt++) {
    await pauseWithRun(context);
    // Category, summary and prompt all come from the shortened text, while `result` keeps the
    // errors in full.
    const errors = cutErrors(errorsOf(result));
    const errorType = classifyFailure(errors);
    const errorSummary = summariseError(errors);
    const record = (fixApplied: string) => {
      repairRepo.record(task.id, { attempt, errorType, errorSummary, fixApplied });
      repairRepo.pruneByTask(task.id, KEPT_HISTORY);
    };
    tell(`Build failed. AI repair attempt ${attempt}/${limit}.`);
    log.warn(`AI repair attempt ${attempt}/${limit}`);
    log.info('Phase 1/4 - Classifying failure...');
    log.warn(`Failure category: ${errorType} - ${errorSummary}`);

    // With a limit of 3: attempt 1 brings no edit, attempt 2 only rebuilds, and attempt 3 asks the
    // model again. The rebuild uses up an attempt like any other.
    if (isUnchanged && !isConfirmed) {
      // The failure may have been a passing one: that costs a build, and no model.
      isConfirmed = true;
      tell('Build errors are unchanged. Rebuilding once more to confirm.');
      log.warn(
        'Build errors unchanged from prior attempt — skipping AI call and rebuilding directly.',
      );
      record('Skipped: identical error to prior attempt');
    } else {
      const { fix, changed, isRefusal } = await applyFix(context, errors, tried);
      record(fix);
      // The second refusal in a row ends the loop early. A rebuild in between does not touch
      // `leftBecause`, but an answer that is no refusal clears it.
      if (isRefusal && leftBecause) {
        tell('The agent found nothing to mend.');
        log.warn(`The agent found nothing to mend: ${fix}`);
        return { ...result, leftBecause: fix };
      }
      leftBecause = isRefusal ? fix : undefined;
      // The next request tells the model of these, so that it knows what did not help. The rebuild
      // without a model is not listed.
      tried.push(`Repair ${attempt}: ${fix}`);
      // `src/test.js` and `PriceTest.java` count as tests, while `src/latest.js` does not.
      for (const file of changed.filter((name) => TEST_FILE.test(name))) changedTests.add(file);
      isUnchanged = changed.length === 0;
      // The same files would fail in the same way.
      if (isUnchanged) continue;
      tell('Re-running build after the repair attempt.');
      log.info('Phase 4/4 - Rebuilding after applying fix...');
    }
    // Builds with the options of the step; an install command that the dependency repair tried is
    // not carried over.
    result = await runBuild(context, options);
    if (result.blocked) return reportBlock(context, result, result.blocked);
    if (result.ok) {
      const passed = `Build passed after ${attempt} repair attempt(s).`;
      tell(passed);
      log.info(passed);
      // A build can pass because a test was weakened, so the changed tests are named for someone
      // to look at.
      if (changedTests.size > 0) {
        const names = [...changedTests].join(', ');
        log.warn(`The repair changed tests: ${names}. Check that they still ask for the same.`);
      }
      return result;
    }
  }
  tell(`Build is still failing after ${limit} AI repair attempt(s).`);
  log.error(`Repair limit (${limit}) reached; build still failing.`);
  // The reason is set only if the last answer of the model was a refusal.
  return { ...result, leftBecause };
}

/**
 * The failure of a step whose build nobody could mend. Unless somebody asks for more attempts, there
 * are none: each would build and ask models as often as this one did.
 */
export const unmendedBuild = ({ retryCount }: WorkflowStep, message: string): Error =>
  retryCount === undefined ? new NonRetryableError(message) : new Error(message);

/**
 * A text of exactly 8000 characters stays whole. A longer one is cut to its start, with the marker
 * added behind it.
 */
const cutErrors = (errors: string): string =>
  errors.length > MAX_ERROR_BLOB_CHARS
    ? `${startOf(errors, MAX_ERROR_BLOB_CHARS)}\n...[build log truncated]`
    : errors;

interface Repair {
  /** What came of it, in a sentence. */
  readonly fix: string;
  /**
   * The files that were written. The loop takes an empty list to mean that a new build would fail
   * as before.
   */
  readonly changed: readonly string[];
  /** The model said why it proposes no edit. */
  readonly isRefusal?: boolean;
}

/** Lets a model mend the workspace. It hears what was tried before. */
async function applyFix(
  context: StepContext,
  errors: string,
  tried: readonly string[],
): Promise<Repair> {
  const { task, workspaceDir, log } = context;
  const tell = (message: string) => context.setTaskMessage?.(message);
  tell('Asking AI to analyse the build failure and prepare a fix.');
  log.info('Phase 2/4 - Generating AI fix...');
  const known = await buildAiContext(context, tried.join('\n'));
  // The request ends with the errors.
  const prompt = renderContextForPrompt({ ...known, buildErrors: 'See below.' });
  // Used wherever no file was written, whether the model had no edit, none could be applied, or
  // the request failed.
  const unchanged = (fix: string): Repair => ({ fix, changed: [] });
  try {
    const { summary, edits } = await askForEdits(context, {
      prompt,
      about: errors,
      // The callback receives the prompt to send from `askForEdits`, so it must use `shown` and
      // not the `prompt` above.
      ask: (shown) => askForFix(context, errors, shown),
    });
    if (edits.length === 0) {
      tell('AI found no safe file edits.');
      log.info('Phase 3/4 - No edits produced by AI.');
      const reason = truncateInline(summary, MAX_REASON_CHARS);
      // It is a refusal only when the model gave a reason; an empty summary just counts as an
      // attempt without edits.
      return { ...unchanged(reason || 'No edits produced'), isRefusal: reason !== '' };
    }
    tell(`Applying AI repair: ${edits.length} file edit(s).`);
    log.info(`Phase 3/4 - Applying ${edits.length} file edit(s)...`);
    // The run may have been stopped while the model was answering, and then no edit should reach
    // the workspace.
    failIfStopped(context);
    // Fewer files may be applied than were proposed, so what follows counts `applied` and not
    // `edits`.
    const applied = await applyEdits(task.id, workspaceDir, edits, log.warn);
    if (applied.length === 0) {
      const nothing = 'AI produced edits but none could be applied (path-guard or write error)';
      log.warn(nothing);
      return unchanged(nothing);
    }
    // Without a summary the count speaks: two edits of which one was applied give `1/2 file(s)
    // modified`.
    const fix = summary || `${applied.length}/${edits.length} file(s) modified`;
    log.info(`Edits applied: ${fix}`);
    return { fix, changed: applied.map(({ file }) => file) };
  } catch (error) {
    // Asked again because the catch also receives the error of a stop. Without this, a stopped run
    // would be recorded as a failed fix and the loop would go on.
    failIfStopped(context);
    const failure = `Fix generation failed: ${messageOf(error)}`;
    log.error(failure);
    return unchanged(failure);
  }
}

async function askForFix(context: StepContext, errors: string, prompt: string) {
  const gateway = runGateway(context, context.providers);
  // Dependency errors get a request of their own that includes the manifest, which is an empty
  // string when the workspace has none of the known files.
  return classifyFailure(errors) === 'Dependency Error'
    ? gateway.fixDependencyConflict(
        errors,
        prompt,
        await readDependencyManifest(context.workspaceDir),
      )
    : gateway.fixBuildErrors(errors, prompt);
}
