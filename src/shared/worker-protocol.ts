import type { CallsOf, WorkerOperation } from '#shared/worker-calls/operations';

/**
 * What the main process and its workers say to each other. Every message is one object that JSON
 * can hold; files travel as Base64 text in fields named `dataBase64`.
 */

export const WORKER_NAMES = ['ai', 'build', 'git', 'pdf'] as const satisfies (keyof CallsOf)[];
export type WorkerName = (typeof WORKER_NAMES)[number];

type WorkerCalls = CallsOf['ai'] & CallsOf['build'] & CallsOf['git'] & CallsOf['pdf'];
export type OperationOf<Worker extends WorkerName> = Extract<
  WorkerOperation,
  keyof CallsOf[Worker]
>;
export type PayloadOf<Operation extends WorkerOperation> = WorkerCalls[Operation]['payload'];
export type ResultOf<Operation extends WorkerOperation> = WorkerCalls[Operation]['result'];

/** Asks the worker to stop the request with this id. It gets no reply of its own. */
export const WORKER_CANCEL = '__cancel__';

/** The reason of a stopped request, on both sides. */
export const WORKER_CALL_CANCELLED = 'Worker call cancelled';

/** The id of the one message that a worker sends unasked: it can take requests from now on. */
export const WORKER_READY = '__ready__';

/** What a worker has started itself, each time that this changes: it must not outlive the worker. */
export interface WorkerProcesses {
  readonly processes: readonly {
    readonly pid: number;
    readonly label: string;
    readonly group: boolean;
    readonly startedAt: number;
  }[];
}

export interface WorkerRequest {
  readonly id: string;
  readonly type: WorkerOperation;
  readonly payload: unknown;
}

export interface WorkerCancel {
  readonly id: string;
  readonly type: typeof WORKER_CANCEL;
}

export interface WorkerProgress {
  readonly message: string;
  readonly percent?: number;
}

/** Any number of progress messages, then one success or failure. */
export type WorkerReply =
  | {
      readonly id: string;
      readonly ok: true;
      readonly progress: true;
      readonly result: WorkerProgress;
    }
  | {
      readonly id: string;
      readonly ok: true;
      readonly progress?: undefined;
      readonly result: unknown;
    }
  | {
      readonly id: string;
      readonly ok: false;
      readonly error: { message: string; stack?: string };
    };
