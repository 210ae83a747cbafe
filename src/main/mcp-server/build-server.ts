/*
 * Puts together the MCP server that answers a single request. toolCandidates lists apps and
 * workflows with their tool names, and buildServer registers those that are both enabled and
 * exposed in the settings. The tool for looking up a run is added in any case, knowledge search
 * only if the settings allow it. Calls to app and workflow tools go through runTool, which
 * receives the start of the run as a function.
 */
import type { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js';
import { z } from 'zod';

import type { McpToolCandidate } from '#shared/records/own-mcp-server';

import { appService } from '../apps/app-service';
import { appRuns } from '../apps/runs/app-runs';
import { recordAudit } from '../audit/audit';
import { knowledgeService } from '../knowledge/knowledge-service';
import { runParameters } from '../task-commands/run-parameters';
import { taskService } from '../task-commands/task-service';
import { workflowService } from '../workflows/workflow-service';
import {
  appInputShape,
  boundedOutput,
  toolSlug,
  uniqueNames,
  workflowInputShape,
} from './mcp-server-tools';
import { describeRun, runTool, textResult } from './run-tool';
import { serverSettings } from './server-settings';

const IDENTITY = { name: 'orvane', version: '1.0.0' };
const INSTRUCTIONS =
  'Tools that run workflows, apps and knowledge search in the Orvane desktop app on this machine. Runs are governed by Orvane: they may wait for a person to approve.';

/** Everything that could be a tool, apps first. Names depend on all of it, offered or not. */
export function toolCandidates(): McpToolCandidate[] {
  const found = [
    ...appService.list().map((app) => ({ ...app, kind: 'app' as const })),
    ...workflowService.list().map((workflow) => ({ ...workflow, kind: 'workflow' as const })),
  ];
  // Names are worked out over the whole list, disabled entries included. Otherwise exposing or
  // disabling one app could rename the tool of another: two apps called "Sales" are app_sales and
  // app_sales_2 whichever of them is offered.
  const names = uniqueNames(found.map(({ kind, name }) => toolSlug(kind, name)));
  return found.map(({ kind, id, name, enabled }, index) => ({
    kind,
    id,
    name,
    enabled,
    toolName: names[index] ?? '',
  }));
}

/** A server for one request, with the tools that are offered at this moment. */
export async function buildServer(): Promise<McpServer> {
  // The SDK is loaded when a server is first built; the import at the top is for types only and
  // costs nothing at run time.
  const sdk = await import('@modelcontextprotocol/sdk/server/mcp.js');
  const server = new sdk.McpServer(IDENTITY, { instructions: INSTRUCTIONS });
  // The kind is part of the key, so an app and a workflow with the same id are exposed separately.
  // An entry whose app or workflow is gone matches no candidate and has no effect.
  const exposed = new Set(serverSettings.exposed().map(({ kind, id }) => `${kind}:${id}`));
  for (const candidate of toolCandidates()) {
    if (!candidate.enabled || !exposed.has(`${candidate.kind}:${candidate.id}`)) continue;
    if (candidate.kind === 'app') offerApp(server, candidate);
    else offerWorkflow(server, candidate);
  }
  offerRuns(server);
  if (serverSettings.exposeKnowledge()) offerKnowledge(server);
  return server;
}

/** The name that the client gave in this request, if it did. */
const clientOf = ({ server }: McpServer): string =>
  server.getClientVersion()?.name.slice(0, 200) || 'unknown client';

function offerApp(server: McpServer, candidate: McpToolCandidate): void {
  const { id, name, toolName } = candidate;
  // The candidate carries only what a list needs; the description and the form fields come from
  // the app itself. If it cannot be found, no tool is registered.
  const app = appService.get(id);
  if (!app) return;
  server.registerTool(
    toolName,
    {
      title: name,
      description: app.description || `Run the Orvane app "${name}".`,
      inputSchema: appInputShape(app.formFields),
    },
    (values, { signal }) =>
      runTool(candidate, () => appRuns.start({ id, values }), { client: clientOf(server), signal }),
  );
}

function offerWorkflow(server: McpServer, candidate: McpToolCandidate): void {
  const { id, name, toolName } = candidate;
  server.registerTool(
    toolName,
    {
      title: name,
      description: `Run the Orvane workflow "${name}".`,
      inputSchema: workflowInputShape(),
    },
    ({ input, params = {} }, { signal }) => {
      const run = { name: `${name} (via MCP)`, workflowId: id, prompt: input };
      // Nothing is created until runTool calls this, so a call that is turned down there leaves no
      // task behind.
      const start = () => taskService.create({ ...run, input: runParameters(params) }, 'mcp');
      return runTool(candidate, start, { client: clientOf(server), signal });
    },
  );
}

/**
 * Needed because a tool call can end before its run does, for instance when the run waits for an
 * approval. The client then comes back with the run id, possibly in a later request to a newly
 * built server, so ownership is looked up in the settings and not in this server.
 */
function offerRuns(server: McpServer): void {
  server.registerTool(
    'get_run',
    {
      title: 'Get an Orvane run',
      description:
        'The status and, when finished, the output of a run started by one of these tools.',
      inputSchema: { run_id: z.string().min(1).max(100) },
    },
    ({ run_id: id }) =>
      serverSettings.isOwnRun(id)
        ? describeRun(taskService.get(id))
        : textResult('No run with that id was started through this server.', true),
  );
}

/**
 * An id of a foreign run and an id that does not exist get the same answer from get_run; here
 * there is no such distinction to hide, as a search covers whatever is indexed.
 */
function offerKnowledge(server: McpServer): void {
  const tool = 'search_knowledge';
  server.registerTool(
    tool,
    {
      title: 'Search Orvane knowledge',
      description:
        'Search the documents indexed in Orvane on this machine. Returns the best matching passages with their document titles.',
      inputSchema: {
        query: z.string().min(1).max(2000),
        top_k: z.int().min(1).max(10).optional(),
      },
    },
    async ({ query, top_k: count }) => {
      // Without top_k the count is undefined, and the choice is left to the knowledge service.
      const hits = await knowledgeService.retrieve(query, count);
      const newValue = { tool, client: clientOf(server), hits: hits.length };
      // Recorded before the result is looked at, so a search without hits is audited too. The
      // entry holds the number of hits, not the query or the passages.
      recordAudit({ action: 'MCP Server Tool Called', newValue });
      if (hits.length === 0)
        return textResult('Nothing in the Orvane knowledge base matches that.');
      const passages = hits.map(
        ({ title, content }, index) => `[${index + 1}] ${title}\n${content}`,
      );
      // The limit applies to the joined text, so many long passages lose the end of the list
      // first, which holds the last hits.
      return textResult(boundedOutput(passages.join('\n\n')));
    },
  );
}
