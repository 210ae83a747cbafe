/*
 * Builds an in-memory run context for step tests, with a log that collects its lines in an array
 * and pause, cancel and abort hooks that do nothing. `bag` is spread over the default bag and
 * `more` over the finished context, so a `bag` inside `more` replaces the merged one, results
 * included.
 */
import { sampleWorkflow } from '#shared/workflow/samples';
import type { ExecutionBag, StepContext } from '#shared/workflow/step-context';

import { redactSecretsFromLog } from './secret-redaction';

export interface SampleContext extends StepContext {
  /** What was logged, each line with its level in front. */
  readonly lines: readonly string[];
}

/** The run of a step, for tests: without secrets, and with the given results and data. */
export function sampleContext(
  results: Record<string, unknown> = {},
  bag: Partial<ExecutionBag> = {},
  more: Partial<StepContext> = {},
): SampleContext {
  const lines: string[] = [];
  // Returns a logger for one level: `warn('x')` adds "warn: x".
  const line = (level: string) => (message: string) => void lines.push(`${level}: ${message}`);
  return {
    task: {
      id: 'TK1',
      name: 'Sample task',
      description: null,
      prompt: 'Do it',
      status: 'EXECUTING',
      workflowId: 'sample',
      repositoryUrl: null,
      projectId: null,
      input: {},
    },
    workflow: sampleWorkflow([]),
    workspaceDir: '',
    bag: {
      input: {
        message: '',
        files: [],
        image: null,
        attachments: [],
        attachmentSummary: '',
        params: {},
      },
      prompt: '',
      attachments: [],
      attachmentSummary: '',
      results,
      secretsCache: {},
      ...bag,
    },
    providers: [],
    settings: { maxRepairAttempts: 5, maxContextTokens: 100_000 },
    log: {
      info: line('info'),
      warn: line('warn'),
      error: line('error'),
      setActiveStep: () => {},
    },
    // Reads the secrets of the `bag` argument, not of the merged bag: those passed inside `more`
    // stay visible. Without any, the default of an empty record applies.
    redact: (text) => redactSecretsFromLog(text, bag.secretsCache),
    signal: new AbortController().signal,
    isCancelled: () => false,
    waitIfPaused: async () => {},
    abort: () => {},
    lines,
    ...more,
  };
}
