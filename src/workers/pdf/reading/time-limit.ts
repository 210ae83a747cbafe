/** What the work gives, unless that takes too long or nobody waits for it any more. */
export async function withTimeLimit<Result>(
  work: Promise<Result>,
  limitMs: number,
  tooLate: string,
  signal?: AbortSignal,
): Promise<Result> {
  const { promise: given, reject: giveUp } = Promise.withResolvers<never>();
  const timer = setTimeout(() => giveUp(new Error(tooLate)), limitMs);
  const cancel = () => giveUp(signal?.reason);
  signal?.addEventListener('abort', cancel, { once: true });
  try {
    return await Promise.race([work, given]);
  } finally {
    clearTimeout(timer);
    signal?.removeEventListener('abort', cancel);
  }
}
