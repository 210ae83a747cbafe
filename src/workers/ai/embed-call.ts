/*
 * Answers the worker's embedding call by passing it to embed, with the usage returned as __usage.
 */
import type { WorkerHandler } from '../runtime/run-worker';
import { embed } from './embed';

export const embedCall: WorkerHandler<'ai:embed'> = async (
  { provider, model, input },
  { signal },
) => {
  const { embeddings, usage } = await embed(provider, { model, input, signal });
  return { embeddings, __usage: usage };
};
