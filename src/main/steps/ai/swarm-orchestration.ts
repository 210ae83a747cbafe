/*
 * Runs the specialists of a swarm on one task and leaves the merged result in the run's results.
 * The handler builds a Swarm for each execution, and its constructor reads the inputs and refuses
 * a swarm that cannot start. run then takes the agents one after another or several at a time,
 * judges the failures, asks for approval where that is set, and gets the final text from a
 * coordinator, the last agent or the joined outputs. A failed agent comes back as a result, not an
 * exception, so run decides whether it fails the step.
 */
import { NonRetryableError } from '#shared/errors';
import { STEPS } from '#shared/steps/steps';
import type { WorkflowStep } from '#shared/workflow/definition';
import { WorkflowCancelledError, WorkflowRejectedError } from '#shared/workflow/errors';
import { parseJson } from '#shared/workflow/json-value';
import type { StepContext } from '#shared/workflow/step-context';

import { requestWorkflowApproval } from '../../human-work/approval-gate';
import { stepOutputKey } from '../../step-kit/result-keys';
import { pauseWithRun } from '../../step-kit/run-turn';
import { type StepHandler, WAIT_MARGIN_SECONDS } from '../../step-kit/step-handler';
import { StepInputs } from '../../step-kit/step-inputs';
import { swarmApprovalTimeoutMs } from '../support/approval-timeout';
import { contextString, promptOf } from './ai-context';
import { truncateForPrompt } from './prompt-text';
import { assignProviders, parseSwarmAgents } from './swarm-agents';
import {
  agentGateway,
  type ReadyAgent,
  runSwarmAgent,
  type SwarmAgentResult,
  type SwarmWork,
} from './swarm-turn';

const DEFAULT_CONCURRENCY = 3;
const MAX_CONCURRENCY = 6;
/**
 * Twelve agents, the most that parseSwarmAgents returns, have eleven handoffs between them.
 */
const MAX_GATES_BETWEEN_AGENTS = 11;
const MAX_SYNTHESIS_LENGTH = 48_000;

const COORDINATOR =
  'You are the Orvane swarm coordinator. Merge specialised agent outputs into one clear final result. Do not invent facts. Identify consensus and material disagreement, preserve high-severity dissent, distinguish evidence from assumptions, resolve conflicts where the evidence permits, and state what requires human validation. Finish with an actionable recommendation suitable for downstream steps.';

/** Lets several specialists work on one task, and merges what they found. */
export const handler: StepHandler = {
  type: 'SWARM_ORCHESTRATION',
  async execute(step, context) {
    await new Swarm(step, context).run();
  },
  summary: (settings) => ({
    agents: `${settings.lines('agents').filter((line) => line.trim()).length} configured`,
    mode: settings.shown('mode', 'parallel'),
    approval: settings.shown('approvalMode', 'none'),
    concurrency: settings.shown('maxConcurrency', '3'),
    outputKey: settings.key('outputKey', 'swarm'),
  }),
  // Counts the time that approvals may take. Four agents with between-agents have three gates, so
  // three times the timeout plus margin is added to the step's minimum.
  neededSeconds(step, context) {
    const inputs = new StepInputs(step.inputs, context);
    const agents = countAgents(inputs.written('agents'));
    const gates = {
      none: 0,
      'before-final': 1,
      'between-agents': Math.min(Math.max(agents - 1, 0), MAX_GATES_BETWEEN_AGENTS),
    };
    const mode = inputs.choice('approvalMode', ['before-final', 'between-agents'], 'none');
    if (mode === 'none') return 0;
    const gateSeconds = swarmApprovalTimeoutMs(step, context) / 1000 + WAIT_MARGIN_SECONDS;
    return (STEPS[step.type].minimumSeconds ?? 0) + gates[mode] * gateSeconds;
  },
};

class Swarm {
  readonly #step: WorkflowStep;
  readonly #context: StepContext;
  readonly #inputs: StepInputs;
  readonly #agents: readonly ReadyAgent[];
  readonly #mode: 'parallel' | 'sequential';
  /**
   * The value between-agents leads to a question only in #inSequence, as parallel agents hand
   * nothing over.
   */
  readonly #approvalMode: 'none' | 'between-agents' | 'before-final';
  readonly #concurrency: number;
  readonly #stopsAtFailure: boolean;
  /**
   * Set before the constructor's body runs, so durationMs includes reading the inputs and waiting
   * for approvals.
   */
  readonly #startedAt = Date.now();

