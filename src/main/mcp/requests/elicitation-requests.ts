/*
 * Puts questions from MCP servers to the user and carries the answers back. Each question lives
 * twice: as a database row, which outlasts the process, and as an entry in `waiting`, which holds
 * the promise its server depends on. A request is checked, stored, announced on the event bus and
 * then parked there. The user's answer, the time limit, an abort and a lost client all lead to
 * `end`, which updates the row, settles the promise and announces the change.
 */
import { randomUUID } from 'node:crypto';

import type { Client } from '@modelcontextprotocol/sdk/client/index.js';
import type { ElicitResult } from '@modelcontextprotocol/sdk/types.js';

import { IPC_EVENTS } from '#shared/channels';
import type { McpElicitation, McpServerConfig } from '#shared/records/mcp-server';
import { recordOf } from '#shared/workflow/json-value';

import { recordAudit } from '../../audit/audit';
import { eventBus } from '../../core/event-bus';
import { createLogger } from '../../core/logger';
import { getDb, now, safeParse } from '../../database/client';
import { mcpDurableTasks, mcpElicitations } from '../../database/schema/integrations';
import type { RecordOf } from '../../database/table';
import { assertSafeElicitationSchema, validateElicitationResponse } from './elicitation-form';

const log = createLogger('mcp');

const ELICITATION_WAIT_MS = 30 * 60_000;
const MAX_MESSAGE_LENGTH = 2000;
const MAX_LISTED = 500;

/** A server that waits for the user. */
interface Question {
  readonly client: Client;
  readonly answer: (result: ElicitResult) => void;
  readonly timer: NodeJS.Timeout;
}

/**
 * An entry exists from the moment a question is parked until `end` removes it. A pending row
 * without an entry has nobody to answer to.
 */
const waiting = new Map<string, Question>();

/** Lets a server ask the user for input, from its first message on. */
export async function serveElicitations(client: Client, server: McpServerConfig): Promise<void> {
  const { ElicitRequestSchema, RELATED_TASK_META_KEY } =
    await import('@modelcontextprotocol/sdk/types.js');
  client.setRequestHandler(ElicitRequestSchema, async ({ params }, { signal, taskStore }) => {
    // A request that carries no form is declined at once and leaves no row.
    if (!('requestedSchema' in params)) return { action: 'decline' };
    const { message, requestedSchema, task, _meta: meta } = params;
    // This throws before anything is stored, so a refused form never reaches the user.
    assertSafeElicitationSchema(requestedSchema);
    const { id } = recordQuestion(server, {
      message: message.slice(0, MAX_MESSAGE_LENGTH),
      requestedSchema,
      remoteTaskId: meta?.[RELATED_TASK_META_KEY]?.taskId ?? null,
    });
    // The promise callback runs at once, so the entry is in `waiting` before the abort listener is
    // added. `unref` keeps a question that is still open from holding the process alive for its 30
    // minutes.
    const answered = new Promise<ElicitResult>((answer) => {
      const timer = setTimeout(withdraw, ELICITATION_WAIT_MS, id).unref();
      waiting.set(id, { client, answer, timer });
    });
    signal.addEventListener('abort', () => withdraw(id), { once: true });
    if (!task || !taskStore) return answered;

    // The server does not wait for the answer itself, and asks now and then whether it is there.
    const asked = await taskStore.createTask({ ttl: 2 * ELICITATION_WAIT_MS });
    // This chain is not awaited, so the server gets its task at once. The task may live 60 minutes
    // and an answer comes within 30, which leaves the server time to fetch it.
    answered
      .then((answer) => taskStore.storeTaskResult(asked.taskId, 'completed', answer))
      .catch((error: unknown) => log.warn('An MCP server did not wait for its answer', { error }));
    return { task: asked };
  });
}

/** Whether a server waits for the user right now. */
export const isAsking = (client: Client): boolean =>
  [...waiting.values()].some((question) => question.client === client);

export const listElicitations = (): McpElicitation[] =>
  getDb()
    .list(mcpElicitations, { order: ['createdAt desc'], limit: MAX_LISTED })
    .map(toElicitation);

