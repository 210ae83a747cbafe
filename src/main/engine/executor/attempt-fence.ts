import type { JsonRecord } from '#shared/workflow/json-value';
import type { ExecutionBag, StepContext } from '#shared/workflow/step-context';

export interface AttemptFence {
  /** What the handler gets: the run as it is, guarded against it once the fence is closed. */
  readonly ctx: StepContext;
  isOpen(): boolean;
  close(): void;
}

interface FenceListener {
  /** Something came after the close and was dropped. Told once for each thing. */
  onLateEffect(what: string): void;
  onResultWrite?(results: JsonRecord, key: string): void;
}

/**
 * Keeps a handler whose attempt is over from changing the run. Such a handler cannot be stopped by
 * force, so its late writes are dropped without disturbing it, while it still reads the live values.
 */
export function createAttemptFence(
  base: StepContext,
  overrides: Partial<StepContext>,
  { onLateEffect, onResultWrite }: FenceListener,
): AttemptFence {
  let open = true;
  const reported = new Set<string>();

  /** False means that the effect must not happen. */
  function allows(effect: string): boolean {
    if (open) return true;
    if (!reported.has(effect)) {
      reported.add(effect);
      onLateEffect(effect);
    }
    return false;
  }

  const resultViews = new WeakMap<JsonRecord, JsonRecord>();
  function guardResults(results: JsonRecord): JsonRecord {
    const known = resultViews.get(results);
    if (known) return known;
    const view = guarded(results, (key) => {
      if (!allows(`results.${key}`)) return false;
      onResultWrite?.(results, key);
      return true;
    });
    resultViews.set(results, view);
    return view;
  }

  const bag: ExecutionBag = guarded(
    base.bag,
    (field) => allows(`bag.${field}`),
    (field, value) => (field === 'results' ? guardResults(base.bag.results) : value),
  );

  const { executeSubWorkflow, executeLoopIteration } = base;
  const ctx: StepContext = {
    ...base,
    ...overrides,
    bag,
    isOver: () => !open || base.isOver?.() === true,
    ...(base.setTaskMessage && {
      setTaskMessage(message) {
        if (allows('task message')) base.setTaskMessage?.(message);
      },
    }),
    ...(base.hintStatus && {
      hintStatus(status) {
        if (allows('status hint')) base.hintStatus?.(status);
      },
    }),
    ...(base.persistExecutionState && {
      persistExecutionState() {
        if (allows('checkpoint')) base.persistExecutionState?.();
      },
    }),
    ...(executeSubWorkflow && {
      async executeSubWorkflow(step) {
        if (allows('sub-workflow')) return executeSubWorkflow(step, ctx);
        throw new Error('The step attempt has ended; the sub-workflow was not started.');
      },
    }),
    ...(executeLoopIteration && {
      async executeLoopIteration(step, item, index, total) {
        if (allows('loop iteration')) return executeLoopIteration(step, item, index, total, ctx);
        throw new Error('The step attempt has ended; the loop iteration was not started.');
      },
    }),
  };

  return {
    ctx,
    isOpen: () => open,
    close() {
      open = false;
    },
  };
}

/** A live view of an object. Writes that are not allowed seem to succeed and change nothing. */
function guarded<Target extends object>(
  target: Target,
  allowsWrite: (key: string) => boolean,
  read: (key: string, value: unknown) => unknown = (_key, value) => value,
): Target {
  return new Proxy(target, {
    get: (_, key) => read(String(key), Reflect.get(target, key)),
    set: (_, key, value) => !allowsWrite(String(key)) || Reflect.set(target, key, value),
    deleteProperty: (_, key) => !allowsWrite(String(key)) || Reflect.deleteProperty(target, key),
    defineProperty: (_, key, descriptor) =>
      !allowsWrite(String(key)) || Reflect.defineProperty(target, key, descriptor),
  });
}
