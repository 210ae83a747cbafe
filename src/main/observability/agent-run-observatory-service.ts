/*
 * Stores runs of AI agents and the events within them, and reads them back as lists, details,
 * statistics per model and a bundle for support. A run is started, collects events that add their
 * tokens to its totals, and is finished once; context updates and the end apply only while its
 * status is running. Names, attributes and failure messages are cleaned or redacted before they
 * are written, so readers get the stored form. Starting a run or changing the settings also
 * prunes, which can remove runs that are still going.
 */
import { randomUUID } from 'node:crypto';

import type {
  AgentFailureCategory,
  AgentRun,
  AgentRunDetail,
  AgentTraceEvent,
  ModelBuildRecord,
} from '#shared/records/agent-run';

import { getDb, getRawDb, now, safeParse, withTransaction } from '../database/client';
import { agentRuns, agentTraceEvents } from '../database/schema/agent-runs';
import { integer, table, type RecordOf } from '../database/table';
import {
  boundedInteger,
  readAgentRunSettings,
  writeAgentRunSettings,
  type AgentRunSettings,
} from './agent-run-settings';
import { redactText, sanitizeTraceAttributes } from './trace-redaction';

export const BASE_EVENTS_PER_RUN = 5000;
export const MAX_EVENTS_PER_RUN = 100_000;
const DAY_MS = 86_400_000;
/**
 * Bounds the tokens of a single event, not the total of a run.
 */
const MAX_TOKENS = 100_000_000;
/**
 * Also the key by which event() finds the notice it has already written, so it must pass cleanText
 * unchanged.
 */
const LIMIT_REACHED = 'Trace event limit reached';

interface RunStart {
  readonly scopeType: AgentRun['scopeType'];
  readonly scopeId: string;
  readonly projectId?: string | null;
  readonly provider?: string | null;
  readonly model?: string | null;
  readonly protocol?: string | null;
  readonly metadata?: Readonly<Record<string, unknown>>;
}

export interface TraceEventInput {
  readonly runId: string;
  readonly category: string;
  readonly name: string;
  readonly status?: string;
  readonly parentId?: string | null;
  readonly specId?: string | null;
  readonly startedAt?: string;
  readonly durationMs?: number;
  readonly inputTokens?: number;
  readonly outputTokens?: number;
  /**
   * Cleaned before storing: at most 50 entries, with values cut to 500 characters.
   */
  readonly attributes?: Readonly<Record<string, unknown>>;
  /** What the agent read or wrote; kept only when the user wants it. */
  readonly content?: string;
}

