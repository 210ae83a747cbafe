import type { AiChatMessage } from '#shared/ai/chat';
import { isLocalRuntime, isOnThisComputer } from '#shared/ai/provider-defaults';
import type { ResolvedProvider } from '#shared/ai/resolved-provider';
import type { AiAttachment } from '#shared/worker-calls/ai';
import { WORKER_OPS } from '#shared/worker-calls/operations';

import type { WorkerCallOptions } from '../../workers/worker-process';
import { embed } from './embed';
import { withFailover, type AiGatewayOptions } from './failover';
import type { AiOperation, AiRequest } from './provider-call';
import {
  contentText,
  fitChatMessagesToTokenBudget,
  fitContextToModelWindow,
  inputTokensOf,
  providerContextWindowTokens,
} from './token-budget';

const OPS = WORKER_OPS.ai;

const SECOND = 1000;
/** Models on the user's own machine may take their time. */
const LOCAL_TIMEOUT_MS = 600 * SECOND;

const within = (seconds: number) => () => seconds * SECOND;

const hostedWithin = (seconds: number) => (provider: ResolvedProvider) =>
  isLocalRuntime(provider) || isOnThisComputer(provider) ? LOCAL_TIMEOUT_MS : seconds * SECOND;

export type AiGateway = ReturnType<typeof createAiGateway>;

/**
 * The way to every AI model. Each operation asks the providers of the chain in turn, within the
 * governance policy, the budgets and the limits of their plans, until one answers.
 */
export function createAiGateway(
  chain: readonly ResolvedProvider[],
  options: AiGatewayOptions = {},
) {
  const ask = <Op extends AiOperation>(
    op: Op,
    buildPayload: AiRequest<Op>['buildPayload'],
    timeoutMs: AiRequest<Op>['timeoutMs'] = within(120),
    onProgress?: WorkerCallOptions['onProgress'],
  ) => withFailover(chain, options, { op, buildPayload, timeoutMs, onProgress });

  const fitted = (context: string, provider: ResolvedProvider) => {
    const text = fitContextToModelWindow(context, provider);
    if (text.length < context.length) options.onCut?.(text.length, context.length);
    return text;
  };
  const fittedMessages = (messages: readonly AiChatMessage[], provider: ResolvedProvider) => {
    const room = inputTokensOf(providerContextWindowTokens(provider));
    const kept = fitChatMessagesToTokenBudget(messages, room);
    // Old turns of a conversation may go, but not a part of what is asked now.
    const [read = 0, all = 0] = [kept, messages].map(
      (list) => contentText(list.at(-1)?.content ?? '').length,
    );
    if (read < all) options.onCut?.(read, all);
    return kept;
  };

  return {
    analyzePrompt: (prompt: string, context: string, attachments: readonly AiAttachment[] = []) =>
      ask(OPS.analyzePrompt, (provider) => ({
        prompt,
        context: fitted(context, provider),
        attachments,
      })),

    generateImplementationPlan: (context: string) =>
      ask(OPS.generatePlan, (provider) => ({
        context: fitted(context, provider),
      })),

    generateTasks: (context: string) =>
      ask(OPS.generateTasks, (provider) => ({
        context: fitted(context, provider),
      })),

    executeTask: (
      taskDescription: string,
      context: string,
      attachments: readonly AiAttachment[] = [],
    ) =>
      ask(
        OPS.executeTask,
        (provider) => ({
          taskDescription,
          context: fitted(context, provider),
          attachments,
        }),
        within(240),
      ),

    fixBuildErrors: (errors: string, context: string) =>
      ask(
        OPS.fixBuildErrors,
        (provider) => ({ errors, context: fitted(context, provider) }),
        within(240),
      ),

    fixDependencyConflict: (errors: string, context: string, manifest: string) =>
      ask(
        OPS.fixDependencyConflict,
        (provider) => ({ errors, context: fitted(context, provider), manifest }),
        within(240),
      ),

    summarizeResults: (context: string) =>
      ask(OPS.summarize, (provider) => ({ context: fitted(context, provider) })),

    /** `surroundings` says what the user has that steps can use. */
    clarifyWorkflow: (prompt: string, surroundings = '') =>
      ask(OPS.clarifyWorkflow, () => ({ prompt, surroundings }), hostedWithin(45)),

    generateWorkflow: (prompt: string, details = '', surroundings = '') =>
      ask(OPS.generateWorkflow, () => ({ prompt, details, surroundings }), hostedWithin(60)),

    /**
     * Continues a conversation and returns the answer. `onProgress` hears each piece of it, as
     * `readChunkProgress` reads them; when another provider takes over, the answer begins anew.
     */
    async chat(
      messages: readonly AiChatMessage[],
      attachments: readonly AiAttachment[] = [],
      onProgress?: (message: string) => void,
      jsonMode = false,
      jsonSchema?: object,
    ): Promise<string> {
      const { text } = await ask(
        OPS.chat,
        (provider) => ({
          messages: fittedMessages(messages, provider),
          attachments,
          jsonMode,
          jsonSchema,
        }),
        hostedWithin(180),
        onProgress,
      );
      return text;
    },

    /** One vector for each text, all made by this very model. */
    embed: (input: readonly string[], model: string) => embed(chain, options, input, model),
  };
}