  constructor(step: WorkflowStep, context: StepContext) {
    const inputs = new StepInputs(step.inputs, context);
    this.#step = step;
    this.#context = context;
    this.#inputs = inputs;
    this.#agents = readyAgents(parseSwarmAgents(step.inputs.agents, inputs), context);
    this.#mode = inputs.choice('mode', ['parallel', 'sequential'], 'parallel');
    this.#approvalMode = inputs.choice(
      'approvalMode',
      ['none', 'between-agents', 'before-final'],
      'none',
    );
    // Zero or no number falls back to 3. Otherwise 2.7 becomes 2, 0.5 is raised to 1 and 20 is
    // lowered to 6.
    const wanted = Math.floor(inputs.number('maxConcurrency') || DEFAULT_CONCURRENCY);
    this.#concurrency =
      this.#mode === 'sequential' ? 1 : Math.min(Math.max(wanted, 1), MAX_CONCURRENCY);
    this.#stopsAtFailure = inputs.isOff('continueOnAgentFailure');
  }

  async run(): Promise<void> {
    const { log } = this.#context;
    // The task and the context are made once, so that all agents are told the same.
    const work = await this.#work();
    log.info(
      `Swarm Mode started with ${this.#agents.length} agent(s), mode=${this.#mode}, concurrency=${this.#concurrency}.`,
    );
    const results = await this.#saying(() =>
      this.#mode === 'sequential' ? this.#inSequence(work) : this.#inParallel(work),
    );
    const failures = results.filter(({ status }) => status === 'failed');
    const successes = results.filter(({ status }) => status === 'succeeded');
    const [firstFailure] = failures;
    const endsWithLast = this.#inputs.written('synthesize').toLowerCase() === 'last';
    // After an early stop this is the agent that failed, not the last one configured.
    const last = results.at(-1);
    // Checked before the general failures: when the result is the last agent's text, the successes
    // of others cannot stand in for it.
    if (endsWithLast && last?.status === 'failed') {
      this.#publish(work, results, '');
      throw new Error(`Swarm failed: the result is the text of ${last.name}. ${last.error}`);
    }
    // Without the stop setting one success is enough to go on, so two failures out of three agents
    // still lead to a final text.
    if (firstFailure && (this.#stopsAtFailure || successes.length === 0)) {
      // A run that goes on after the failure still finds what there is.
      this.#publish(work, results, '');
      throw new Error(
        this.#stopsAtFailure
          ? `Swarm stopped after ${failures.length} agent failure(s): ${firstFailure.error || firstFailure.name}`
          : `Swarm failed: no agent produced a usable result (${failures.length} failed).`,
      );
    }

    const synthesizes = !endsWithLast && !this.#inputs.isOff('synthesize');
    // Asked before the synthesis, so that a rejection comes before that provider call is made.
    if (this.#approvalMode === 'before-final') {
      await this.#approve(
        'final',
        synthesizes
          ? 'Review swarm agent outputs before generating the final synthesis.'
          : 'Review swarm agent outputs before publishing the final result.',
      );
    }
    const outputs = successes.map(({ name, output }) => `## ${name}\n${output}`).join('\n\n');
    const summary = synthesizes
      ? await this.#saying(() => this.#synthesize(work, outputs, results))
      : (endsWithLast && last?.output) || outputs;
    const swarm = this.#publish(work, results, summary);
    const key = this.#key;
    this.#context.bag.results[`${key}Summary`] = summary;
    log.info(
      `Swarm Mode complete in ${swarm.durationMs} ms: ${successes.length} succeeded, ${failures.length} failed, ${swarm.configuredAgentCount} configured agent(s), results.${key}Summary ready.`,
    );
  }

  get #key(): string {
    return stepOutputKey(this.#step, 'swarm');
  }

  async #work(): Promise<SwarmWork> {
    const inputs = this.#inputs;
    return {
      task: inputs.textOr('task', 'Task', inputs.textOr('prompt', 'Task', promptOf(this.#context))),
      workflowContext: inputs.isOn('includeContext')
        ? truncateForPrompt(await contextString(this.#context))
        : '',
      rateLimitMode: inputs.choice('rateLimitMode', ['pause', 'fail'], 'pause'),
    };
  }

  /**
   * Passes the growing list of results to each agent, so the third one reads what became of the
   * first two, failures included.
   */
  async #inSequence(work: SwarmWork): Promise<SwarmAgentResult[]> {
    const results: SwarmAgentResult[] = [];
    const count = this.#agents.length;
    for (const [index, agent] of this.#agents.entries()) {
      await pauseWithRun(this.#context);
      this.#say(`Swarm agent ${index + 1}/${count}: ${agent.name}`);
      const result = await runSwarmAgent(agent, results, work, this.#context);
      results.push(result);
      // Leaves before the approval, so nobody is asked about a handoff that will not happen.
      if (result.status === 'failed' && this.#stopsAtFailure) break;
      const next = this.#agents[index + 1];
      if (next && this.#approvalMode === 'between-agents') {
        await this.#approve(
          'handoff',
          `Review ${agent.name}'s output before handing off to ${next.name}.`,
        );
      }
    }
    return results;
  }

  /** The results come in the order of the agents, whoever ends first. */
  async #inParallel(work: SwarmWork): Promise<SwarmAgentResult[]> {
    const results: SwarmAgentResult[] = [];
    // All takers share this one iterator, so each agent is handed out once. With three takers and
    // five agents, the first taker to finish gets the fourth agent.
    const waiting = this.#agents.entries();
    const takeNext = async () => {
      for (const [index, agent] of waiting) {
        await pauseWithRun(this.#context);
        this.#say(`Swarm running ${index + 1}/${this.#agents.length}: ${agent.name}`);
        // Agents that run side by side get no handoff. A failed result does not stop the others
        // either; run judges it when all have ended.
        results[index] = await runSwarmAgent(agent, [], work, this.#context);
      }
    };
    // Takers beyond the number of agents find the iterator used up and end at once. If a taker
    // throws, this rejects without waiting for the others.
    await Promise.all(Array.from({ length: this.#concurrency }, takeNext));
    return results;
  }

  async #synthesize(
    work: SwarmWork,
    outputs: string,
    results: readonly SwarmAgentResult[],
  ): Promise<string> {
    this.#say('Swarm synthesizing final answer');
    // The coordinator speaks through the provider of the first agent that succeeded, not through
    // one whose agent failed.
    const leader = results.find(({ status }) => status === 'succeeded');
    const coordinator = this.#agents.find(({ id }) => id === leader?.id) ?? this.#agents[0];
    if (!coordinator) return outputs;
    const failed = results
      .filter(({ status }) => status === 'failed')
      .map(({ name, error }) => `- ${name}: ${error}`);
    const content = [
      'Original task:',
      work.task,
      '',
      'Agent outputs:',
      truncateForPrompt(outputs, MAX_SYNTHESIS_LENGTH),
      '',
      'Failed agents:',
      ...(failed.length > 0 ? failed : ['None']),
    ].join('\n');
    const reply = await agentGateway(coordinator, work, this.#context).chat([
      { role: 'system', content: COORDINATOR },
      { role: 'user', content },
    ]);
    if (reply.trim()) return reply.trim();
    throw new Error('Swarm synthesis failed: AI provider returned an empty response.');
  }

  /**
   * Returns when the run may go on, by approval or by onReject=continue, and throws otherwise, so
   * callers have no answer to check.
   */
  async #approve(what: 'handoff' | 'final', question: string): Promise<void> {
    const { task, signal, log, redact } = this.#context;
    const message = redact(this.#inputs.text('approvalPrompt') || question);
    const timeoutMs = swarmApprovalTimeoutMs(this.#step, this.#context);
    const { approved, reason } = await requestWorkflowApproval(task.id, message, signal, timeoutMs);
    if (approved) return;
    // A cancelled run is not continued, whatever onReject says, so this comes first.
    if (reason === 'cancelled') throw new WorkflowCancelledError();
    if (this.#inputs.choice('onReject', ['fail', 'continue'], 'fail') === 'fail') {
      throw new WorkflowRejectedError(`Swarm approval ${reason}.`);
    }
    log.warn(`Swarm ${what} approval rejected; continuing because onReject=continue.`);
  }

  /**
   * Writes the full record under the step's key, and the agent results again under that key with
   * "Agents" added. run also calls it with an empty summary before it throws for failed agents,
   * and sets the "Summary" key itself only on success.
   */
  #publish({ task }: SwarmWork, agents: readonly SwarmAgentResult[], summary: string) {
    const succeeded = agents.filter(({ status }) => status === 'succeeded').length;
    const swarm = {
      task,
      mode: this.#mode,
      agents,
      summary,
      succeeded,
      failed: agents.length - succeeded,
      durationMs: Date.now() - this.#startedAt,
      effectiveConcurrency: Math.min(this.#concurrency, this.#agents.length),
      configuredAgentCount: new Set(agents.map(({ providerId }) => providerId)).size,
    };
    const { results } = this.#context.bag;
    results[this.#key] = swarm;
    results[`${this.#key}Agents`] = agents;
    return swarm;
  }

  #say(message: string): void {
    this.#context.setTaskMessage?.(message);
  }

  /**
   * Clears the message also when the work throws, so that no agent's name stays on the task.
   */
  async #saying<Result>(work: () => Promise<Result>): Promise<Result> {
    return work().finally(() => this.#context.setTaskMessage?.(null));
  }
}

function readyAgents(
  agents: ReturnType<typeof parseSwarmAgents>,
  { providers }: StepContext,
): ReadyAgent[] {
  // Counts what parsing left over, so entries without a name or instructions do not help to reach
  // two.
  if (agents.length < 2) {
    throw new NonRetryableError(
      'Swarm Mode requires at least two valid specialists, each assigned to a configured AI agent.',
    );
  }
  // Has to come before assignProviders, where an index modulo 0 is NaN and picks no provider.
  if (providers.length === 0) {
    throw new NonRetryableError(
      'Swarm Mode requires at least one ready configured AI agent. Configure and verify an agent before running this workflow.',
    );
  }
  return assignProviders(agents, providers);
}

/**
 * Works on the written text, without rendering it or dropping unusable entries: a JSON list gives
 * its length, other text the number of its non-blank lines.
 */
function countAgents(written: string): number {
  const list = written.startsWith('[') ? parseJson(written) : undefined;
  return Array.isArray(list)
    ? list.length
    : written.split('\n').filter((line) => line.trim()).length;
}
