import type { ApprovalMode } from '#shared/agent/policy';
import { resolveInstalledConnectorId } from '#shared/connectors/connector-reference';
import { effectiveToolPermission } from '#shared/connectors/tool-permission';
import type { ConnectorTool } from '#shared/records/connector';
import { findJsonEnds } from '#shared/templates/documents/json-document';
import { shortened } from '#shared/text/start-of';
import { isRecord, parseExactJson, recordOf } from '#shared/workflow/json-value';

import { connectorToolService } from '../integrations/tools/connector-tool-service';
import { rankForQuestions } from './rank-for-questions';

export const MAX_ASSISTANT_TOOL_CALLS = 3;
const MAX_ADVERTISED_TOOLS = 60;
const MAX_TOOL_PROMPT_CHARS = 2000;
/** Of one tool: the others need room too. */
const MAX_DESCRIPTION_CHARS = 120;
const MAX_PARAMETERS_CHARS = 120;
const MAX_RANKED_CHARS = 500;
/** What one connector can do, by names alone, and all of them together. */
const MAX_CONNECTOR_CHARS = 3000;
const MAX_CONNECTORS_CHARS = 9000;

export interface ToolCall {
  readonly connectorId: string;
  readonly toolName: string;
  readonly args: Readonly<Record<string, unknown>>;
  /** Whether other calls follow in the same reply. */
  readonly isFirstOfSeveral?: true;
}

/**
 * The tools that the assistant may call, those that the questions are most likely about first. The
 * latest question comes last.
 */
export function availableAssistantTools(questions: readonly string[]): ConnectorTool[] {
  const callable = connectorToolService
    .listTools(null, { readyOnly: true })
    .filter((tool) => connectorToolService.isAssistantCallable(tool));
  const described = ({ connectorName, name, description }: ConnectorTool) => ({
    name: `${connectorName} ${name}`,
    description: description.slice(0, MAX_RANKED_CHARS),
  });
  return rankForQuestions(callable, described, questions);
}

/** The part of the instructions that says which tools there are and how to call one. */
export function assistantToolPrompt(tools: readonly ConnectorTool[]): string {
  if (tools.length === 0) return '';
  const listed: string[] = [];
  let left = MAX_TOOL_PROMPT_CHARS;
  for (const tool of tools.slice(0, MAX_ADVERTISED_TOOLS)) {
    const line = toolLine(tool);
    if (line.length > left) break;
    left -= line.length + 1;
    listed.push(line);
  }
  const connectors = connectorLines(tools, new Set(tools.slice(0, listed.length)));
  const others = connectors.unnamed;
  return [
    '',
    '## Connected systems you can use',
    'The user has installed connectors with these capabilities. When the answer needs live data from one of them, reply with this JSON only, and with nothing before or after it:',
    '{"useConnector":{"connectorId":"…","tool":"…","arguments":{}}}',
    'You are then given the result, and the question again.',
    'Never say that you used a capability that you did not call, and never invent one that is not listed.',
    `You can make at most ${MAX_ASSISTANT_TOOL_CALLS} calls for one question.`,
    ...listed,
    'These are the connectors, by name [kind, connectorId], with what else each of them can do:',
    ...connectors.lines,
    ...(others > 0
      ? [
          `(${others} further ${others === 1 ? 'capability is' : 'capabilities are'} installed but not listed here. If the user names one, ask which connector they mean.)`,
        ]
      : []),
  ].join('\n');
}

/** Every connector by its name, whatever the questions are about, and what it can do beside `listed`. */
function connectorLines(
  tools: readonly ConnectorTool[],
  listed: ReadonlySet<ConnectorTool>,
): { readonly lines: readonly string[]; readonly unnamed: number } {
  const connectors = Map.groupBy(
    tools,
    ({ connectorId, connectorName, source }) => `${connectorName} [${source}, ${connectorId}]`,
  );
  const room = Math.min(MAX_CONNECTOR_CHARS, MAX_CONNECTORS_CHARS / connectors.size);
  let unnamed = 0;
  const lines = Array.from(connectors, ([connector, offered]) => {
    let left = room;
    const named: string[] = [];
    for (const tool of offered) {
      if (listed.has(tool)) continue;
      // Names alone bring more tools in. Who calls one in the wrong way is told what it takes.
      const text = left > room / 2 ? tool.name + parametersOf(tool) : tool.name;
      if (text.length > left) {
        unnamed++;
        continue;
      }
      left -= text.length + 2;
      named.push(text);
    }
    return named.length > 0 ? `${connector}: ${named.join('; ')}` : connector;
  });
  return { lines, unnamed };
}

