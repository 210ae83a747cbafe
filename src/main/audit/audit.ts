import type { AuditEvent } from '#shared/audit-event';

import { accountIdentity } from '../core/account';
import { createLogger } from '../core/logger';
import { auditRepo } from '../database/repos/audit-repo';

const log = createLogger('audit');

export interface AuditInput {
  /** What was done, in title case: "Task Created". */
  readonly action: string;
  /** Who did it: `currentActor()` for a person. A service acting on its own leaves it out. */
  readonly actor?: string;
  readonly oldValue?: unknown;
  readonly newValue?: unknown;
  /** The area that records it, such as "worker-fleet". */
  readonly source?: string;
}

type Listener = (event: AuditEvent) => void | Promise<void>;

const listeners = new Set<Listener>();

/** Stores an event, then tells the listeners without making the caller wait for them. */
export function recordAudit(input: AuditInput): AuditEvent {
  const event = auditRepo.record({
    actor: input.actor ?? 'system',
    action: input.action,
    oldValue: serialise(input.oldValue),
    newValue: serialise(input.newValue),
    source: input.source ?? 'main',
  });
  log.info(`audit: ${event.action}`, { actor: event.actor, source: event.source });
  for (const listener of listeners) queueMicrotask(() => tell(listener, event));
  return event;
}

function tell(listener: Listener, event: AuditEvent): void {
  try {
    listener(event)?.catch((error: unknown) =>
      log.warn('Audit listener rejected an event', { error }),
    );
  } catch (error) {
    log.warn('Audit listener failed to accept an event', { error });
  }
}

/** Text stays as it is; anything else is stored as JSON. */
function serialise(value: unknown): string | null {
  if (value == null) return null;
  if (typeof value === 'string') return value;
  try {
    return JSON.stringify(value) ?? String(value);
  } catch {
    return String(value);
  }
}

/** Returns the function that removes the listener again. */
export function onAuditRecorded(listener: Listener): () => void {
  const own: Listener = (event) => listener(event);
  listeners.add(own);
  return () => void listeners.delete(own);
}

/** Newest first. */
export const listAudit = (limit = 200): AuditEvent[] => auditRepo.list(limit);

/** The label of the person at this machine. */
export const currentActor = (): string =>
  accountIdentity.current()?.email || 'Local user (not signed in)';
