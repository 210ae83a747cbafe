import { assertTextArguments } from '#shared/connectors/text-arguments';
import { apiErrorDetail } from '#shared/connectors/api-tool-response';
import { NonRetryableError } from '#shared/errors';
import type { ConnectorSource, ConnectorTool } from '#shared/records/connector';
import {
  connectionIdFromConnector,
  findDatabaseConnectorTool,
} from '#shared/steps/database/database-connector';
import type { WorkflowStep } from '#shared/workflow/definition';
import { isRecord, type JsonRecord, plainText, recordOf } from '#shared/workflow/json-value';
import type { StepContext } from '#shared/workflow/step-context';

import { runDatabaseTool } from '../../data-sources/database-connectors';
import type { ConnectorRuntimeRequest } from '../../integrations/runtime/runtime-request';
import { connectorToolService } from '../../integrations/tools/connector-tool-service';
import { findWorkspaceConnectorTool } from '../../integrations/tools/workspace-tools';
import { mcpManager } from '../../mcp/mcp-manager';
import { isRefusal, readForGood } from '../../step-kit/final-failure';
import { stepOutputKey } from '../../step-kit/result-keys';
import { failIfStopped, tellLeftOut } from '../../step-kit/run-turn';
import type { StepHandler } from '../../step-kit/step-handler';
import { StepInputs } from '../../step-kit/step-inputs';
import { secretsOf } from '../../step-kit/templates/render-template';
import { publishAnswer } from '../database/run-database-step';
import { databaseArguments, objectOf, runtimeRequestOf, writtenArguments } from './tool-values';
import { executeWorkspaceFileOperation } from './workspace-files';
import { runAsStep } from './workspace-step';

/** A tool with all that it needs to run. */
interface ToolCall {
  readonly tool: ConnectorTool;
  readonly toolArguments: JsonRecord;
  readonly runtimeRequest: ConnectorRuntimeRequest | undefined;
  readonly key: string;
  readonly step: WorkflowStep;
  readonly inputs: StepInputs;
}

/** Calls one tool of one connector, and publishes what it answers. */
export const handler: StepHandler = {
  type: 'MCP_TOOL',
  async execute(step, context) {
    failIfStopped(context);
    const connector = readForGood(() => connectorOf(step, new StepInputs(step.inputs, context)));
    // A run that goes on after a restart can be faster than the server that it needs.
    await mcpManager.untilConnected(connector, context.signal);
    const call = readForGood(() => readCall(step, context));
    const { tool, key } = call;
    context.log.info(`Calling ${tool.connectorName} · ${tool.name}.`);
    await RUN[tool.source](call, context);
    context.log.info(`Tool completed; published results.${key}.`);
  },
  summary: (settings) => ({
    connector: settings.shown(['connectorId', 'serverId'], '(not selected)'),
    tool: settings.shown('toolName', '(not selected)'),
    arguments: settings.isSet('arguments') ? 'configured' : 'none',
    outputKey: settings.key('outputKey', 'mcpResult'),
  }),
};

/** Workflows from before there were other connectors name a server. */
const connectorOf = (step: WorkflowStep, inputs: StepInputs): string =>
  inputs.text(step.inputs.connectorId == null ? 'serverId' : 'connectorId');

function readCall(step: WorkflowStep, context: StepContext): ToolCall {
  const inputs = new StepInputs(step.inputs, context);
  const connector = connectorOf(step, inputs);
  const toolName = inputs.text('toolName');
  if (!connector) throw new Error('Select a connector before running this step.');
  if (!toolName) throw new Error('Select a tool before running this step.');
  const toolArguments = objectOf(inputs, 'arguments', 'Connector tool arguments');
  const runtimeRequest = runtimeRequestOf(inputs);
  const key = stepOutputKey(step, 'mcpResult');

  const tool = connectorToolService.findTool(connector, toolName);
  if (!tool && connectionIdFromConnector(connector) && !isListed(connector)) {
    throw new Error(
      'The database that this step works with is not on this computer. Add it under Data Sources, or choose another one in this step.',
    );
  }
  if (!tool) {
    throw new Error(
      `Tool "${toolName}" is not available on this connector. Reconnect the connector, or pick a tool that still exists.`,
    );
  }
  if (tool.permission === 'destructive' && !inputs.isOn('confirmDestructive')) {
    throw new Error(
      `"${toolName}" can permanently delete data on ${tool.connectorName}. Tick "Allow destructive operations" on this step to confirm you intend that.`,
    );
  }
  return { tool, toolArguments, runtimeRequest, key, step, inputs };
}

