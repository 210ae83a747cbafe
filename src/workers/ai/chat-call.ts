/*
 * Runs a chat for a caller outside the worker: pieces of the answer go out as JSON progress
 * messages with a running count of characters, and the whole text comes back with its usage.
 */
import type { ChunkProgress } from '#shared/ai/chat';

import type { WorkerHandler } from '../runtime/run-worker';
import { chat } from './chat';
import { ASKING_AGAIN, usageTeller } from './fixed-requests';

export const chatCall: WorkerHandler<'ai:chat'> = async (
  { provider, messages: given, ...options },
  { signal, progress },
) => {
  let chars = 0;
  const onChunk = (chunk: string) => {
    chars += chunk.length;
    const tell: ChunkProgress = { kind: 'ai:chunk', chars, chunk };
    progress(JSON.stringify(tell));
  };
  const onRestart = () => {
    // The new answer is counted from its own first piece.
    chars = 0;
    progress(ASKING_AGAIN);
  };
  const { text, usage } = await chat(provider, given, {
    ...options,
    signal,
    onChunk,
    onRestart,
    onUsage: usageTeller(progress),
  });
  return { text, __usage: usage };
};
