/*
 * Runs the loop between a model's reply and the connector tools it asks for. A reply is parsed for
 * a call, the call is checked, approved by the user where needed and made, and its outcome goes
 * back to the model as a user message. This repeats until a reply holds no call or the rounds run
 * out. Refusals and tool failures become text for the model, while a stopped turn is thrown.
 */
import type { ApprovalMode } from '#shared/agent/policy';
import type { AiChatMessage } from '#shared/ai/chat';
import { messageOf } from '#shared/errors';
import type { ConnectorTool } from '#shared/records/connector';
import { startOf } from '#shared/text/start-of';
import { recordOf } from '#shared/workflow/json-value';

import { agentRequestService } from '../agents/requests/agent-request-service';
import { connectorToolService } from '../integrations/tools/connector-tool-service';
import { AssistantCancelledError } from './cancelled-error';
import {
  MAX_ASSISTANT_TOOL_CALLS,
  type ToolCall,
  calledTool,
  changesData,
  needsApprovalFor,
  parseAssistantToolCall,
  rejectionFor,
  unknownTool,
} from './connector-tools';
import { maskedStart } from './masked-start';
import { formatToolResult, resultText } from './tool-result';

interface Conversation {
  readonly messages: readonly AiChatMessage[];
  /** What the user asked in it, the latest last. */
  readonly questions: readonly string[];
  readonly tools: readonly ConnectorTool[];
  readonly approvalMode: ApprovalMode;
  readonly signal: AbortSignal;
  /** Whom the user's approvals are asked for. */
  readonly scopeId: string;
  ask(messages: readonly AiChatMessage[]): Promise<string>;
  /** Hears of each call that may change data, before it is made. */
  onWrite(toolName: string): void;
}

const ANSWER_NOW =
  'Answer the original question now — no further capability calls. Say what is still to be done.';
const ONE_BY_ONE = 'Only the first of your calls was made. Send the next one alone.';
const MAX_REASON_CHARS = 4000;
const MAX_SCHEMA_CHARS = 4000;
const TRY_AGAIN = 'If you can correct the call, send it again.';

/** Makes the calls that a reply asks for, one after another, until the model answers. */
export async function resolveConnectorCalls(
  firstReply: string,
  conversation: Conversation,
): Promise<string> {
  const { tools, ask } = conversation;
  if (tools.length === 0) return firstReply;
  // A copy, because the loop appends to it and the conversation's own list must stay as it is.
  const messages = [...conversation.messages];
  let reply = firstReply;
  for (let round = 1; round <= MAX_ASSISTANT_TOOL_CALLS; round++) {
    const call = parseAssistantToolCall(reply);
    if (!call) return reply;
    const { text, correction } = await outcomeOf(call, conversation);
    const told = [text];
    // With a limit of 3, the third outcome carries this instead of a correction, since a fourth
    // call would not be made.
    if (round === MAX_ASSISTANT_TOOL_CALLS) told.push(ANSWER_NOW);
    else told.push(correction ?? '', call.isFirstOfSeveral ? ONE_BY_ONE : '');
    messages.push(
      { role: 'assistant', content: reply },
      { role: 'user', content: told.filter(Boolean).join('\n\n') },
    );
    reply = await ask(messages);
  }
  // The reply to the last round may still be a call, and its JSON is no answer to show.
  return parseAssistantToolCall(reply)
    ? 'I could not finish that with the connectors available.'
    : reply;
}

interface Outcome {
  readonly text: string;
  /** What the model can do about its mistake. */
  readonly correction?: string;
}

/** What came of a call, for the model. Only a stopped turn fails. */
async function outcomeOf(call: ToolCall, conversation: Conversation): Promise<Outcome> {
  const { tools, questions, approvalMode, signal, onWrite } = conversation;
  const { toolName, args } = call;
  const tool = calledTool(call, tools);
  if (!tool) return { text: unknownTool(call), correction: TRY_AGAIN };
  // In 'readOnly' a tool that changes data is rejected without asking; in 'review' the user
  // decides. Null from both lets the call go on.
  const refusal =
    rejectionFor(tool, approvalMode) ??
    (needsApprovalFor(tool, approvalMode) ? await askUser(call, conversation) : null);
  if (refusal) return { text: refusal };
  // The turn may have been stopped during the wait for approval. Checked before `onWrite`, so that
  // a call never made is not noted as a write.
  if (signal.aborted) throw new AssistantCancelledError();
  // Told beforehand, because a call that fails or is stopped midway may have changed data already.
  if (changesData(tool)) onWrite(toolName);
  try {
    const result = await connectorToolService.executeAssistantTool(
      tool.connectorId,
      toolName,
      args,
      { signal },
    );
    // MCP servers answer a failure, too.
    if (recordOf(result)['isError'] === true) throw new Error(resultText(result).trim());
    return { text: formatToolResult(toolName, result, questions) };
  } catch (error) {
    // Without this, a call that broke off because of the stop would reach the model as a tool
    // failure, and the loop would go on.
    if (signal.aborted) throw new AssistantCancelledError();
    // The sentence below adds its own full stop, so "Not found." does not end in two.
    const reason = maskedStart(messageOf(error), MAX_REASON_CHARS).replace(/\.$/, '');
    const text = `${toolName} failed: ${reason}. Answer from what you already know, or say what went wrong.`;
    const takes = startOf(JSON.stringify(tool.inputSchema ?? {}), MAX_SCHEMA_CHARS);
    return { text, correction: `${TRY_AGAIN} ${toolName} takes: ${takes}` };
  }
}

/** Asks for this one call. The answer is null, or why the call is not made. */
async function askUser(
  { toolName, args }: ToolCall,
  { signal, scopeId }: Conversation,
): Promise<string | null> {
  const decision = await agentRequestService.requestApproval({
    scopeId,
    surface: 'assistant',
    context: '',
    signal,
    action: 'call_mcp_tool',
    description: `running "${toolName}", which changes data`,
    command: Object.keys(args).length > 0 ? JSON.stringify(args, null, 2) : undefined,
  });
  switch (decision) {
    case 'approve':
    case 'approve_similar':
    case 'approve_always':
      return null;
    // Thrown rather than returned, as a returned text would be sent to the model as a refusal.
    case 'cancelled':
      throw new AssistantCancelledError();
    case 'timeout':
      return `The user did not approve "${toolName}". Do not run it; tell them what it would have done.`;
    // Any decision not named above counts as a refusal, so a new kind cannot run the tool.
    default:
      return `The user declined "${toolName}". Do not run it; tell them what it would have done.`;
  }
}
