import type { AiChatMessage } from '#shared/ai/chat';
import type { ResolvedProvider } from '#shared/ai/resolved-provider';
import type { AiAttachment } from '#shared/worker-calls/ai';
import type { PreparedAttachment, StepContext } from '#shared/workflow/step-context';

import { messageOf } from '#shared/errors';

import { type AiGateway, createAiGateway } from '../providers/gateway/ai-gateway';
import { agentWithModel } from '../providers/gateway/attempt-failure';
import { tellLeftOut } from './run-turn';
import type { StepInputs } from './step-inputs';

const MAX_FAILURE_LENGTH = 2000;

interface StepGatewayOptions {
  /** What the log calls the use of another model: "Using model override for routing: …". */
  readonly purpose?: string;
  readonly rateLimitMode?: 'pause' | 'fail';
}

/**
 * The models that a step may ask. Its `model` input takes the place of the first agent's own. What a
 * model reads leaves this machine, so the secrets of the run are hidden in what the step asks.
 */
export function stepGateway(
  inputs: StepInputs,
  context: StepContext,
  { purpose = '', rateLimitMode }: StepGatewayOptions = {},
): AiGateway {
  const model = inputs.text('model');
  if (model) context.log.info(`Using model override${purpose}: ${model}`);
  const gateway = runGateway(context, withModel(context.providers, model), rateLimitMode);
  return {
    ...gateway,
    chat: (messages, ...others) =>
      gateway.chat(
        messages.map((message) => withoutSecrets(message, context)),
        ...others,
      ),
  };
}

function withoutSecrets(message: AiChatMessage, { redact }: StepContext): AiChatMessage {
  const { content } = message;
  if (typeof content === 'string') return { ...message, content: redact(content) };
  const parts = content.map((part) =>
    part.type === 'text' ? { ...part, text: redact(part.text) } : part,
  );
  return { ...message, content: parts };
}

/** The agents of the chain for the model calls of a run: cancelled with it, and booked on its task. */
export function runGateway(
  context: Pick<StepContext, 'task' | 'signal' | 'log' | 'leftOut'>,
  chain: readonly ResolvedProvider[],
  rateLimitMode: 'pause' | 'fail' = 'pause',
): AiGateway {
  const { task, signal, log } = context;
  let isTold = false;
  return createAiGateway(chain, {
    taskId: task.id,
    signal,
    rateLimitMode,
    onDelay: (reason) => reason && log.warn(reason),
    onStandIn: (agent, chosen) =>
      log.warn(`${agentWithModel(agent)} answered in place of ${agentWithModel(chosen)}.`),
    onCut(read, all) {
      if (isTold) return;
      isTold = true;
      const [some, total] = [read, all].map((count) => count.toLocaleString('en-US'));
      tellLeftOut(
        context,
        `The agent reads only ${some} of ${total} characters: the middle is left out. Give it less at once, or choose a model that takes more.`,
      );
    },
  });
}

/** The chain whose first agent answers with another model. An empty name changes nothing. */
export function withModel(
  chain: readonly ResolvedProvider[],
  model: string | undefined,
): readonly ResolvedProvider[] {
  const [first, ...others] = chain;
  return first && model ? [{ ...first, model }, ...others] : chain;
}

/** What a provider said when it failed. It may quote the request, and with it a secret. */
export function providerFailure(error: unknown, { redact }: StepContext, what: string): string {
  return redact(messageOf(error)).slice(0, MAX_FAILURE_LENGTH) || `Unknown ${what} failure`;
}

/** The attachments that a model can look at. */
export function modelImages(attachments: readonly PreparedAttachment[]): AiAttachment[] {
  return attachments.flatMap(({ kind, mimeType, dataBase64 }) =>
    kind === 'image' && dataBase64 ? [{ kind, mimeType, dataBase64 }] : [],
  );
}
