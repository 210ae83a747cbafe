/*
 * Runs an attempt at one spec as a loop of rounds: the agent codes, the work is judged by files
 * and commands, and what fails becomes the goal of the next round. Turns, sessions and written
 * files add up over the rounds, and budgets for turns and time are checked between them. The loop
 * stops when the work passes, cannot be repaired, makes no progress or has used up its rounds or
 * budget. The last verdict may then be reconciled with the spec's file list before it is decided
 * and stored.
 */
import type { CommandEvidence } from '#shared/agent/run-hooks';
import type { ProjectSpec, SpecCompletionContract } from '#shared/records/project';
import type { WorkspaceOutputState } from '#shared/worker-calls/scan';

import { runAgenticCodingWithContinuation } from '../../../agents/session/continuation';
import { AgentStalledError } from '../../../agents/session/errors';
import { recordAudit } from '../../../audit/audit';
import type { RunClock } from '../../../human-work/run-clock';
import { RunPace } from '../../../human-work/run-pace';
import {
  captureWorkspaceOutputState,
  workspaceOutputChanges,
} from '../../../workspaces/output-state';
import { SpecContinuationLimitError } from '../../build-errors';
import {
  MAX_SESSIONS_PER_SPEC,
  MAX_TURNS_PER_SPEC,
  RETRY_BUDGET_SCALE,
  SPEC_ATTEMPT_TIME_BUDGET_MS,
  SPEC_ATTEMPT_TURN_BUDGET,
} from '../../build-registry';
import { specCheckpointService } from '../../checkpoints/spec-checkpoint-service';
import {
  assuranceRepairGoal,
  failedMandatoryChecks,
  isRepairable,
  MAX_ASSURANCE_REPAIR_ROUNDS,
} from '../../quality/spec-repair';
import { recordWorkspaceChangeEvidence } from '../../specs/file-change-ledger';
import { sessionEndGuidance, whySessionStopped } from '../../specs/goal/goal-additions';
import { updateSpecAssurance } from '../../specs/spec-status';
import { normalizeRelativePath } from '../../texts/expected-paths';
import { type Build, isPausing, traceBuild } from '../build';
import type { SpecStream } from '../spec-stream';
import { acceptUnchanged, hasPassed, judgeWork, type Verdict } from './judge-work';
import { type OpenAttempt, openAttempt } from './open-attempt';
import { reconcilePlacement } from './reconcile-placement';
import { decideAttempt, type SessionEnd } from './decide-attempt';

/** What one round of the agent came to, however it ended. */
interface AgentRound {
  readonly summary: string;
  /**
   * Used as evidence only when the context's bag holds no commands.
   */
  readonly commands: readonly CommandEvidence[];
  /** What the folder held when the round began. */
  readonly before: WorkspaceOutputState;
  /**
   * Zero when a session ended without a partial result. The budget is then charged with full
   * sessions instead.
   */
  readonly turns: number;
  readonly sessions: number;
  readonly ended: SessionEnd | null;
}

/**
 * Lets the agent build one spec, and judges by files and commands whether it has. What fails goes back
 * to the agent a few times. Fails with the reason unless the spec is built.
 */
export async function attemptSpec(
  build: Build,
  queued: ProjectSpec,
  stream: SpecStream,
): Promise<void> {
  // Its clock stands still while the agent waits for the user.
  const pace = new RunPace();
  const unfollow = pace.follow(queued.id);
  try {
    await pace.work(async () => {
      const attempt = await openAttempt(build, queued, stream);
      await new SpecAttempt(build, attempt, stream, pace.clock).run();
    });
  } finally {
    // Runs on failure as well, so the pace does not go on following a spec whose attempt is over.
    unfollow();
  }
}

/**
 * Good for one run only: its counters, its written files and its time limit start with the object
 * and are not reset.
 */
