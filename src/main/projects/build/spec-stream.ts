import type { StepLogger } from '#shared/workflow/step-context';

import {
  createProgressStream,
  type Emit,
  parseLogMessage,
} from '../../agents/chat/progress-stream';
import { traceBuild } from './build';
import type { TracedBuild } from './endings';

/** Tells the windows how the build of a spec gets on. */
export interface SpecStream {
  readonly emit: Emit;
  /** Shows what the agent logs. */
  readonly logger: StepLogger;
  /** The entry of the trace to which all of this belongs. */
  readonly traceId: string | null;
}

const SHOWN_ENTRIES = 100;
const PHASES = { running: 'Building', done: 'Complete', failed: 'Failed' } as const;

/** What of the progress also belongs in the trace, by its kind. */
const TRACED: Readonly<Record<string, { readonly category: string; readonly status: string }>> = {
  verification: { category: 'verification', status: 'info' },
  warning: { category: 'retry', status: 'info' },
  error: { category: 'spec', status: 'error' },
};

export function createSpecStream(
  build: TracedBuild,
  specId: string,
  traceId: string | null,
): SpecStream {
  const tell = createProgressStream(specId, {
    shown: SHOWN_ENTRIES,
    standing: (_kind, status, count) => ({
      currentPhase: PHASES[status],
      progress: status === 'running' ? Math.min(94, 10 + 3 * count) : 100,
    }),
  });
  const emit: Emit = (status, message, kind = 'status', detail = null, extra = {}) => {
    const traced = TRACED[kind];
    if (traced) {
      const attributes = detail ? { detail } : {};
      traceBuild(build, { ...traced, name: message, parentId: traceId, specId, attributes });
    }
    return tell(status, message, kind, detail, extra);
  };
  const logAs = (fallbackKind: string) => (message: string) =>
    void emit('running', ...parseLogMessage(message, fallbackKind));
  return {
    emit,
    traceId,
    logger: {
      info: logAs('status'),
      warn: logAs('warning'),
      error: logAs('error'),
      setActiveStep() {},
    },
  };
}
