/** Resolves when the window has nothing else to do, or once that has taken too long. */
export function idle(timeout?: number): Promise<unknown> {
  return new Promise((resolve) => {
    if (typeof requestIdleCallback === 'undefined') resolve(undefined);
    else requestIdleCallback(resolve, { timeout });
  });
}
