import type { EventChannel, IPC_EVENTS } from '#shared/channels';
import type { SyncCollectionId } from '#shared/commands/sync';
import type { LogEntry } from '#shared/log-entry';
import type { TaskRefineState } from '#shared/records/chat-coding';
import type {
  PendingWorkflowApproval,
  Task,
  TaskRunState,
  TaskStepRecord,
} from '#shared/records/task';
import type { UpdateState } from '#shared/records/update-state';

/** What each event carries. A domain adds a line when it starts to publish an event. */
export interface EventPayloads {
  [IPC_EVENTS.logAppended]: readonly LogEntry[];
  [IPC_EVENTS.themeOsSync]: 'dark' | 'light';
  [IPC_EVENTS.profileSwitching]: {
    readonly profile: 'guest' | 'account';
    readonly email: string | null;
  };
  [IPC_EVENTS.taskUpdated]: Task;
  [IPC_EVENTS.stepUpdated]: TaskStepRecord;
  [IPC_EVENTS.taskRun]: TaskRunState;
  [IPC_EVENTS.taskRefine]: TaskRefineState;
  [IPC_EVENTS.workflowApprovalRequest]: PendingWorkflowApproval;
  [IPC_EVENTS.workflowApprovalResolved]: {
    readonly taskId: string;
    readonly reason: 'user' | 'rejected' | 'timeout' | 'cancelled';
  };
  /** The agent whose list of models changed. */
  [IPC_EVENTS.providersUpdated]: { readonly id: string };
  /** Until when the agent takes no calls, in milliseconds since the epoch. */
  [IPC_EVENTS.providerRateLimited]: { readonly providerId: string; readonly until: number };
  /** The moment at which costs, budgets or their configuration changed. */
  [IPC_EVENTS.costQualityUpdated]: { readonly at: string };
  [IPC_EVENTS.syncApplied]: { readonly collection: SyncCollectionId; readonly rows: number };
  [IPC_EVENTS.updateChanged]: UpdateState;
}

/** An event without a line above carries any plain value. */
export type EventPayload<Channel extends EventChannel> = Channel extends keyof EventPayloads
  ? EventPayloads[Channel]
  : unknown;

/** What every listener of an event receives, in the main process and in the windows. */
export interface EventEnvelope<Channel extends EventChannel = EventChannel> {
  readonly channel: Channel;
  readonly payload: EventPayload<Channel>;
  /** The moment of publishing: ISO 8601, UTC, with milliseconds. */
  readonly timestamp: string;
}