function toolLine(tool: ConnectorTool): string {
  const { connectorId, name, description } = tool;
  const parameters = parametersOf(tool);
  const about = description.replace(/\s+/g, ' ').trim();
  return [
    `- ${connectorId} / ${name}`,
    parameters && ` ${parameters}`,
    about && ` — ${shortened(about, MAX_DESCRIPTION_CHARS)}`,
  ].join('');
}

function parametersOf({ inputSchema }: ConnectorTool): string {
  const names = namesIn(inputSchema).map(([name, schema]) => {
    const fields = namesIn(schema).map(([field]) => field);
    return fields.length > 0 ? `${name} {${fields.join(', ')}}` : name;
  });
  return names.length > 0 ? `(${shortened(names.join(', '), MAX_PARAMETERS_CHARS)})` : '';
}

const namesIn = (schema: unknown) => Object.entries(recordOf(recordOf(schema)['properties']));

/**
 * The call that a reply asks for. Words may stand before it, as some models announce what they do.
 * Null for an answer.
 */
export function parseAssistantToolCall(reply: string): ToolCall | null {
  const name = reply.indexOf('"useConnector"');
  if (name === -1) return null;
  const start = reply.lastIndexOf('{', name);
  const ends = new Map<number, number | undefined>();
  findJsonEnds(reply, start, ends);
  const end = ends.get(start);
  if (end === undefined) return null;
  const rest = reply.slice(end).replace(/^[\s`]*(?:json\s*)?/i, '');
  const hasNext = /^\{\s*"useConnector"/.test(rest);
  if (rest && !hasNext) return null;
  const { useConnector } = recordOf(parseExactJson(reply.slice(start, end)));
  const { connectorId, tool, arguments: args } = recordOf(useConnector);
  if (typeof connectorId !== 'string' || typeof tool !== 'string') return null;
  const call = { connectorId: connectorId.trim(), toolName: tool.trim() };
  if (!call.connectorId || !call.toolName) return null;
  return {
    ...call,
    args: isRecord(args) ? args : {},
    ...(hasNext && { isFirstOfSeveral: true }),
  };
}

const CALL_BEGINNINGS = ['', '```', '```json'].map((fence) => `${fence}{"useConnector"`);

/** How much of an answer that is still arriving is surely no call, which is nothing to read. */
export function readableLength(begun: string, from = 0): number {
  for (const { index } of begun.slice(from).matchAll(/[`{]/g)) {
    if (mayBecomeToolCall(begun.slice(from + index, from + index + 200))) return from + index;
  }
  return begun.length;
}

function mayBecomeToolCall(begun: string): boolean {
  const text = begun.replace(/\s+/g, '');
  return CALL_BEGINNINGS.some((call) =>
    text.length < call.length ? call.startsWith(text) : text.startsWith(call),
  );
}

/** The tool that a call means. Models also write a connector's name, where its id belongs. */
export function calledTool(
  { connectorId: reference, toolName }: ToolCall,
  tools: readonly ConnectorTool[],
): ConnectorTool | undefined {
  const connectors = new Map(tools.map((tool) => [tool.connectorId, tool.connectorName]));
  const installed = Array.from(connectors, ([id, name]) => ({ id, name }));
  const id = resolveInstalledConnectorId(reference, installed);
  return tools.find((tool) => tool.connectorId === id && tool.name === toolName);
}

export const unknownTool = ({ toolName }: ToolCall): string =>
  `"${toolName}" is not available on that connector. Answer from what you already know, or say what is missing.`;

/** Why a tool is not called, for the model. */
export const rejectionFor = (tool: ConnectorTool, approvalMode: ApprovalMode): string | null =>
  approvalMode === 'readOnly' && changesData(tool)
    ? `"${tool.name}" changes data, and this agent is set to read-only. Tell the user what you would have done, and that they can change the approval mode from the prompt area or on the Agents page.`
    : null;

export const needsApprovalFor = (tool: ConnectorTool, approvalMode: ApprovalMode): boolean =>
  approvalMode === 'review' && changesData(tool);

export const changesData = ({ permission }: ConnectorTool): boolean =>
  effectiveToolPermission(permission) !== 'read';
