/*
 * Declares how the audit trail is read and how its export is set up, with the channels in
 * `commands` and the inputs and answers in `contracts`, paired by key. Reading the export's status
 * and configuring it answer the same type, so a caller can handle both results alike.
 */
import type { AuditEvent } from '#shared/audit-event';
import { answers, commandGroup, eventGroup, takes } from '#shared/commands/declare';
import { z } from '#shared/commands/schema-language';
import { AUDIT_EXPORT_PROTOCOLS, type AuditExportStatus } from '#shared/governance/audit-export';

export const events = eventGroup({});

/** The audit trail, and its copy at a log collector. */
export const commands = commandGroup('audit', {
  list: {},
  exportStatus: { channel: 'audit:export-status' },
  exportConfigure: { channel: 'audit:export-configure' },
});

/**
 * `list` needs an object even without a limit. `exportConfigure` refuses unknown keys, and it
 * trims `endpoint` before measuring it, so one of spaces alone fails.
 */
export const contracts = () => ({
  /** Newest first. */
  list: takes(() => z.object({ limit: z.int().positive().max(1000).optional() })).answers<
    readonly AuditEvent[]
  >(),
  exportStatus: answers<AuditExportStatus>(),
  /** Without a key, the stored one stays. */
  exportConfigure: takes(() =>
    z.strictObject({
      enabled: z.boolean(),
      protocol: z.enum(AUDIT_EXPORT_PROTOCOLS),
      endpoint: z.string().trim().min(1).max(2000),
      port: z.int().min(1).max(65_535).optional(),
      apiKey: z.string().max(1000).optional(),
      service: z.string().trim().max(100).optional(),
      environment: z.string().trim().max(100).optional(),
      batchSize: z.int().min(1).max(100).optional(),
      flushIntervalSeconds: z.int().min(1).max(300).optional(),
    }),
  ).answers<AuditExportStatus>(),
});
