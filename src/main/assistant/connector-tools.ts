import type { ApprovalMode } from '#shared/agent/policy';
import { effectiveToolPermission } from '#shared/connectors/tool-permission';
import type { ConnectorTool } from '#shared/records/connector';
import { rankSkillsForRequest } from '#shared/skills/match-skills';
import { startOf } from '#shared/text/start-of';
import { isRecord, parseExactJson, recordOf } from '#shared/workflow/json-value';

import { connectorToolService } from '../integrations/tools/connector-tool-service';
import { maskedStart } from './masked-start';

export const MAX_ASSISTANT_TOOL_CALLS = 3;
const MAX_RESULT_CHARS = 6000;
const MAX_ADVERTISED_TOOLS = 60;
const MAX_TOOL_PROMPT_CHARS = 2000;
/** Of one tool: the others need room too. */
const MAX_DESCRIPTION_CHARS = 120;
const MAX_PARAMETERS_CHARS = 120;

export interface ToolCall {
  readonly connectorId: string;
  readonly toolName: string;
  readonly args: Readonly<Record<string, unknown>>;
}

/** The tools that the assistant may call, those that the request is most likely about first. */
export function availableAssistantTools(request: string): ConnectorTool[] {
  const callable = connectorToolService
    .listTools(null, { readyOnly: true })
    .filter((tool) => connectorToolService.isAssistantCallable(tool));
  const described = callable.map((tool) => ({
    tool,
    name: `${tool.connectorName} ${inWords(tool.name)}`,
    description: tool.description,
  }));
  return rankSkillsForRequest(described, request)
    .map(({ tool }) => tool)
    .slice(0, MAX_ADVERTISED_TOOLS);
}

/** "listOpen_invoices" as "list Open invoices" */
const inWords = (name: string): string =>
  name.replace(/([a-z\d])([A-Z])/g, '$1 $2').replace(/[_-]+/g, ' ');

/** The part of the instructions that says which tools there are and how to call one. */
export function assistantToolPrompt(tools: readonly ConnectorTool[]): string {
  if (tools.length === 0) return '';
  const listed: string[] = [];
  let left = MAX_TOOL_PROMPT_CHARS;
  for (const tool of tools) {
    const line = toolLine(tool);
    if (line.length > left) break;
    left -= line.length + 1;
    listed.push(line);
  }
  const others = tools.length - listed.length;
  return [
    '',
    '## Connected systems you can use',
    'The user has installed connectors with these capabilities. When the answer needs live data from one of them, reply with this JSON only, and with nothing before or after it:',
    '{"useConnector":{"connectorId":"…","tool":"…","arguments":{}}}',
    'You are then given the result, and the question again.',
    'Never say that you used a capability that you did not call, and never invent one that is not listed.',
    `You can make at most ${MAX_ASSISTANT_TOOL_CALLS} calls for one question.`,
    ...listed,
    ...(others > 0
      ? [
          `(${others} further ${others === 1 ? 'capability is' : 'capabilities are'} installed but not listed here. If the user names one, ask which connector they mean.)`,
        ]
      : []),
  ].join('\n');
}

function toolLine({ connectorId, name, inputSchema, description }: ConnectorTool): string {
  const parameters = Object.keys(recordOf(recordOf(inputSchema)['properties'])).join(', ');
  const about = description.replace(/\s+/g, ' ').trim();
  return [
    `- ${connectorId} / ${name}`,
    parameters && ` (${shortened(parameters, MAX_PARAMETERS_CHARS)})`,
    about && ` — ${shortened(about, MAX_DESCRIPTION_CHARS)}`,
  ].join('');
}

const shortened = (text: string, max: number): string =>
  text.length > max ? `${startOf(text, max - 1)}…` : text;

/** The call that a reply asks for. Null for an answer: a call has no words around it. */
export function parseAssistantToolCall(reply: string): ToolCall | null {
  const text = reply
    .trim()
    .replace(/^```(?:json)?\s*/i, '')
    .replace(/\s*```$/, '');
  if (!text.startsWith('{') || !text.endsWith('}')) return null;
  const { useConnector } = recordOf(parseExactJson(text));
  const { connectorId, tool, arguments: args } = recordOf(useConnector);
  if (typeof connectorId !== 'string' || typeof tool !== 'string') return null;
  const call = { connectorId: connectorId.trim(), toolName: tool.trim() };
  if (!call.connectorId || !call.toolName) return null;
  return { ...call, args: isRecord(args) ? args : {} };
}

const CALL_BEGINNINGS = ['', '```', '```json'].map((fence) => `${fence}{"useConnector"`);

/** Whether an answer that is still arriving can turn out to be a call, which is nothing to read. */
export function mayBecomeToolCall(begun: string): boolean {
  const text = begun.slice(0, 200).replace(/\s+/g, '');
  return CALL_BEGINNINGS.some((call) =>
    text.length < call.length ? call.startsWith(text) : text.startsWith(call),
  );
}

/** Why a call is not made, for the model. */
export function rejectionFor(
  call: ToolCall,
  tools: readonly ConnectorTool[],
  approvalMode: ApprovalMode,
): string | null {
  const tool = calledTool(call, tools);
  if (!tool) {
    return `"${call.toolName}" is not available on that connector. Answer from what you already know, or say what is missing.`;
  }
  if (writes(tool) && approvalMode === 'readOnly') {
    return `"${call.toolName}" changes data, and this agent is set to read-only. Tell the user what you would have done, and that they can change the approval mode from the prompt area or on the Agents page.`;
  }
  return null;
}

export function needsApprovalFor(
  call: ToolCall,
  tools: readonly ConnectorTool[],
  approvalMode: ApprovalMode,
): boolean {
  return approvalMode === 'review' && changesData(call, tools);
}

export function changesData(call: ToolCall, tools: readonly ConnectorTool[]): boolean {
  const tool = calledTool(call, tools);
  return tool !== undefined && writes(tool);
}

const calledTool = ({ connectorId, toolName }: ToolCall, tools: readonly ConnectorTool[]) =>
  tools.find((tool) => tool.connectorId === connectorId && tool.name === toolName);

const writes = ({ permission }: ConnectorTool): boolean =>
  effectiveToolPermission(permission) !== 'read';

/** What a tool answered, for the model. */
export function formatToolResult(toolName: string, result: unknown): string {
  const text = typeof result === 'string' ? result : asJson(result);
  const start = maskedStart(text, MAX_RESULT_CHARS);
  const end = text.length > MAX_RESULT_CHARS ? '\n… (truncated)' : '';
  return `Result of ${toolName}:\n${start}${end}`;
}

function asJson(value: unknown): string {
  try {
    return JSON.stringify(value, null, 2) ?? String(value);
  } catch {
    return String(value);
  }
}
