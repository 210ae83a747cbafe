/*
 * Declares two usage analytics commands, one that records an event and one that returns a summary.
 */
import { answers, commandGroup, eventGroup, takes } from '#shared/commands/declare';
import { z } from '#shared/commands/schema-language';
import { ANALYTICS_EVENT_TYPES, type AnalyticsSummary } from '#shared/records/analytics';

/**
 * Empty, yet exported, because `channels.ts` spreads the events of each file.
 */
export const events = eventGroup({});

/** Local usage analytics. */
export const commands = commandGroup('analytics', {
  track: {},
  summary: {},
});

/**
 * A function, so loading the module builds no schemas. Metadata values must be flat: nested
 * objects and lists fail the check.
 */
export const contracts = () => ({
  /** Keeps the event in memory, unless the user turned that off. */
  track: takes(() =>
    z.object({
      event: z.enum(ANALYTICS_EVENT_TYPES),
      timestamp: z.string(),
      durationMs: z.number().optional(),
      feature: z.string().optional(),
      success: z.boolean().optional(),
      metadata: z.record(z.string(), z.union([z.string(), z.number(), z.boolean()])).optional(),
      errorCategory: z.string().optional(),
    }),
  ).answers<{ readonly ok: true }>(),
  summary: answers<AnalyticsSummary>(),
});
