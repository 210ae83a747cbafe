/*
 * Declares queries for agent runs, listed by project or task or fetched singly by run id, and for
 * model build records.
 */
import { answers, commandGroup, eventGroup, takes } from '#shared/commands/declare';
import { z } from '#shared/commands/schema-language';
import type { AgentRun, AgentRunDetail, ModelBuildRecord } from '#shared/records/agent-run';

export const events = eventGroup({});

/** Traces of what agents did. */
export const commands = commandGroup('project', {
  observabilityScopeRuns: {},
  observabilityRun: {},
  observabilityModelHistory: {},
});

/**
 * The schema sets no default for `limit`, so an omitted one arrives as undefined. Values such as
 * 0, 201 or 2.5 are refused, not clamped.
 */
export const contracts = () => ({
  /** Newest first; 50 unless `limit` says otherwise. */
  observabilityScopeRuns: takes(() =>
    z.object({
      scopeType: z.enum(['project', 'task']),
      scopeId: z.string(),
      limit: z.int().min(1).max(200).optional(),
    }),
  ).answers<readonly AgentRun[]>(),
  observabilityRun: takes(() => z.object({ runId: z.string() })).answers<AgentRunDetail | null>(),
  observabilityModelHistory: answers<readonly ModelBuildRecord[]>(),
});