/** The trace of what AI agents did: one run for each run of a task and each build of a project. */
export const agentRunObservatoryService = {
  /** Answers the id of the new run. Old runs make room for it. */
  startRun({ metadata, ...run }: RunStart): string {
    const { id } = getDb().insert(agentRuns, {
      ...run,
      id: `AR-${randomUUID()}`,
      status: 'running',
      startedAt: now(),
      metadataJson: JSON.stringify(sanitizeTraceAttributes(metadata)),
    });
    // Comes after the insert so that the new run counts towards maxRuns. With 200 allowed and 200
    // present, the oldest one goes.
    agentRunObservatoryService.prune();
    return id;
  },

  /** Records an event. Past the run's limit, one last event says so and nothing more is kept. */
  event(input: TraceEventInput): AgentTraceEvent {
    const limit = traceEventLimit(input.runId);
    // The notice is itself a row, so a full run holds limit + 1 events and the count stays at or
    // above the limit from then on.
    if (getDb().count(agentTraceEvents, { runId: input.runId }) < limit) return record(input);
    const said = getDb().one(agentTraceEvents, { runId: input.runId, name: LIMIT_REACHED });
    if (said) return toEvent(said);
    const { runId } = input;
    // Only the run's id is taken over from the input. The tokens of an event that is turned away
    // are not added to the run.
    return record({ runId, category: 'integration', name: LIMIT_REACHED, attributes: { limit } });
  },

  /** Fills in the agent of a run that is still going. What is absent keeps its value. */
  updateRunContext(
    id: string,
    { provider, model, protocol }: Pick<RunStart, 'provider' | 'model' | 'protocol'>,
  ): void {
    // The status in the condition makes this do nothing for a run that has ended. Null is treated
    // like an absent value, so a field can be replaced but not cleared.
    getDb().update(
      agentRuns,
      { id, status: 'running' },
      {
        ...(provider != null && { provider }),
        ...(model != null && { model }),
        ...(protocol != null && { protocol }),
      },
    );
  },

  /** Ends a run. Only the first end counts. */
  finishRun(
    id: string,
    status: Exclude<AgentRun['status'], 'running'>,
    failure?: { readonly category: AgentFailureCategory; readonly message: string },
  ): void {
    // Finds nothing for an unknown run as well as for one that has ended. The row is also needed
    // for its start time.
    const run = getDb().one(agentRuns, { id, status: 'running' });
    if (!run) return;
    const endedAt = now();
    // The duration is held at 0 or above, since the system clock may have been set back during the
    // run.
    getDb().update(
      agentRuns,
      { id },
      {
        status,
        endedAt,
        durationMs: Math.max(0, Date.parse(endedAt) - Date.parse(run.startedAt)),
        failureCategory: failure?.category ?? null,
        failureMessage: failure ? redactText(failure.message, 1000) : null,
      },
    );
  },

  /** Newest first, at most 200. */
  listProject: (projectId: string, limit = 50): AgentRun[] =>
    listRuns('project_id = ?', [projectId], limit),

  /** Newest first, at most 200. */
  listScope: (scopeType: AgentRun['scopeType'], scopeId: string, limit = 50): AgentRun[] =>
    listRuns('scope_type = ? AND scope_id = ?', [scopeType, scopeId], limit),

  detail(runId: string): AgentRunDetail | null {
    // Goes through listRuns to get the event count along with the run.
    const [run] = listRuns('id = ?', [runId], 1);
    if (!run) return null;
    // Events that start in the same millisecond keep the order in which they were stored. A start
    // time given by the caller decides before that order.
    const order = ['startedAt asc', 'rowid asc'] as const;
    const events = getDb().list(agentTraceEvents, { where: { runId }, order });
    return { ...run, events: events.map(toEvent) };
  },

  /** How the runs of each model ended. Only what the model itself is to blame for counts against it. */
  modelBuildHistory(): ModelBuildRecord[] {
    const rows = getRawDb().prepare(MODEL_HISTORY).all();
    return rows.map((row) => ({
      model: String(row['model']),
      completed: Number(row['completed']),
      failed: Number(row['failed']),
      modelFailures: Number(row['model_failures']),
      lastFailureMessage: textOrNull(row['last_failure_message']),
      lastRunAt: textOrNull(row['last_run_at']),
    }));
  },

  settings: readAgentRunSettings,

  updateSettings(patch: Partial<AgentRunSettings>): AgentRunSettings {
    const settings = writeAgentRunSettings(patch);
    // A lower maxRuns or retentionDays takes effect at once, not only with the next run.
    agentRunObservatoryService.prune();
    return settings;
  },

  /** Deletes the runs that are too old or too many, running ones too, and tells how many. */
  prune(): number {
    const { retentionDays, maxRuns } = readAgentRunSettings();
    // The query compares timestamps as text, which follows time only while started_at has this
    // same ISO form. With 30 days kept, a run started 31 days ago goes even if there is room.
    const oldest = new Date(Date.now() - retentionDays * DAY_MS).toISOString();
    // One transaction keeps events and runs in step: a failure between the two deletes leaves both
    // in place.
    return withTransaction(() => {
      const superfluous = getRawDb()
        .prepare(
          `SELECT id FROM agent_runs WHERE started_at < ? OR id NOT IN
             (SELECT id FROM agent_runs ORDER BY started_at DESC, rowid DESC LIMIT ?)`,
        )
        .all(oldest, maxRuns)
        .map((row) => String(row['id']));
      if (superfluous.length === 0) return 0;
      getDb().delete(agentTraceEvents, { runId: superfluous });
      // The answer counts runs; their deleted events are not included.
      return getDb().delete(agentRuns, { id: superfluous });
    });
  },

  /** A project's newest runs for somebody who helps, without any captured content. */
  supportBundle(projectId: string): string {
    const runs = agentRunObservatoryService.listProject(projectId).map(({ id }) => {
      const detail = agentRunObservatoryService.detail(id);
      const events = detail?.events.map(({ attributes, ...event }) => {
        // The key must match the one under which record() stores content. The other attributes
        // stay, in their redacted form.
        const { capturedContent: _left, ...shown } = attributes;
        return { ...event, attributes: shown };
      });
      return { ...detail, events };
    });
    // The settings in the bundle show captureContent as false whatever the user chose, matching
    // the content left out above.
    const bundle = {
      schemaVersion: 1,
      exportedAt: now(),
      privacy: { contentIncluded: false, secretsRedacted: true },
      settings: { ...readAgentRunSettings(), captureContent: false },
      runs,
    };
    return JSON.stringify(bundle, null, 2);
  },
};

/**
 * Used in the outer query and in the subquery, so the columns carry no table name: in each place
 * they refer to the innermost agent_runs.
 */
const MODEL_FAILURES = `status = 'failed' AND failure_category IN ('model_failure', 'step_limit')`;
/**
 * SQLite comparisons yield 1 or 0, so sum() counts matches. A failed run without a category makes
 * the shared condition NULL, which coalesce turns into 0; otherwise a model with only such runs
 * would get NULL. The filter on trim(model) drops runs whose model is NULL as well as blank ones.
 * The subquery picks the newest message that is not blank among the model's own failures.
 */
