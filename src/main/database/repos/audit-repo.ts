import type { AuditEvent } from '#shared/audit-event';

import { Id } from '../../core/ids';
import { getDb, now } from '../client';
import { auditEvents } from '../schema/settings';
import { pruneOlderThan } from './prune';

type NewAuditEvent = Pick<AuditEvent, 'actor' | 'action'> & Partial<Omit<AuditEvent, 'id'>>;

/** The audit trail. Services write to it through `recordAudit`, which also tells who listens. */
export const auditRepo = {
  record: ({ timestamp = now(), source = 'system', ...event }: NewAuditEvent): AuditEvent =>
    getDb().insert(auditEvents, { ...event, id: Id.auditEvent(), timestamp, source }),

  /** Newest first. */
  list: (limit = 200): AuditEvent[] =>
    getDb().list(auditEvents, { order: ['timestamp desc', 'rowid desc'], limit }),

  pruneOlderThan: (days: number): number => pruneOlderThan('audit_events', days),
};
