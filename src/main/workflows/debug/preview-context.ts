import type { WorkflowDefinition } from '#shared/workflow/definition';
import { type JsonRecord, plainText } from '#shared/workflow/json-value';
import type { ExecutionBag, Redact, StepContext, StepLogger } from '#shared/workflow/step-context';

import { safeRecord } from './debug-data';

export interface PreviewRun {
  readonly workflow: WorkflowDefinition;
  readonly input: JsonRecord;
  /** The step publishes its own results here. */
  readonly results: JsonRecord;
  readonly secrets: Readonly<Record<string, string>>;
  readonly log: StepLogger;
  readonly redact: Redact;
}

/**
 * What a step sees that runs by itself: no folder and no AI providers, and no way to run other
 * steps. Nothing of it is stored.
 */
export function previewContext(run: PreviewRun, ending: AbortController): StepContext {
  const { workflow, input, log, redact } = run;
  return {
    task: {
      id: 'workflow-debug',
      name: `Debug: ${workflow.name}`,
      description: null,
      prompt: null,
      status: 'EXECUTING',
      workflowId: workflow.id,
      repositoryUrl: null,
      projectId: null,
      input,
    },
    workflow,
    workspaceDir: '',
    bag: previewBag(run),
    providers: [],
    settings: { maxRepairAttempts: 0, maxContextTokens: 8000 },
    log,
    redact,
    signal: ending.signal,
    isCancelled: () => ending.signal.aborted,
    waitIfPaused: async () => {},
    abort: () => ending.abort(),
  };
}

function previewBag({ input, results, secrets }: PreviewRun): ExecutionBag {
  const { files, image, attachments } = input;
  const message = plainText(input.message);
  const attachmentSummary = plainText(input.attachmentSummary);
  return {
    input: {
      message,
      files: Array.isArray(files) ? files.map(plainText) : [],
      image: image == null ? null : plainText(image),
      attachments: Array.isArray(attachments) ? attachments : [],
      attachmentSummary,
      // The parameters of a run are the fields of its task's input, which is what a capture keeps.
      params: safeRecord(input.params ?? input, 'Preview input.params'),
    },
    prompt: message,
    attachments: [],
    attachmentSummary,
    results,
    secretsCache: secrets,
  };
}
