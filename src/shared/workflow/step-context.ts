import type { ResolvedProvider } from '#shared/ai/resolved-provider';
import type { TaskStatus } from '#shared/task-status';
import type {
  AgentActionCheckpoint,
  AgentRequestSettings,
  AgentTraceNote,
  CommandEvidence,
  SkillRuntime,
} from '#shared/agent/run-hooks';
import type { WorkflowDefinition, WorkflowStep } from '#shared/workflow/definition';

/**
 * All that a step handler sees of the run. The engine fills every field; previews and chat sessions
 * leave out the optional ones, and a handler that needs one of them says so in its failure.
 */
export interface StepContext {
  readonly task: RunTask;
  readonly workflow: WorkflowDefinition;
  /** The folder in which the run works; empty when there is none. */
  readonly workspaceDir: string;
  readonly bag: ExecutionBag;
  /** The AI providers that the run may call, the preferred one first. */
  readonly providers: readonly ResolvedProvider[];
  readonly settings: RunSettings;
  readonly log: StepLogger;
  readonly redact: Redact;
  /** Fires when the run or this attempt of the step ends early. */
  readonly signal: AbortSignal;
  isCancelled(): boolean;
  /** Resolves when the task is not, or no longer, paused. */
  waitIfPaused(): Promise<void>;
  /** Aborts the whole run, or the lane or the called workflow that the step belongs to. */
  abort(): void;
  /** Whether the time of the step or of its run is over, so that nobody takes its outcome any more. */
  isOver?(): boolean;
  /** Makes a failure of this attempt the last one: what the step sends now must not be sent again. */
  neverRepeat?(): void;
  /** Says what the step's result lacks: the last thing that its log tells, where people look. */
  leftOut?(message: string): void;
  /** Whether the run goes on when a step fails here, beside its failure or by handling it. */
  readonly outlivesFailure?: boolean | undefined;
  /** Notes a failure that the run was allowed to pass. */
  passFailure?(stepName: string, error: unknown): void;
  /** Registers work that outlived its time-out, so that the workspace is not released under it. */
  trackAbandoned?(work: Promise<unknown>): void;
  /** Adds an entry to the run's trace. */
  observeAgent?(event: AgentTraceNote): void;
  hintStatus?(status: TaskStatus): void;
  /** The one line that the task shows while it waits; null clears it. */
  setTaskMessage?(message: string | null): void;
  /** The workflows that called each other to get here, outermost first. */
  readonly workflowCallStack?: readonly string[];
  persistExecutionState?(): void;
  /** The results from outside the loop, in a round of one. Its records do not repeat them. */
  readonly resultsBeforeRound?: Readonly<Record<string, unknown>>;
  /**
   * Calls the workflow that the step names and publishes what it gives back. Handlers leave out the
   * caller: the context that they get fills it in.
   */
  executeSubWorkflow?(step: WorkflowStep, caller?: StepContext): Promise<void>;
  /** Runs the loop body for one item and gives all results of that round. */
  executeLoopIteration?(
    step: WorkflowStep,
    item: unknown,
    index: number,
    total: number,
    caller?: StepContext,
  ): Promise<Record<string, unknown>>;
  readonly agentRequests?: AgentRequestSettings;
  readonly skills?: SkillRuntime;
  /** Project builds keep what the agent changed, and know it again when they go on. */
  checkpointAgentAction?(action: AgentActionCheckpoint): void | Promise<void>;
  hasCheckpointedAgentAction?(fingerprint: string): boolean;
}

/** Hides the secrets of the run in a text that is to be stored or shown. */
export type Redact = (text: string) => string;

/** What a run reads of its task's record. */
export interface RunTask {
  readonly id: string;
  readonly name: string;
  readonly description: string | null;
  readonly prompt: string | null;
  readonly status: TaskStatus;
  readonly workflowId: string;
  readonly repositoryUrl: string | null;
  readonly projectId: string | null;
  /** The agent that somebody chose for the run. */
  readonly providerId?: string | null;
  readonly input: unknown;
}

/** The run's data, shared by all its steps. */
export interface ExecutionBag {
  input: {
    message: string;
    /** Workspace-relative paths of the attachments. */
    files: readonly string[];
    image: string | null;
    attachments: readonly unknown[];
    attachmentSummary: string;
    /** The parameters of the run. Templates also read each of them by its bare name. */
    params: Record<string, unknown>;
  };
  prompt: string;
  /** The prepared attachments, with extracted text and image data. */
  attachments: readonly PreparedAttachment[];
  attachmentSummary: string;
  /** Every step publishes here, under its result keys. */
  results: Record<string, unknown>;
  /** Secret values by name. Never stored. */
  secretsCache?: Readonly<Record<string, string>>;
  repositoryUrl?: string;
  repositorySummary?: Record<string, unknown>;
  pdfText?: string;
  implementationPlan?: unknown;
  generatedTasks?: unknown[];
  buildResult?: { ok: boolean; [detail: string]: unknown };
  /** What the user lets the coding agent do without asking, until the run ends. */
  agentApprovedKinds?: Set<string>;
  /** Files that define scripts, as they were before an agent changed them, by their paths. */
  scriptsBeforeAgent?: Map<string, string>;
  agentQuestionsAsked?: number;
  assuranceCommandEvidence?: CommandEvidence[];
}

/** A file that came with the prompt, ready to be put before a model. */
export interface PreparedAttachment {
  readonly name: string;
  readonly mimeType: string;
  readonly size: number;
  readonly kind: string;
  readonly dataBase64?: string | null;
  readonly textContent?: string | null;
  readonly extractedText?: string;
  readonly width?: number | null;
  readonly height?: number | null;
}

export interface RunSettings {
  readonly maxRepairAttempts: number;
  readonly maxContextTokens: number;
  readonly buildSandboxMode?: 'auto' | 'container' | 'native';
  readonly buildSandboxEngine?: 'auto' | 'docker' | 'podman';
  readonly buildSandboxImage?: string | null;
  readonly buildSandboxMemory?: string | null;
  readonly buildSandboxCpus?: string | null;
  readonly toolchainNodePath?: string | null;
  readonly toolchainPythonPath?: string | null;
  readonly toolchainJavaPath?: string | null;
}

/** Lines that go to the application log and to the step's own record, without secret values. */
export interface StepLogger {
  info(message: string): void;
  warn(message: string): void;
  error(message: string): void;
  setActiveStep(id: string | null): void;
  /** A logger bound to one step record. */
  forStep?(id: string): StepLogger;
}