const isListed = (connector: string): boolean =>
  connectorToolService.listTools(connector, { includeDisabled: true }).length > 0;

type RunTool = (call: ToolCall, context: StepContext) => Promise<void>;

const RUN: Readonly<Record<ConnectorSource, RunTool>> = {
  async workspace({ tool: { name }, toolArguments, key, step }, context) {
    const tool = findWorkspaceConnectorTool(name);
    if (!tool) throw new NonRetryableError(`"${name}" is not a workspace capability.`);
    assertTextArguments(tool, toolArguments);
    const { runs } = tool;
    if ('stepType' in runs) await runAsStep(runs.stepType, toolArguments, step, context, key);
    else {
      const { workspaceFileOperation } = runs;
      context.bag.results[key] = await executeWorkspaceFileOperation(
        workspaceFileOperation,
        toolArguments,
        context,
      );
    }
  },

  async database(call, context) {
    const { tool, key, step } = call;
    const definition = findDatabaseConnectorTool(tool.name);
    const written = writtenArguments(step.inputs.arguments);
    const given = readForGood(() =>
      definition && written ? databaseArguments(written, definition, context) : call.toolArguments,
    );
    sendOnce(call, context);
    const { signal } = context;
    await publishAnswer(
      runDatabaseTool(tool.connectorId, tool.name, given, { signal }),
      context,
      key,
    );
  },

  async api(call, context) {
    const answer = await ask(call, context);
    if (isRecord(answer) && recordOf(answer.pagination).limitReached === true) {
      tellLeftOut(
        context,
        `${call.tool.connectorName} has more entries than these: the limits of "${call.tool.name}" ended the list.`,
      );
    }
    if (!isRecord(answer) || answer.ok !== false || call.inputs.isOff('failOnHttpError')) return;
    const { connectorName, name } = call.tool;
    const status = Number(answer.status);
    const detail = apiErrorDetail(answer.body);
    const failure = `${connectorName} · ${name} returned HTTP ${status || 'error'}${detail ? `: ${detail}` : '.'}`;
    throw isRefusal(status) ? new NonRetryableError(failure) : new Error(failure);
  },

  async mcp(call, context) {
    const answer = recordOf(await ask(call, context));
    if (answer.isError !== true || call.inputs.isOff('failOnHttpError')) return;
    const { connectorName, name } = call.tool;
    throw new Error(`${connectorName} · ${name} failed: ${textOf(answer)}`.trim());
  },
};

const MAX_FAILURE_LENGTH = 1000;

/** What a tool of an MCP server says in words. */
const textOf = ({ content }: JsonRecord): string =>
  (Array.isArray(content) ? content : [])
    .map((part) => plainText(recordOf(part).text))
    .join('\n')
    .slice(0, MAX_FAILURE_LENGTH);

async function ask(call: ToolCall, context: StepContext): Promise<unknown> {
  const { tool, toolArguments, runtimeRequest, key } = call;
  const { signal, bag } = context;
  sendOnce(call, context);
  const answer = await connectorToolService.runTool(tool, toolArguments, {
    signal,
    ...(runtimeRequest && { runtimeRequest }),
    secrets: secretsOf(context),
  });
  bag.results[key] = answer;
  return answer;
}

/** Unless somebody wants it, an invoice is written once, even if the answer got lost. */
function sendOnce({ tool, step }: ToolCall, context: StepContext): void {
  if (tool.permission !== 'read' && !step.retryCount) context.neverRepeat?.();
}
