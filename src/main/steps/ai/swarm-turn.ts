/*
 * Gives one specialist its turn: builds its messages, asks a provider through a gateway, and turns
 * the reply or the failure into a SwarmAgentResult. The task and context in SwarmWork are the same
 * for each agent, while earlier results reach an agent only through the handoff part of its
 * prompt. The coordinator's synthesis uses agentGateway too, so both follow the same order of
 * providers.
 */
import { serviceName } from '#shared/ai/provider-label';
import type { ResolvedProvider } from '#shared/ai/resolved-provider';
import { WorkflowCancelledError } from '#shared/workflow/errors';
import type { StepContext } from '#shared/workflow/step-context';

import { failIfStopped } from '../../step-kit/run-turn';
import { truncateForPrompt } from './prompt-text';
import { providerFailure, runGateway } from '../../step-kit/step-gateway';
import type { SwarmAgent } from './swarm-agents';

const MAX_OUTPUT_LENGTH = 48_000;
/**
 * Covers all earlier outputs together, not each one, and is half of what a single agent may
 * return.
 */
const MAX_HANDOFF_LENGTH = 24_000;

export interface SwarmAgentResult {
  readonly id: string;
  readonly name: string;
  readonly status: 'succeeded' | 'failed';
  /** Empty when it failed. */
  readonly output: string;
  readonly error?: string;
  readonly durationMs: number;
  /**
   * Names the provider assigned to the agent, even though the gateway is given the others as well.
   */
  readonly providerId: string;
  readonly providerName: string;
  readonly model?: string;
}

/** What all agents of a swarm are told. */
export interface SwarmWork {
  readonly task: string;
  readonly workflowContext: string;
  readonly rateLimitMode: 'pause' | 'fail';
}

export type ReadyAgent = SwarmAgent & { readonly provider: ResolvedProvider };

/** Lets one agent do its part. A failure is a result too; only the end of the run is raised. */
export async function runSwarmAgent(
  agent: ReadyAgent,
  earlier: readonly SwarmAgentResult[],
  work: SwarmWork,
  context: StepContext,
): Promise<SwarmAgentResult> {
  const { id, name, provider } = agent;
  const { log } = context;
  const { providerName, model } = provider;
  const startedAt = Date.now();
  // Takes the duration at the moment of the call, so it is called only when the turn is over. An
  // unset model adds no key.
  const end = (result: Pick<SwarmAgentResult, 'status' | 'output' | 'error'>) => ({
    id,
    name,
    ...result,
    durationMs: Date.now() - startedAt,
    providerId: provider.id,
    providerName: providerName || provider.id,
    ...(model && { model }),
  });

  log.info(
    `Swarm specialist started: ${name} using configured agent ${serviceName(provider)}${model ? ` (${model})` : ''}.`,
  );
  try {
    const reply = await agentGateway(agent, work, context).chat(messagesFor(agent, earlier, work));
    const text = reply.trim();
    // Thrown inside the try, so an empty reply becomes a failed result like an error of the
    // provider.
    if (!text) throw new Error('AI provider returned an empty agent response.');
    const output = truncateForPrompt(text, MAX_OUTPUT_LENGTH);
    if (output !== text) {
      log.warn(`Swarm agent ${name} output was bounded for safe downstream use.`);
    }
    log.info(`Swarm agent finished: ${name} (${output.length} chars).`);
    return end({ status: 'succeeded', output });
  } catch (error) {
    // Comes before the failure is recorded: a stopped run must not pass for an agent that failed.
    failIfStopped(context);
    if (error instanceof WorkflowCancelledError) throw error;
    const reason = providerFailure(error, context, 'agent');
    log.warn(`Swarm agent failed: ${name} - ${reason}`);
    return end({ status: 'failed', output: '', error: reason });
  }
}

/** The agent's own provider first, then the others of the run. */
export function agentGateway(
  { provider }: ReadyAgent,
  { rateLimitMode }: SwarmWork,
  context: StepContext,
) {
  // Leaves out the agent's own provider so that it is listed once. With A, B and C in the run and
  // an agent on B, the order is B, A, C.
  const others = context.providers.filter(({ id }) => id !== provider.id);
  return runGateway(context, [provider, ...others], rateLimitMode);
}

function messagesFor(
  { name, instructions }: SwarmAgent,
  earlier: readonly SwarmAgentResult[],
  { task, workflowContext }: SwarmWork,
) {
  // A failed agent is handed on with its error in place of an output, so the next one knows of the
  // gap.
  const handoff = earlier
    .map((result) => `## ${result.name} (${result.status})\n${result.output || result.error}`)
    .join('\n\n');
  const system = [
    `You are ${name}, a specialised Orvane workflow agent.`,
    `Role instructions: ${instructions}`,
    '',
    'Return concise, factual, structured output for the next workflow step. Do not claim you performed actions you did not perform.',
  ];
  const user = [
    'Workflow task:',
    task,
    '',
    'Prior agent handoff:',
    truncateForPrompt(handoff, MAX_HANDOFF_LENGTH) || 'No previous agent outputs.',
    '',
    'Workflow context:',
    workflowContext || 'No extra workflow context included.',
  ];
  return [
    { role: 'system', content: system.join('\n') },
    { role: 'user', content: user.join('\n') },
  ] as const;
}
