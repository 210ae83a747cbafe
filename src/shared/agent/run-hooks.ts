import type { AgentActionName } from '#shared/agent/actions';

/** What a run lends to the coding agent, and what the agent tells it. */

/** An entry for the run's trace. */
export interface AgentTraceNote {
  readonly category: string;
  readonly name: string;
  readonly status?: string;
  readonly durationMs?: number;
  readonly inputTokens?: number;
  readonly outputTokens?: number;
  readonly attributes?: Readonly<Record<string, unknown>>;
}

/** Where the agent's approvals and questions appear. What is absent comes from the task. */
export interface AgentRequestSettings {
  readonly surface?: 'workflow' | 'vibe' | 'refine' | 'project' | 'assistant';
  readonly scopeId?: string;
  readonly context?: string;
  /** In milliseconds; 0 waits for as long as it takes. */
  readonly approvalTimeoutMs?: number;
}

/** A change that the agent has made, kept so that a build that goes on does not make it twice. */
export interface AgentActionCheckpoint {
  readonly id: string;
  readonly iteration: number;
  readonly action: AgentActionName;
  readonly paths: readonly string[];
  /** Whether it may have changed more than its paths. */
  readonly openEndedMutation: boolean;
  readonly summary: string;
  readonly commandExitCode?: number;
}

/** A command that the agent ran, as proof for whoever judges the work. */
export interface CommandEvidence {
  readonly command: string;
  readonly exitCode: number;
  readonly outputSummary: string;
}

/** The skills that the agent can use during one run. */
export interface SkillRuntime {
  /** Those that the agent may load by itself. */
  readonly catalog: readonly { readonly name: string; readonly description: string }[];
  catalogSection(request: string, budgetChars: number): string;
  autoLoad(request: string, budgetChars: number): { names: string[]; text: string };
  load(name: string, args?: string): { ok: true; text: string } | { ok: false; error: string };
  readFile(reference: string): { ok: true; content: string } | { ok: false; error: string };
  preApproves(action: {
    readonly action: string;
    readonly command?: string;
    readonly server?: string;
    readonly tool_name?: string;
  }): boolean;
  expandCommand(command: string): string;
}
