import { redactSensitiveData } from '#shared/redaction/sensitive-text';
import { shortened, startOf } from '#shared/text/start-of';
import type { Redact, StepLogger } from '#shared/workflow/step-context';

import { createLogger } from '../../core/logger';
import { isWritable } from '../../database/client';
import { taskStepRepo } from '../../database/repos/task-step-repo';
import { publishStep } from './step-records';

/** However many lines a step writes, its record and the screens get them this often. */
const FLUSH_INTERVAL_MS = 400;

/** A line that holds a whole table would push all others out of the record. */
const MAX_MESSAGE_LENGTH = 20_000;
/** A secret that begins before the cut is still found as a whole. */
const LONGEST_SECRET = 20_000;

const log = createLogger('engine');

/** A logger that can be bound to the record of one step. */
export interface RunLogger extends StepLogger {
  forStep(id: string): StepLogger;
}

/** Lines that are still to be written into the record of a step. */
interface Pending {
  readonly lines: string[];
  readonly timer: NodeJS.Timeout;
}

/** The log of a run: its lines go to the application log, and to the record of a step. */
export function createStepLogger(taskId: string, redact: Redact): RunLogger {
  const pending = new Map<string, Pending>();
  let active: string | null = null;

  /** Writes what there is and shows the record. */
  function flush(id: string): void {
    const waiting = pending.get(id);
    pending.delete(id);
    clearTimeout(waiting?.timer);
    if (waiting) taskStepRepo.appendLog(id, waiting.lines.join('\n'));
    publishStep(id);
  }

  function flushLate(id: string): void {
    const waiting = pending.get(id);
    try {
      if (!waiting || isWritable()) return flush(id);
      const timer = setTimeout(flushLate, FLUSH_INTERVAL_MS, id).unref();
      pending.set(id, { ...waiting, timer });
    } catch (error) {
      // The data was closed meanwhile, and with it every screen that showed the step.
      log.debug('The log of a step could not be written', { taskId, error });
    }
  }

  const write = (level: 'info' | 'warn' | 'error', recordId: string | null, message: string) => {
    // What a server answered can hold credentials that are no secret of the run, such as cookies.
    const beginning = startOf(message, MAX_MESSAGE_LENGTH + LONGEST_SECRET);
    const line = shortened(redactSensitiveData(redact(beginning)), MAX_MESSAGE_LENGTH);
    log[level](line, { taskId });
    if (recordId === null) return;
    let waiting = pending.get(recordId);
    if (!waiting) {
      const timer = setTimeout(flushLate, FLUSH_INTERVAL_MS, recordId).unref();
      waiting = { lines: [], timer };
      pending.set(recordId, waiting);
    }
    waiting.lines.push(`[${level.toUpperCase()}] ${line}`);
  };

  const lines = (recordId: () => string | null) => ({
    info: (message: string) => write('info', recordId(), message),
    warn: (message: string) => write('warn', recordId(), message),
    error: (message: string) => write('error', recordId(), message),
  });

  return {
    ...lines(() => active),
    setActiveStep(id) {
      if (active !== null) flush(active);
      active = id;
    },
    forStep: (recordId) => ({
      ...lines(() => recordId),
      setActiveStep(id) {
        if (id === null) flush(recordId);
      },
    }),
  };
}
