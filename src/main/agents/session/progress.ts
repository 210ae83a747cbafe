import type { AgentAction, AgentActionName } from '#shared/agent/actions';

import type { ToolOutcome } from '../tool';
import type { StallReason } from './errors';
import type { ProgressPolicy } from './progress-policy';

const MAX_TARGETS = 12;
const SEARCHED_LINES = 60;

/** The last failure of a command. */
export interface FailedRun {
  readonly output: string;
  /** How many changes the session had made right after it ran. Undefined once it may end otherwise. */
  editsAtFailure: number | undefined;
  /** How often the agent asked for it again since. */
  repeats: number;
}

/** Whether a session gets on, and what it must not try again. */
export class Progress {
  readonly policy: ProgressPolicy;

  /** All changes of the session. */
  edits = 0;

  lastFingerprint = '';
  /** How many turns in a row wanted the same. */
  repeatedActionCount = 0;
  turnsSinceLastEdit = 0;
  tokensSinceLastProgress = 0;
  /** Grows with everything that the agent looks up and that tells it nothing new. */
  lowInformation = 0;
  /** The highest stage of guidance since the last change. */
  guidanceStage = 0;
  recoveryReason: StallReason | undefined;

  /** How often each fingerprint was chosen since the last change. */
  readonly timesSeen = new Map<string, number>();
  /** What each fingerprint brought last. */
  readonly observations = new Map<string, string>();
  readonly seenSignatures = new Set<string>();
  /** File changes that failed, by all that they hold: they would fail again. */
  readonly failedWrites = new Map<string, Pick<ToolOutcome, 'observation' | 'obstacle'>>();
  consecutivePatchFailures = 0;
  /** What the model is not offered for now. */
  readonly withheld = new Set<AgentActionName>();
  /** The same for the next turn alone, so that the model does not do again what it has just done. */
  readonly withheldOnce = new Set<AgentActionName>();

  /** Until the user says something, or changes what the agent may do. */
  readonly refusals = new Map<string, string>();

  // These last as long as the session.
  refusalsServed = 0;
  readonly immutableAttempts = new Map<string, number>();
  /** By the command in single blanks. */
  readonly failedCommands = new Map<string, FailedRun>();
  stallQuestions = 0;
  /** The files that the work is about, the oldest first. */
  readonly targets: Set<string>;

  constructor(policy: ProgressPolicy, targets: readonly string[]) {
    this.policy = policy;
    this.targets = new Set([...policy.requestTargets, ...targets]);
  }

  /** An implementation that has not begun yet. */
  get owesChange(): boolean {
    return this.policy.implementationRequired && this.edits === 0;
  }

  withhold(actions: readonly AgentActionName[]): void {
    for (const action of actions) this.withheld.add(action);
  }

  /** They count as failures, too. */
  forgetRefusals(): void {
    this.refusals.clear();
    this.failedWrites.clear();
  }

  /** A change opens all ways again. */
  noteChange(): void {
    this.restartCounters();
    this.observations.clear();
    this.failedWrites.clear();
    this.seenSignatures.clear();
    this.consecutivePatchFailures = 0;
  }

  /** What commands lacked may be there now, though no file of the work has changed. */
  letCommandsRunAgain(): void {
    for (const failed of this.failedCommands.values()) failed.editsAtFailure = undefined;
  }

  /** The user may have allowed what was refused, or done what the agent could not. */
  noteUserAnswer(): void {
    this.forgetRefusals();
    this.letCommandsRunAgain();
  }

  /** After a change, or once the user has said how to go on. */
  restartCounters(): void {
    this.turnsSinceLastEdit = 0;
    this.tokensSinceLastProgress = 0;
    this.lowInformation = 0;
    this.guidanceStage = 0;
    this.recoveryReason = undefined;
    this.timesSeen.clear();
    this.withheld.clear();
  }

  rememberTargets({ action, path, new_path: newPath }: AgentAction, observation: string): void {
    for (const target of [path, newPath]) {
      if (target && target !== '.') this.targets.add(target.replaceAll('\\', '/'));
    }
    if (action === 'search') {
      for (const line of observation.split('\n', SEARCHED_LINES)) {
        const found = /^([^\n]+?):\d+:/.exec(line)?.[1];
        if (found) this.targets.add(found);
      }
    }
    for (const oldest of this.targets) {
      if (this.targets.size <= MAX_TARGETS) break;
      this.targets.delete(oldest);
    }
  }
}
