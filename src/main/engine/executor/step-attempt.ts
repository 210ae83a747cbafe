import type { WorkflowStep } from '#shared/workflow/definition';
import type { StepContext } from '#shared/workflow/step-context';

import { taskStepRepo } from '../../database/repos/task-step-repo';
import type { StepHandler } from '../../step-kit/step-handler';
import { RunPace } from '../../human-work/run-pace';
import type { ResultChanges } from '../records/result-changes';
import { describeStepConfiguration } from '../records/step-configuration';
import type { LiveStep } from '../records/step-records';
import { buildStepInputSnapshot } from '../records/step-snapshots';
import { getStepHandler } from '../step-handlers';
import { createAttemptFence } from './attempt-fence';
import { RUNS_OTHER_STEPS } from './final-failure';
import { assertExecutionActive } from './run-state';
import { stepProviders } from './step-providers';
import { stepTimeoutSeconds } from './step-timeout';
import { ABANDONED_SETTLE_GRACE_MS, settleWithin, withTimeout } from './time-limits';

const LOOK_EVERY_MS = 300;

/** Runs the attempts of one step, each behind its own fence and within its own time. */
export class StepAttempts {
  readonly #step: WorkflowStep;
  readonly #context: StepContext;
  readonly #record: LiveStep;
  readonly #changes: ResultChanges;
  /** A handler that went on after its time was over. */
  #abandoned: Promise<void> | undefined;
  #isRepeatable = true;
  readonly #leftOut = new Set<string>();

  constructor(step: WorkflowStep, context: StepContext, record: LiveStep, changes: ResultChanges) {
    this.#step = step;
    this.#context = context;
    this.#record = record;
    this.#changes = changes;
  }

  /** Whether the step has nothing against another attempt. */
  get isRepeatable(): boolean {
    return this.#isRepeatable;
  }

  /** What the result of the last attempt lacks. */
  get leftOut(): Iterable<string> {
    return this.#leftOut;
  }

  /** Fails with whatever ended the attempt. */
  async run(): Promise<void> {
    this.#leftOut.clear();
    const step = this.#step;
    const context = this.#context;
    const pace = RunPace.of(context.task.id);
    assertExecutionActive(context);
    const handler = await getStepHandler(step.type);
    const providers = stepProviders(step, context.providers, context.task.providerId);
    const timeoutSeconds = stepTimeoutSeconds(step, { ...context, providers }, handler);
    this.#recordConfiguration(handler, timeoutSeconds);

    const attempt = new AbortController();
    let nextLook: NodeJS.Timeout | undefined;
    const abort = () => {
      if (!this.#endsInAnyCase) return attempt.abort();
      // The user may still cancel the run, which nobody would hear of.
      nextLook = setTimeout(abort, LOOK_EVERY_MS);
    };
    const fence = createAttemptFence(
      context,
      {
        ...(!RUNS_OTHER_STEPS.has(step.type) && {
          waitIfPaused: () => pace.ask(() => context.waitIfPaused()),
        }),
        signal: attempt.signal,
        providers,
        neverRepeat: () => {
          this.#isRepeatable = false;
          taskStepRepo.markRunsOnce(this.#record.id);
        },
        leftOut: (message) => void this.#leftOut.add(message),
      },
      {
        onLateEffect: (what) =>
          context.log.warn(
            `Ignored a late ${what} from step "${step.name}" after its attempt ended.`,
          ),
        onResultWrite: (results, key) => this.#changes.beforeWrite(results, key),
      },
    );
    if (context.signal.aborted) abort();
    context.signal.addEventListener('abort', abort);

    let settled = false;
    const settle = () => void (settled = true);
    const work = Promise.resolve().then(() => handler.execute(step, fence.ctx));
    work.then(settle, settle);
    try {
      await withTimeout(
        work,
        pace.clock,
        // An approval ends by itself, and people can give it more time.
        step.type === 'HUMAN_APPROVAL' ? Infinity : timeoutSeconds * 1000,
        `Step "${step.name}" timed out after ${timeoutSeconds}s`,
        () => {
          fence.close();
          attempt.abort();
        },
      );
    } finally {
      fence.close();
      context.signal.removeEventListener('abort', abort);
      clearTimeout(nextLook);
      if (!settled) {
        this.#abandoned = work;
        context.trackAbandoned?.(work);
      }
    }
    // What others have stopped may be half done.
    if (!this.#endsInAnyCase) assertExecutionActive(context);
  }

  /**
   * Whether the failure of another step leaves this one alone: what must not be sent twice gets its
   * answer, as long as somebody takes it.
   */
  get #endsInAnyCase(): boolean {
    const { isCancelled, isOver } = this.#context;
    return !this.#isRepeatable && !isCancelled() && isOver?.() === false;
  }

  /** Gives a handler that outlived its time a moment to end, before anything else happens. */
  async settleAbandoned(): Promise<void> {
    const work = this.#abandoned;
    this.#abandoned = undefined;
    if (!work || (await settleWithin(work, ABANDONED_SETTLE_GRACE_MS))) return;
    this.#context.log.warn(
      `Step "${this.#step.name}" did not stop after its timeout; continuing while it finishes in the background. Its late results are ignored.`,
    );
  }

  #recordConfiguration(handler: StepHandler, timeoutSeconds: number): void {
    const { redact } = this.#context;
    const configuration = redact(describeStepConfiguration(this.#step, this.#context, handler));
    const inputs = buildStepInputSnapshot(this.#step, configuration, timeoutSeconds * 1000, redact);
    // The screens get it with the log.
    taskStepRepo.update(this.#record.id, { stepInputs: JSON.stringify(inputs) });
    this.#context.log.info(`Configuration: ${configuration}`);
  }
}