class SpecAttempt {
  readonly #startedAt = Date.now();
  /**
   * Checked between rounds, so a round that has begun may go beyond it.
   */
  readonly #turnBudget: number;
  /**
   * Set by the clock and read only once a round is judged. It does not interrupt the agent.
   */
  #isLate = false;
  #contract: SpecCompletionContract;
  /** Changes only when the list of files is brought in line with what was built. */
  #text: string;
  /**
   * Replaced before each repair round.
   */
  #goal: string;
  #turns = 0;
  #sessions = 0;
  /**
   * Sorted, without duplicates, and including what was retained from earlier attempts.
   */
  #changedFiles: readonly string[] = [];
  /** What the agent has written. What the checks leave in the folder is none of its work. */
  readonly #written = new Set<string>();

  constructor(
    private readonly build: Build,
    private readonly attempt: OpenAttempt,
    private readonly stream: SpecStream,
    clock: RunClock,
  ) {
    // A retried spec gets 160 × 0.5 = 80 turns and 15 minutes, any other 160 turns and 30 minutes.
    const scale = build.retried.has(attempt.spec.id) ? RETRY_BUDGET_SCALE : 1;
    this.#turnBudget = Math.round(SPEC_ATTEMPT_TURN_BUDGET * scale);
    clock.after(SPEC_ATTEMPT_TIME_BUDGET_MS * scale, () => (this.#isLate = true));
    this.#contract = attempt.contract;
    this.#text = attempt.text;
    this.#goal = attempt.goal;
  }

  async run(): Promise<void> {
    const { attempt, build, stream } = this;
    let previousFailure = '';
    // Has no condition of its own. The loop ends by the return below or by an error from one of
    // the steps.
    for (let round = 0; ; round++) {
      const work = await this.#code(round);
      const { verdict, after, isIdle } = await this.#judge(work, round);
      const isOver = this.#isOver(verdict, work, round);
      // Empty for work that passes, so a round that only has to finish something is not taken for
      // a stuck one.
      const failure = hasPassed(verdict) ? '' : failureKey(verdict);
      // Takes two rounds in a row with the same failure, and no change to files in the later one.
      // An idle round whose failure reads differently goes on.
      const isStuck = !isOver && isIdle && failure !== '' && failure === previousFailure;
      if (isStuck) {
        this.#warn(
          'Repairs are not making progress',
          'The last repair round changed nothing and the same checks still fail, so repairs stop here.',
        );
      }
      // Rounds count from 0, so the first one is followed by at most MAX_ASSURANCE_REPAIR_ROUNDS
      // repairs.
      if (isOver || isStuck || round >= MAX_ASSURANCE_REPAIR_ROUNDS) {
        // The verdict has to stay the first field. Reconciling may replace the text, and the
        // fields are evaluated in order, so only then does the text below match the new contract.
        return decideAttempt(build, attempt, stream, {
          verdict: await this.#reconcile(verdict, work, after),
          ended: work.ended,
          summary: work.summary,
          text: this.#text,
          sessions: this.#sessions,
          changedFiles: this.#changedFiles,
          startedAt: this.#startedAt,
        });
      }
      previousFailure = failure;
      this.#beginRepair(verdict, work, round + 1);
    }
  }

  /** Lets the agent work until it says that it is done or gets no further. */
  async #code(round: number): Promise<AgentRound> {
    const { attempt, build } = this;
    const { context, policy, project, retained, spec, initial } = attempt;
    const { workspaceRoot } = project;
    // The first round starts from the state at the opening. Later ones capture a new state, which
    // already holds whatever the checks have left.
    const before = round === 0 ? initial : await captureWorkspaceOutputState(workspaceRoot);
    // Leaves at least one full session: after 150 of 160 turns, max(40, 10) gives 40 turns and so
    // one session. A fresh attempt gets 160 / 40 = 4 sessions, a retried one 2.
    const turnsLeft = Math.max(MAX_TURNS_PER_SPEC, this.#turnBudget - this.#turns);
    const maxSessions = Math.min(MAX_SESSIONS_PER_SPEC, Math.ceil(turnsLeft / MAX_TURNS_PER_SPEC));
    const sessionsBefore = this.#sessions;
    // Goes on counting over the rounds, so after three sessions the next round records its actions
    // from session 4.
    attempt.session.current = sessionsBefore + 1;
    // Each round is a session of its own, and goes on from none.
    context.bag.input.params = {};
    let done: AgentRound;
    try {
      // Output is demanded only in the first round, and only if no file is retained. In all other
      // cases the right answer may be to change nothing.
      const { result, sessions } = await runAgenticCodingWithContinuation({
        ctx: context,
        goal: this.#goal,
        policy,
        workspaceRoot,
        maxTurnsPerSession: MAX_TURNS_PER_SPEC,
        maxSessions,
        requireImplementationOutput: round === 0 && retained.length === 0,
        isCancelled: () => isPausing(build),
        // The error carries the count for the whole attempt. #endedEarly takes the earlier
        // sessions off again.
        onSessionLimit: ({ sessions: used, durableChanges }) =>
          new SpecContinuationLimitError(sessionsBefore + used, durableChanges),
        // Session 2 is shown at 18 + 16 = 34. The cap of 88 stays below the 94 with which
        // verification begins.
        onContinue: ({ session, durableChanges }) =>
          void this.stream.emit(
            'running',
            `Continuing ${spec.title} in session ${session} of ${maxSessions}`,
            'status',
            `${durableChanges} persisted file change(s) were retained. The model is continuing from the existing workspace.`,
            { progress: Math.min(88, 18 + 8 * session) },
          ),
      });
      const { summary, commands, iterations } = result;
      done = { summary, commands, turns: iterations, sessions, ended: null, before };
    } catch (error) {
      // Only an end for which there is guidance leaves work worth judging. Any other error leaves
      // the attempt at once, without a verdict.
      const guidance = sessionEndGuidance(error);
      if (!guidance) throw error;
      done = { ...this.#endedEarly(error, guidance, round), before };
    }
    // One session that ended without a count of its turns is charged as 40, so failing sessions
    // cannot go on without using up the budget.
    this.#turns += done.turns || done.sessions * MAX_TURNS_PER_SPEC;
    // Must come after #endedEarly, which still needs the count from before this round.
    this.#sessions += done.sessions;
    return done;
  }

  #endedEarly(error: unknown, guidance: string, round: number): Omit<AgentRound, 'before'> {
    // Object() turns any thrown value, even null, into something that can be taken apart.
    const { partialResult, code = 'unknown' } = Object(error);
    this.#warn('Agent session ended before finishing — checking the work so far', guidance, 88);
    this.#trace('spec', 'Agent session ended early; verifying retained work', { round, code });
    // With 2 sessions before this round and a limit error that counts 5, the round is charged with
    // 3. Any other early end counts as one session.
    return {
      summary: partialResult?.summary ?? '',
      commands: partialResult?.commands ?? [],
      turns: partialResult?.iterations ?? 0,
      sessions:
        error instanceof SpecContinuationLimitError
          ? Math.max(1, error.sessions - this.#sessions)
          : 1,
      ended: { error, guidance },
    };
  }

  async #judge(
    { commands, before, ended }: AgentRound,
    round: number,
  ): Promise<{ verdict: Verdict; after: WorkspaceOutputState; isIdle: boolean }> {
    const { attempt, build, stream } = this;
    const { initial, project, retained, spec, context } = attempt;
    // Captured before the checks run, and the next round captures its start after them. That is
    // how files left by the checks stay out of the agent's work.
    const after = await captureWorkspaceOutputState(project.workspaceRoot);
    const changes = workspaceOutputChanges(before, after);
    for (const path of changes) this.#written.add(path);
    // Drops what was undone again: a file created in one round and deleted in the next is absent
    // from both states, so it is no lasting change.
    const lasting = [...this.#written].filter((path) => initial.get(path) !== after.get(path));
    const all = [...retained, ...lasting].map(normalizeRelativePath).filter(Boolean);
    this.#changedFiles = [...new Set(all)].sort();
    // Moves the spec on before the checks start, so its stored status is right while they run.
    this.#setStanding('awaiting_verification');
    stream.emit(
      'running',
      'Agent finished; independently verifying completion evidence',
      'verification',
      `${this.#changedFiles.length} durable workspace change(s) detected.`,
      { progress: 94 },
    );
    recordWorkspaceChangeEvidence(spec.id, initial, after, this.#changedFiles);
    stream.emit(
      'running',
      'Running specification quality checks',
      'verification',
      'Fast checks come from the detected project profile and use the configured sandbox and command policy.',
      { progress: 95 },
    );
    // Measures the judging alone, not the time that the agent took.
    const startedAt = Date.now();
    // The bag's evidence is preferred to the commands of this round's result.
    const work = {
      contract: this.#contract,
      after,
      changedFiles: this.#changedFiles,
      agentCommands: context.bag.assuranceCommandEvidence ?? commands,
    };
    let verdict = await judgeWork(build, attempt, work);
    // An agent that was asked for changes, and finds none to make again, is believed.
    if (round > 0 && !ended) verdict = await acceptUnchanged(attempt, verdict, work);
    const { checks, status } = verdict.assurance;
    // Traced as ok only when fully verified. A partial verification is accepted by the loop, yet
    // appears here as an error.
    traceBuild(build, {
      category: 'verification',
      name: 'Completion assurance decision',
      status: status === 'verified' ? 'ok' : 'error',
      parentId: stream.traceId,
      specId: spec.id,
      durationMs: Date.now() - startedAt,
      attributes: {
        status,
        round,
        checksPassed: checks.filter(({ passed }) => passed).length,
        checksTotal: checks.length,
        durableFiles: this.#changedFiles.length,
      },
    });
    // Idle refers to this round only. The attempt as a whole may still have changed files.
    return { verdict, after, isIdle: changes.length === 0 };
  }

  /** Whether another round could change nothing for the better, or may not begin. */
  #isOver(verdict: Verdict, { ended }: AgentRound, round: number): boolean {
    const passed = hasPassed(verdict);
    // Work that passes although its session was cut short gets another round to finish, unless
    // this was the last.
    if (passed && (!ended || round >= MAX_ASSURANCE_REPAIR_ROUNDS)) return true;
    if (!passed && !isRepairable(verdict.assurance, verdict.gateFailures)) return true;
    // An agent that has used all its sessions without passing gets no repair round on top.
    if (!passed && ended?.error instanceof SpecContinuationLimitError) return true;
    // Holds whether or not the work passes, as the user's word ends the attempt.
    if (ended?.error instanceof AgentStalledError && ended.error.isEndedByUser) return true;
    // Comes last, so the warning below appears only when the budget is what ends the attempt.
    // Either limit is enough.
    if (this.#turns < this.#turnBudget && !this.#isLate) return false;
    const minutes = Math.round((Date.now() - this.#startedAt) / 60_000);
    this.#warn(
      'Effort budget for this specification reached',
      `${this.#turns} agent turns in ${minutes} min. ${passed ? 'The work verifies, so it is accepted.' : 'Stopping here so the build can move on.'}`,
    );
    const facts = { turnsUsed: this.#turns, round, passed };
    this.#trace('spec', 'Specification effort budget reached', facts);
    return true;
  }

  #beginRepair({ assurance, gateFailures }: Verdict, { ended }: AgentRound, round: number): void {
    const { projectId } = this.build;
    const { id: specId } = this.attempt.spec;
    // Empty, like the gate failures, when the work passed but the session ended early. The message
    // then speaks of resuming instead of repairing.
    const checks = failedMandatoryChecks(assurance);
    const failedChecks = [...checks, ...gateFailures.map(({ gate }) => gate)].map(({ id }) => id);
    const place = `(round ${round} of ${MAX_ASSURANCE_REPAIR_ROUNDS})`;
    this.stream.emit(
      'running',
      failedChecks.length > 0
        ? `Verification found ${failedChecks.length} problem(s); repairing ${place}`
        : `Resuming to finish the remaining work ${place}`,
      'verification',
      [
        ...(ended ? [ended.guidance] : []),
        ...checks.map(({ label, detail }) => `${label}: ${detail}`),
        ...gateFailures.map(({ gate }) => `${gate.label} failed`),
      ].join('\n'),
      { progress: 90 },
    );
    // Keeps the ids of checks and gates in one list, so they cannot be told apart by place.
    recordAudit({
      action: 'Project Spec Assurance Repair Started',
      newValue: { projectId, specId, round, failedChecks },
    });
    const facts = { round, failedChecks: failedChecks.length };
    this.#trace('verification', 'Assurance repair round', facts);
    // Puts the spec back from awaiting verification, as the agent is about to change files again.
    this.#setStanding('implementing');
    // Starts from the attempt's first goal and not from the last one, so instructions of earlier
    // repairs do not pile up.
    this.#goal = [
      this.attempt.goal,
      ended ? whySessionStopped(ended.guidance) : '',
      assuranceRepairGoal({
        assurance,
        gateFailures,
        contract: this.#contract,
        round,
        maxRounds: MAX_ASSURANCE_REPAIR_ROUNDS,
      }),
    ].join('\n');
  }

  /** Takes the work where it is, if all that is wrong is where the spec wants it. */
  async #reconcile(
    verdict: Verdict,
    { commands, ended }: AgentRound,
    after: WorkspaceOutputState,
  ): Promise<Verdict> {
    const { build, attempt, stream } = this;
    // It has more to do, and says so itself.
    if (ended?.error instanceof SpecContinuationLimitError) return verdict;
    // Does nothing for work that already passes or fails for other reasons. Null leaves the
    // verdict as it was.
    const reconciled = await reconcilePlacement(build, attempt, verdict, {
      contract: this.#contract,
      after,
      changedFiles: this.#changedFiles,
      agentCommands: attempt.context.bag.assuranceCommandEvidence ?? commands,
    });
    if (!reconciled) return verdict;
    const { contract, assurance, text } = reconciled;
    // Contract and text change together: the built hash is taken from the text, and the stored
    // contract has to describe the same one.
    this.#contract = contract;
    this.#text = text;
    const { id: specId, fileName } = attempt.spec;
    updateSpecAssurance(specId, { completionContract: contract });
    stream.emit(
      'running',
      'Specification file list updated to match the implementation',
      'warning',
      `${fileName} listed files the build placed elsewhere. Its Implementation Files section now names the files that were actually built.`,
      { progress: 97 },
    );
    const paths = contract.expectedPaths.map(({ path }) => path);
    recordAudit({
      action: 'Project Spec Deliverables Reconciled',
      newValue: { projectId: build.projectId, specId, paths },
    });
    const facts = { paths: paths.length };
    this.#trace('verification', 'Specification deliverables reconciled', facts);
    // Only the assurance is new. Its gate error is null already, since work with one is not
    // reconciled.
    return { ...verdict, assurance };
  }

  /**
   * Keeps the status of the spec and that of its checkpoint in step.
   */
  #setStanding(standing: 'implementing' | 'awaiting_verification'): void {
    const { id } = this.attempt.spec;
    updateSpecAssurance(id, { assuranceStatus: standing });
    specCheckpointService.verification(id, standing);
  }

  /**
   * The default of 96 lies just after the quality checks at 95. An early end passes 88, as
   * verification is still to come.
   */
  #warn(message: string, detail: string, progress = 96): void {
    this.stream.emit('running', message, 'warning', detail, { progress });
  }

  #trace(category: string, name: string, attributes: Readonly<Record<string, unknown>>): void {
    const { spec } = this.attempt;
    const { traceId: parentId } = this.stream;
    traceBuild(this.build, { category, name, parentId, specId: spec.id, attributes });
  }
}

/**
 * Tells whether two rounds failed alike. A check counts with its detail, so "files:a, b missing"
 * and "files:b missing" differ, while a gate counts by its id alone, whatever it printed.
 */
const failureKey = ({ assurance, gateFailures }: Verdict): string =>
  [
    ...failedMandatoryChecks(assurance).map(({ id, detail }) => `${id}:${detail}`),
    ...gateFailures.map(({ gate }) => gate.id),
  ].join('|');
