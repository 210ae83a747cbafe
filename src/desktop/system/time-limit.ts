/** The answer of a promise, or a failure with this sentence when it takes too long. */
export async function withinTime<Value>(
  milliseconds: number,
  sentence: string,
  answer: Promise<Value>,
): Promise<Value> {
  const { promise, reject } = Promise.withResolvers<never>();
  const timer = setTimeout(() => reject(new Error(sentence)), milliseconds);
  try {
    return await Promise.race([answer, promise]);
  } finally {
    clearTimeout(timer);
  }
}
