/*
 * Runs a single step outside a normal run and turns what happened into a preview with outputs, log
 * lines and duration. The step publishes into the results object it is given, and comparing that
 * with an earlier copy shows what it changed. Live and isolated runs differ in the folder they
 * work in and in the engine function that they call.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { isDeepStrictEqual } from 'node:util';

import { messageOf } from '#shared/errors';
import type { WorkflowDebugPreview } from '#shared/records/workflow-debug';
import { redactWith } from '#shared/redaction/known-secrets';
import type { WorkflowStep } from '#shared/workflow/definition';
import { plainText } from '#shared/workflow/json-value';

import { createLogger } from '../../core/logger';
import { createExecutionOutputSnapshot } from '../../engine/records/state-snapshot';
import { tryLiveStep, tryStep } from '../../engine/try-step';
import { getSettings } from '../../settings/settings';
import { readSecrets } from '../../step-kit/templates/read-secrets';
import { previewContext, type PreviewRun } from './preview-context';
import { PreviewLog } from './preview-log';
import { redactedText } from './redacted-value';

const logger = createLogger('workflow-debug');

/**
 * Runs the step once. A live step reaches whatever it is configured for; any other leaves nothing
 * behind. A step that fails is an answer too.
 */
export async function runStep(
  step: WorkflowStep,
  { workflow, input, results }: Pick<PreviewRun, 'workflow' | 'input' | 'results'>,
  live: boolean,
): Promise<WorkflowDebugPreview> {
  const secrets = readSecrets(workflow.id);
  const redactSecrets = redactWith(Object.values(secrets));
  // The workflow's own secrets go first, by their exact values, then whatever merely looks like a
  // credential. The log, the error message and the outputs all pass through this.
  const redact = (text: string) => redactedText(redactSecrets(text));
  const log = new PreviewLog(redact);
  const run = { workflow, input, results, secrets, log, redact };
  // Has to be a deep copy taken before the run, because the step writes into results itself and
  // may also change nested values.
  const earlier = structuredClone(results);

  log.debug(`${live ? 'live' : 'isolated'} execution started for ${step.name} (${step.type}).`);
  const startedAt = performance.now();
  // Both outcomes become a value: null for success, else the redacted message. As both functions
  // are async, an error while the folder is being prepared arrives here too.
  const failure = await (live ? runLive(step, run) : runIsolated(step, run)).then(
    () => null,
    (error: unknown) => ({ message: redact(messageOf(error)) }),
  );
  const durationMs = Math.round(performance.now() - startedAt);

  // Keeps keys that are new or whose value differs in depth. If results go from {a: 1} to {a: 1,
  // b: 2}, only b is reported. A key that the step removed does not show up.
  const changed = Object.entries(results).filter(
    ([key, value]) => !Object.hasOwn(earlier, key) || !isDeepStrictEqual(earlier[key], value),
  );
  const outputs = createExecutionOutputSnapshot(Object.fromEntries(changed), redact);
  if (failure) log.error(failure.message);
  else log.debug(`execution succeeded with ${changed.length} changed output key(s).`);
  return {
    mode: 'executed',
    status: failure ? 'failed' : 'succeeded',
    outputs,
    logs: log.lines,
    durationMs,
    ...(failure && { error: failure.message }),
  };
}

async function runLive(step: WorkflowStep, run: PreviewRun): Promise<void> {
  const ending = new AbortController();
  const workspaceDir = liveFolder(run.input);
  // The folder must follow the spread, since the preview context brings an empty one. The context
  // and the engine share one controller, so an abort from either side reaches both.
  await tryLiveStep(step, { ...previewContext(run, ending), workspaceDir }, ending);
}

function liveFolder({ workspaceDir }: PreviewRun['input']): string {
  const { workspaceRoot } = getSettings();
  const named = plainText(workspaceDir).trim();
  // Without a name the step works in the workspace root itself; "demo" gives the folder demo
  // inside it.
  return named ? resolve(workspaceRoot, named) : workspaceRoot;
}

/** The files that the step writes go with the folder, wherever a run would write them. */
async function runIsolated(step: WorkflowStep, run: PreviewRun): Promise<void> {
  const ending = new AbortController();
  const workspaceDir = await mkdtemp(join(tmpdir(), 'orvane-preview-'));
  try {
    // The await matters: without it the finally block would remove the folder while the step still
    // works in it.
    await tryStep(step, { ...previewContext(run, ending), workspaceDir }, ending);
  } finally {
    // A failed removal is only logged, as an error thrown here would replace the outcome of the
    // step.
    await rm(workspaceDir, { recursive: true, force: true }).catch((error: unknown) =>
      logger.warn('The folder of a step preview could not be removed', { workspaceDir, error }),
    );
  }
}