/** Gives the user's answer to the server that waits for it. */
export function resolveElicitation(
  id: string,
  action: 'accept' | 'decline' | 'cancel',
  given: Readonly<Record<string, unknown>> = {},
): McpElicitation {
  const row = getDb().one(mcpElicitations, { id });
  // Both checks are needed: the row may have been settled already, or may be pending from an
  // earlier run with no entry in `waiting`.
  if (row?.status !== 'pending' || !waiting.has(id)) {
    throw new Error('This MCP input request is no longer pending.');
  }
  const { requestedSchema, serverId } = toElicitation(row);
  // Content that does not fit throws here, before `end`, so the question stays open and the user
  // can correct the answer. For a decline or cancel, whatever was given is ignored.
  const content = action === 'accept' ? validateElicitationResponse(requestedSchema, given) : {};
  const resolved = end(id, { action, content: content as ElicitResult['content'] });
  // The audit names the fields that were filled in but leaves out their values.
  recordAudit({
    action: 'MCP Elicitation Resolved',
    source: 'mcp',
    newValue: { id, serverId, action, fields: Object.keys(content) },
  });
  return resolved;
}

/** The servers behind these questions are gone, or are about to be. */
export function withdrawElicitations(client?: Client): void {
  // `withdraw` deletes from the map during this loop; a Map allows that and still visits the
  // remaining entries.
  for (const [id, question] of waiting) {
    if (!client || question.client === client) withdraw(id);
  }
}

/** Those of an earlier run: nobody waits for their answers any more. */
export function withdrawLeftElicitations(): void {
  const left = getDb().list(mcpElicitations, { where: { status: 'pending' } });
  for (const { id } of left) if (!waiting.has(id)) end(id, { action: 'cancel' });
}

/** Nobody answered in time, or the server no longer wants to know. */
function withdraw(id: string): void {
  // The abort signal can still fire after an answer. Without this check it would overwrite an
  // accepted row with `cancelled`.
  if (waiting.has(id)) end(id, { action: 'cancel' });
}

const STATUS = { accept: 'accepted', decline: 'declined', cancel: 'cancelled' } as const;

/** Stores what became of a question before its server hears of it. */
function end(id: string, result: ElicitResult): McpElicitation {
  getDb().update(
    mcpElicitations,
    { id },
    {
      status: STATUS[result.action],
      responseJson: JSON.stringify(result.content ?? {}),
      resolvedAt: now(),
    },
  );
  // The entry goes before the promise settles, so a later timer or abort finds nothing to do. Rows
  // left from an earlier run have no entry, and the optional calls then do nothing.
  const question = waiting.get(id);
  waiting.delete(id);
  clearTimeout(question?.timer);
  question?.answer(result);
  return publish(id);
}

function recordQuestion(
  { id: serverId, name: serverName }: McpServerConfig,
  asked: Pick<McpElicitation, 'message' | 'requestedSchema' | 'remoteTaskId'>,
): McpElicitation {
  const { message, requestedSchema, remoteTaskId } = asked;
  // The tool name is known only when the question belongs to a task recorded for this same server;
  // otherwise it stays null.
  const task = remoteTaskId ? getDb().one(mcpDurableTasks, { serverId, remoteTaskId }) : null;
  const { id } = getDb().insert(mcpElicitations, {
    id: `ME-${randomUUID()}`,
    serverId,
    serverName,
    remoteTaskId,
    toolName: task?.toolName ?? null,
    status: 'pending',
    message,
    requestedSchemaJson: JSON.stringify(requestedSchema),
    createdAt: now(),
  });
  recordAudit({
    action: 'MCP Elicitation Requested',
    source: 'mcp',
    newValue: { id, serverId, fields: Object.keys(recordOf(requestedSchema['properties'])) },
  });
  return publish(id);
}

function publish(id: string): McpElicitation {
  // The row is read back, so listeners and callers get what is stored rather than what was passed
  // in.
  const row = getDb().one(mcpElicitations, { id });
  if (!row) throw new Error('This MCP input request is no longer pending.');
  const elicitation = toElicitation(row);
  eventBus.publish(IPC_EVENTS.mcpElicitationUpdated, elicitation);
  return elicitation;
}

function toElicitation(row: RecordOf<typeof mcpElicitations>): McpElicitation {
  // A null `response` means still unanswered. Declined and cancelled questions hold an empty
  // record instead, because `end` stores `{}` for them.
  const { requestedSchemaJson, responseJson, ...fields } = row;
  return {
    ...fields,
    requestedSchema: recordOf(safeParse(requestedSchemaJson, {})),
    response: responseJson === null ? null : recordOf(safeParse(responseJson, {})),
  };
}
