/*
 * Turns whatever a spec build threw into words for the user and into a category for records and
 * retries. The two paths are separate: the wording goes by the error's class, with one general
 * form for the rest, while the category goes by the first matching rule over class, code and
 * message. A failure worded here can also be condensed into text for the next attempt. Nothing
 * here stores anything or starts a retry.
 */
import type { AgentFailureCategory } from '#shared/records/agent-run';
import { messageOf } from '#shared/errors';

import {
  AgentActionFormatError,
  AgentStalledError,
  AgentStepLimitError,
  AgentVerificationError,
} from '../../agents/session/errors';
import { NoAnswerError } from '../../providers/gateway/attempt-failure';
import { ProjectAssuranceError, ProjectQualityGateError } from '../build-errors';
import { blockingQualityGateFailures } from '../quality/gate-failures';

/** A failed build of a spec, for the user. */
export interface BuildFailure {
  /**
   * The error's own code if it has a special wording, otherwise `SPEC_BUILD_FAILED`.
   */
  readonly code: string;
  /**
   * Ends without a full stop, because priorFailureText puts one behind it.
   */
  readonly title: string;
  /**
   * Missing in the general case, where title and message say everything.
   */
  readonly detail?: string;
  /** Stays with the spec. */
  readonly message: string;
}

/**
 * The name only decides which advice is given; the model is what the texts call the culprit.
 */
interface Agent {
  readonly name: string;
  readonly model?: string | null | undefined;
}

/** Says what went wrong and what to do about it. `agent` is the first one of the build. */
export function presentSpecBuildFailure(error: unknown, agent: Agent | undefined): BuildFailure {
  // A model of white space counts as none, hence `||` and not `??`. The capital letter is there
  // because sentences begin with it.
  const model = agent?.model?.trim() || 'The selected model';
  if (error instanceof ProjectAssuranceError) return assuranceFailure(error);
  if (error instanceof AgentActionFormatError) {
    // Lower case this time, since the message puts the word "Model" in front of it.
    return formatFailure(error, agent, agent?.model?.trim() || 'the selected model');
  }
  if (error instanceof AgentStalledError) return stall(error, model);
  if (error instanceof AgentVerificationError) return refusedFinish(error, model);
  if (error instanceof AgentStepLimitError) return stepLimit(error, model);
  // The message of a NoAnswerError lists what each attempt met, such as "a: 500; b: 500"; its
  // advice says what the user can do.
  const message = error instanceof NoAnswerError ? error.advice : messageOf(error);
  return { code: 'SPEC_BUILD_FAILED', title: titleOf(error, message), message };
}

/** A line without its full stop: sentences go on behind it. */
function titleOf(error: unknown, message: string): string {
  // Other errors carry no gate results, so their list is empty and the title comes from the
  // message.
  const failures =
    error instanceof ProjectQualityGateError ? blockingQualityGateFailures(error.result) : [];
  // A gate "Node test" that runs `npm test` becomes "Node test (`npm test`)"; several are joined
  // by commas.
  const checks = failures.map(({ gate }) => `${gate.label} (\`${gate.command}\`)`).join(', ');
  return checks ? `Still failing: ${checks}` : message.replace(/\.$/, '');
}

/** What the next attempt is told of this one. */
export const priorFailureText = ({ title, message }: BuildFailure): string =>
  message.startsWith(title) ? message : `${title}. ${message}`;

/**
 * The title follows the result's status, while the message follows the checks that failed. A
 * blocked result therefore gets its own title but the same choice of messages.
 */
function assuranceFailure({ code, result }: ProjectAssuranceError): BuildFailure {
  // Optional checks are included: the detail lists all that failed, the message only the mandatory
  // ones.
  const failed = result.checks.filter(({ passed }) => !passed);
  const mandatory = failed.filter((check) => check.mandatory);
  const problems = failed.map(({ label, detail }) => `${label}: ${detail}`).join(' ');
  // Missing file changes come first and hide other failed checks, since without changes there is
  // little for those to judge. Otherwise two mandatory checks with the details "A." and "B." give
  // "2 mandatory assurance check(s) failed. A. B.", and the summary serves when only optional ones
  // failed.
  const describe = () => {
    if (mandatory.some(({ id }) => id === 'persisted_changes')) {
      return 'The agent reported completion, but no implementation files were created, modified, or deleted. The spec remains incomplete and can be retried safely.';
    }
    return mandatory.length > 0
      ? `${mandatory.length} mandatory assurance check(s) failed. ${mandatory.map(({ detail }) => detail).join(' ')}`
      : result.summary;
  };
  return {
    code,
    title:
      result.status === 'blocked'
        ? 'Completion verification is blocked by an earlier specification'
        : 'Implementation did not satisfy the completion contract',
    detail: `${result.summary} ${problems}`.trim(),
    message: describe(),
  };
}

function formatFailure(
  { code, attempts }: AgentActionFormatError,
  agent: Agent | undefined,
  model: string,
): BuildFailure {
  // Goes by the agent's name, not its model. Without an agent the name is empty and the general
  // advice is given.
  const advice = /ollama/i.test(agent?.name ?? '')
    ? 'Choose a tool-capable local coding model (7B or larger recommended, such as qwen2.5-coder:7b), or simplify this spec.'
    : 'Choose a model with reliable structured tool use, or simplify this spec.';
  return {
    code,
    title: 'The selected model could not create a valid build action',
    detail: `${model} did not follow the required action format after ${attempts} attempts. No spec was marked complete. ${advice} Then retry the failed spec.`,
    message: `Model ${model} could not produce valid build actions. ${advice} Retry after changing the model or spec.`,
  };
}

