import type { TextCalls } from '#shared/worker-calls/text';

import { WorkThread } from '../../workers/work-thread';

/** More than any call takes: a thread that is ended may be about to write a file. */
const TIMEOUT_MS = 60_000;

/** Each call has a thread of its own: a long one keeps nobody waiting. */
export async function workOnTexts<Name extends keyof TextCalls>(
  name: Name,
  input: TextCalls[Name]['input'],
): Promise<TextCalls[Name]['result']> {
  const thread = new WorkThread<TextCalls>('text');
  try {
    return await thread.call(name, input, { timeoutMs: TIMEOUT_MS });
  } finally {
    thread.end();
  }
}