const MODEL_HISTORY = `
SELECT model,
  sum(status = 'completed') AS completed,
  sum(status = 'failed') AS failed,
  sum(coalesce(${MODEL_FAILURES}, 0)) AS model_failures,
  max(started_at) AS last_run_at,
  (SELECT failure_message FROM agent_runs AS failures
   WHERE failures.model = agent_runs.model AND ${MODEL_FAILURES} AND trim(failure_message) <> ''
   ORDER BY started_at DESC, rowid DESC LIMIT 1) AS last_failure_message
FROM agent_runs WHERE trim(model) <> '' AND status <> 'running' GROUP BY model`;

const textOrNull = (value: unknown): string | null => (value == null ? null : String(value));

/** Large projects have more to tell: the more specs, the more events. */
export function traceEventLimit(runId: string): number {
  const run = getDb().one(agentRuns, { id: runId });
  // Metadata that is missing, broken or the JSON null ends up as an object without specCount,
  // which gives NaN and so the base limit. The same happens when the run does not exist.
  const specCount = Number(Object(safeParse<unknown>(run?.metadataJson, {})).specCount);
  if (!Number.isFinite(specCount) || specCount <= 0) return BASE_EVENTS_PER_RUN;
  // The base applies up to 25 specs, where 1000 + 160 * 25 is exactly 5000. 30 specs give 5800,
  // and from 619 on the maximum holds.
  const wanted = 1000 + 160 * Math.trunc(specCount);
  return Math.min(MAX_EVENTS_PER_RUN, Math.max(BASE_EVENTS_PER_RUN, wanted));
}

/**
 * Cleans and stores one event without looking at the limit; event() has to check that first.
 */
function record(input: TraceEventInput): AgentTraceEvent {
  const { runId, category, parentId, specId, status = 'info', startedAt = now() } = input;
  const inputTokens = boundedInteger(input.inputTokens, 0, MAX_TOKENS);
  const outputTokens = boundedInteger(input.outputTokens, 0, MAX_TOKENS);
  const attributes: Record<string, unknown> = sanitizeTraceAttributes(input.attributes);
  // Added after sanitizing, so the content gets its own limit of 10,000 characters and stays text
  // even if it looks like a number. It replaces an attribute of the same name.
  if (input.content !== undefined && readAgentRunSettings().captureContent) {
    attributes['capturedContent'] = redactText(input.content, 10_000);
  }
  // The event and the run's totals change together or not at all.
  return withTransaction(() => {
    const stored = getDb().insert(agentTraceEvents, {
      id: `AE-${randomUUID()}`,
      runId,
      parentId: parentId ?? null,
      specId: specId ?? null,
      category,
      name: cleanText(input.name),
      status,
      startedAt,
      durationMs: boundedInteger(input.durationMs, 0, DAY_MS),
      inputTokens,
      outputTokens,
      attributesJson: JSON.stringify(attributes),
    });
    if (inputTokens + outputTokens > 0) addTokens(runId, inputTokens, outputTokens);
    return toEvent(stored);
  });
}

function addTokens(runId: string, inputTokens: number, outputTokens: number): void {
  // Adds within the statement, so the sum builds on the stored total and not on a value read
  // earlier.
  getRawDb()
    .prepare(
      `UPDATE agent_runs SET input_tokens = input_tokens + ?, output_tokens = output_tokens + ?
       WHERE id = ?`,
    )
    .run(inputTokens, outputTokens, runId);
}

/** One line of at most 240 characters. */
const cleanText = (name: string): string =>
  name
    .replace(/[\r\n\t]+/g, ' ')
    .trim()
    .slice(0, 240) || 'Unnamed event';

function toEvent({ attributesJson, ...event }: RecordOf<typeof agentTraceEvents>): AgentTraceEvent {
  // Object() turns a stored null into an empty object, so attributes can be read without a check.
  return { ...event, attributes: Object(safeParse<unknown>(attributesJson, {})) };
}

/**
 * Describes the rows of the query in listRuns: the run's columns and the computed event_count. It
 * serves only to read them.
 */
const countedRuns = table('agent_runs', { ...agentRuns.columns, eventCount: integer('NOT NULL') });

/**
 * The condition becomes part of the SQL, so it must be a fixed text with a placeholder for each
 * entry in values. Data belongs in values.
 */
function listRuns(condition: string, values: string[], limit: number): AgentRun[] {
  const sql = `
    SELECT *, (SELECT count(*) FROM agent_trace_events WHERE run_id = agent_runs.id) AS event_count
    FROM agent_runs WHERE ${condition} ORDER BY started_at DESC, rowid DESC LIMIT ?`;
  // A limit of 0 becomes 1 and 500 becomes 200. The raw metadata is dropped before the runs are
  // handed out.
  return getDb()
    .read(countedRuns, sql, ...values, boundedInteger(limit, 1, 200))
    .map(({ metadataJson: _kept, ...run }) => run);
}
