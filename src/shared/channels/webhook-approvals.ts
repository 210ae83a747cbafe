import { answers, commandGroup, eventGroup, takes } from '#shared/commands/declare';
import { z } from '#shared/commands/schema-language';

/** How the user is asked elsewhere, and how that goes. */
export interface RemoteApprovalsStatus {
  readonly enabled: boolean;
  readonly relayConnected: boolean;
  /** How long a request waits for its answer. */
  readonly windowHours: number;
  /** The link also goes to the notification channels. */
  readonly forwardToChannels: boolean;
  /** When the last request was sent (ISO 8601). */
  readonly lastSentAt: string | null;
  /** What went wrong last. */
  readonly lastError: string | null;
  /** How many were sent and still wait. */
  readonly waiting: number;
}

export const events = eventGroup({});

/** Approvals that the user gives from elsewhere. */
export const commands = commandGroup('webhook', {
  remoteApprovalsStatus: {},
  remoteApprovalsConfigure: {},
});

export const contracts = () => ({
  remoteApprovalsStatus: answers<RemoteApprovalsStatus>(),
  /** Changes what it is given. Only a connected relay lets them be turned on. */
  remoteApprovalsConfigure: takes(() =>
    z.object({
      enabled: z.boolean().optional(),
      windowHours: z.number().int().min(1).max(168).optional(),
      forwardToChannels: z.boolean().optional(),
    }),
  ).answers<RemoteApprovalsStatus>(),
});
