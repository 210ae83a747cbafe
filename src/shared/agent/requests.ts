import type { AgentRequestSettings } from './run-hooks';

interface RequestFacts {
  readonly id: string;
  /** What it belongs to, such as a task. Each scope shows one request at a time. */
  readonly scopeId: string;
  readonly surface: NonNullable<AgentRequestSettings['surface']>;
  /** A short name of who asks. */
  readonly context: string;
  /** When it was shown: ISO 8601. */
  readonly createdAt: string;
  /** ISO 8601, or null when it waits for as long as it takes. */
  readonly expiresAt: string | null;
}

export interface TextChange {
  readonly before: string;
  readonly after: string;
}

/** An agent wants to do something and waits for the user's word. */
export interface AgentApprovalRequest extends RequestFacts {
  readonly kind: 'approval';
  /** The name of the action, such as `run_command`. */
  readonly action: string;
  /** What will happen, in one sentence. */
  readonly description: string;
  readonly path?: string;
  readonly command?: string;
  /** What would change in the file at `path`: a passage of it, or all of it. */
  readonly change?: TextChange;
  /** What "approve_similar" also allows until the run ends. */
  readonly similarLabel?: string;
  /** What "approve_always" allows from now on. That answer is offered only when this is here. */
  readonly alwaysLabel?: string;
}

/** An agent wants to know something. */
export interface AgentQuestion extends RequestFacts {
  readonly kind: 'question';
  readonly question: string;
  readonly detail?: string;
  readonly options: readonly QuestionOption[];
  readonly multiSelect: boolean;
  readonly allowFreeText: boolean;
}

export interface QuestionOption {
  readonly id: string;
  readonly label: string;
  readonly description?: string;
}

export type AgentRequest = AgentApprovalRequest | AgentQuestion;

export const APPROVAL_DECISIONS = [
  'approve',
  'approve_similar',
  'approve_always',
  'reject',
] as const;
export type ApprovalDecision = (typeof APPROVAL_DECISIONS)[number];

/** What the user answers: a decision for an approval; choices, a text or both for a question. */
export interface AgentAnswer {
  readonly requestId: string;
  readonly decision?: ApprovalDecision;
  /** The ids of the chosen options. */
  readonly choices?: readonly string[];
  readonly text?: string;
  readonly skipped?: boolean;
}

export type ApprovalOutcome = ApprovalDecision | 'timeout' | 'cancelled';

export interface QuestionOutcome {
  readonly status: 'answered' | 'skipped' | 'timeout' | 'cancelled';
  readonly choices: readonly QuestionOption[];
  /** What the user typed, or an empty text. */
  readonly text: string;
}