/**
 * What `attempts` counts depends on the reason: repetitions for the first two, tokens for
 * `token_no_progress` and actions for the others. Only the first two name the action.
 */
function stall({ code, reason, attempts, action }: AgentStalledError, model: string): BuildFailure {
  // Keyed by the reason type, so a reason added there does not compile until it has a phrase here.
  // Each phrase has to read on after the model's name.
  const behaviours: Readonly<Record<AgentStalledError['reason'], string>> = {
    repeated_action: `repeated the same ${action} action ${attempts} times`,
    policy_blocked: `repeated the same policy-blocked ${action} action ${attempts} times`,
    token_no_progress: `used about ${attempts} tokens without making task-relevant progress`,
    redundant_exploration: `continued ${attempts} low-information exploration actions after recovery`,
    no_write_progress: `used ${attempts} actions without making task-relevant workspace progress after recovery`,
  };
  const behaviour = behaviours[reason];
  return {
    code,
    title: 'Agent execution stalled before the requested work was complete',
    detail: `${model} ${behaviour}. Orvane first issued task-aware guidance, constrained redundant exploration, and attempted one recovery turn. It then stopped this agent session to avoid wasting more time and tokens. Existing workspace changes and execution checkpoints were preserved; this is an agent-session stall, not a verification failure.`,
    message: `${model} ${behaviour} and did not recover, so Orvane stopped this agent session before more time or tokens were wasted. Existing changes were preserved. Retry to continue from the current workspace and saved findings, simplify the request, or choose a stronger coding model.`,
  };
}

function refusedFinish(error: AgentVerificationError, model: string): BuildFailure {
  const { code, exitCode } = error;
  // A command of white space would leave empty quotes in the title and texts.
  const command = error.command.trim() || 'the latest verification command';
  return {
    code,
    title: `Build check failed: ${command}`,
    detail: `${model} attempted to finish while "${command}" was still failing with exit code ${exitCode}. Orvane first gave the agent the remaining session turns to repair and rerun it. The implementation files were retained, but this check still did not pass.`,
    message: `"${command}" still failed with exit code ${exitCode} after in-session repair. The implementation was retained. Open Build Activity for the command output, then retry this specification.`,
  };
}

/**
 * Whether files were changed decides the advice. With a limit of 40 and 3 edits the user is told
 * to retry and continue from the workspace; with 0 edits, to simplify or split the spec or change
 * the model if it happens again.
 */
function stepLimit(error: AgentStepLimitError, model: string): BuildFailure {
  const { code, maxIterations: limit, persistedEdits: edits } = error;
  return edits > 0
    ? {
        code,
        title: 'The model made progress but needs another run to finish',
        detail: `${model} reached the ${limit}-step safety budget. ${edits} file change(s) were safely retained, and the spec was not marked complete. Retry the failed spec to continue from the existing workspace.`,
        message: `${model} reached the step safety limit after ${edits} persisted file change(s). Retry the failed spec to continue safely.`,
      }
    : {
        code,
        title: 'The model explored the workspace but did not begin implementation',
        detail: `${model} used the ${limit}-step safety budget without changing an implementation file. The spec remains incomplete. Retry the failed spec; if this repeats, split the spec into smaller deliverables or choose a more capable coding model.`,
        message: `${model} reached the step safety limit without creating or changing implementation files. Retry the failed spec after simplifying it or choosing a more capable coding model.`,
      };
}

/**
 * What the rules below look at, prepared once for each error so that every rule can pick the part
 * it may trust to be telling.
 */
interface Failure {
  readonly error: unknown;
  /**
   * Empty if the error has none, so that patterns can be tested without a check.
   */
  readonly code: string;
  /**
   * Tested alone where a word in the code should not decide, as with timeouts and cancellations.
   */
  readonly message: string;
  /** Both. */
  readonly all: string;
}

/** The first that fits holds. */
const CATEGORIES: readonly [AgentFailureCategory, (failure: Failure) => boolean][] = [
  [
    'verification_failure',
    ({ error, all }) =>
      error instanceof ProjectAssuranceError || /assurance|verification|command exited/i.test(all),
  ],
  ['step_limit', ({ code }) => /STEP_LIMIT|CONTINUATION_LIMIT/i.test(code)],
  ['model_failure', ({ all }) => /qualification|action_format|stalled|model/i.test(all)],
  ['dependency_blocked', ({ message }) => /dependency|\bcycle/i.test(message)],
  ['policy_denial', ({ all }) => /blocked|protected|approval|policy/i.test(all)],
  ['timeout', ({ message }) => /timeout|timed out/i.test(message)],
  ['cancelled', ({ message }) => /cancel/i.test(message)],
];

/** What kind of failure it was: for the record of the model, and for whether to try again. */
export function traceFailureCategory(error: unknown): AgentFailureCategory {
  const message = messageOf(error);
  // `Object` turns null and undefined into an empty object, so that reading `code` from any thrown
  // value works; a missing code becomes an empty string.
  const code = String(Object(error).code ?? '');
  // Code and message are joined by a space, so a rule on `all` finds "action_format" in a code as
  // well as "policy" in a sentence.
  const failure = { error, code, message, all: `${code} ${message}` };
  // The order of the rules matters where several fit: "Verification timed out" is a verification
  // failure, not a timeout, and "Blocked by a dependency" is a blocked dependency, not a policy
  // denial. Moving a rule changes such cases and with them what is retried.
  return CATEGORIES.find(([, fits]) => fits(failure))?.[0] ?? 'unknown';
}

/**
 * Names the exceptions only, so `unknown` can be retried, and so can a category added later unless
 * it is listed here.
 */
export const isAutoRetryable = (category: AgentFailureCategory): boolean =>
  category !== 'cancelled' && category !== 'dependency_blocked';
