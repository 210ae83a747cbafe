import type { ApprovalMode } from '#shared/agent/policy';
import type { ResolvedProvider } from '#shared/ai/resolved-provider';
import { WORKFLOW_SCHEMA_VERSION } from '#shared/engine-defaults';
import type { Attachment } from '#shared/records/attachment';
import type { UserView } from '#shared/records/chat-coding';
import type { AgentPurpose } from '#shared/records/provider';
import { redactWith } from '#shared/redaction/known-secrets';
import type { WorkflowDefinition } from '#shared/workflow/definition';
import type { StepContext } from '#shared/workflow/step-context';

import { providerService } from '../../providers/provider-service';
import { readSecrets } from '../../step-kit/templates/read-secrets';

/** What the user asks of the agent in a workspace, and how it should work. */
export interface AgentInstruction {
  readonly instruction: string;
  readonly providerId?: string | null;
  readonly model?: string | null;
  readonly attachments?: readonly Attachment[];
  readonly approvalMode?: ApprovalMode | null;
  /** What is in front of the user. */
  readonly view?: UserView;
}

export type RequestProviders = readonly [ResolvedProvider, ...ResolvedProvider[]];
type Choice = Pick<AgentInstruction, 'providerId' | 'model'>;

/** The agents for a request, with the chosen one first. */
export function requestProviders(
  purpose: AgentPurpose,
  task: Choice,
  request: Choice,
): RequestProviders {
  const preferred = request.providerId || task.providerId;
  const model = chosenModel(task, request);
  const [first, ...others] = providerService.resolveForPurpose(purpose, preferred, model);
  if (first && preferred && !providerService.resolve(preferred)) {
    throw new RequestRefusal(
      'The selected AI Agent is no longer available. Choose another Agent.',
      'Provider setup',
    );
  }
  if (first) return [first, ...others];
  throw new RequestRefusal(
    'No AI provider is configured. Add one on the Providers page.',
    'Provider setup',
  );
}

/** The request's model, or else the task's, which only the task's own agent has. */
export function chosenModel(task: Choice, { providerId, model }: Choice): string | null {
  const isOwnAgent = !providerId || providerId === task.providerId;
  return model || (isOwnAgent && task.model) || null;
}

/** Why the agent does not begin with a request. */
export class RequestRefusal extends Error {
  override readonly name = 'RequestRefusal';

  constructor(
    message: string,
    /** What the work waits for, as a label. */
    readonly phase = 'Failed',
    readonly detail: string | null = null,
  ) {
    super(message);
  }
}

type Given = 'task' | 'workspaceDir' | 'bag' | 'providers' | 'settings' | 'log';

/** What the coding agent sees of a request: the run of a workflow that has nothing else in it. */
export function requestContext(
  surface: 'vibe' | 'refine' | 'project',
  workflow: Pick<WorkflowDefinition, 'id' | 'name' | 'description'>,
  controller: AbortController,
  given: Pick<StepContext, Given> & Pick<Partial<StepContext>, 'skills'>,
): StepContext {
  const now = new Date().toISOString();
  const { signal } = controller;
  return {
    ...given,
    agentRequests: { surface, context: given.task.name },
    workflow: {
      ...workflow,
      category: 'General',
      schemaVersion: WORKFLOW_SCHEMA_VERSION,
      workflowVersion: '1.0.0',
      enabled: true,
      createdAt: now,
      updatedAt: now,
      maxRetries: 0,
      continueOnFailure: false,
      executionMode: 'SEQUENTIAL',
      timeoutMinutes: 120,
      notifications: { onStart: false, onSuccess: false, onFailure: false, channels: [] },
      contract: { inputs: [], outputs: [] },
      variables: {},
      steps: [],
    },
    redact: redactWith(Object.values(readSecrets(given.task.workflowId))),
    signal,
    isCancelled: () => signal.aborted,
    waitIfPaused: async () => {},
    abort: () => controller.abort(),
  };
}
