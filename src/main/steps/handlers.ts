/*
 * Finds the code that carries out a step of a given type. The table maps each type to a function
 * that imports its module, and getStepHandler calls that function and hands out the module's
 * handler export. Nothing is imported until a type is asked for, so starting the application does
 * not load the modules through this table.
 */
import type { StepType } from '#shared/step-types';

import type { StepHandler } from '../step-kit/step-handler';

/** The types that the engine runs itself. */
type ControlStepType = 'CONDITION' | 'SWITCH' | 'ERROR_HANDLER';

/**
 * A module fits the table when it exports its handler under the name "handler"; a default export
 * would not compile.
 */
type Module = () => Promise<{ readonly handler: StepHandler }>;

/** Where the work of each type of step is done. A module loads when the first of its steps runs. */
const HANDLERS: Readonly<Partial<Record<StepType, Module>>> = {
  // The annotation and the satisfies clause at the end do different work. Partial makes a lookup
  // possibly undefined, which forces the check in getStepHandler. The satisfies clause demands an
  // entry for each type outside ControlStepType and rejects one for CONDITION, SWITCH or
  // ERROR_HANDLER. A new step type therefore does not compile until it is added here or there.
  AI_PROMPT_ANALYSIS: () => import('./ai/ai-prompt-analysis'),
  AI_TRANSFORM: () => import('./ai/ai-transform'),
  IMPLEMENTATION_PLAN: () => import('./ai/implementation-plan'),
  TASK_GENERATION: () => import('./ai/task-generation'),
  TASK_QUEUE_LOAD: () => import('./ai/task-queue-load'),
  TASK_EXECUTION: () => import('./ai/task-execution'),
  AGENTIC_CODING: () => import('./ai/agentic-coding'),
  AGENT_ROUTER: () => import('./ai/agent-router'),
  SWARM_ORCHESTRATION: () => import('./ai/swarm-orchestration'),

  BUILD_VERIFICATION: () => import('./build/build-verification'),
  BUG_FIXING: () => import('./build/bug-fixing'),
  SECURITY_SCAN: () => import('./build/security-scan'),

  REPOSITORY_CLONE: () => import('./git/repository-clone'),
  GIT_INSPECT: () => import('./git/git-inspect'),
  GIT_PULL: () => import('./git/git-pull'),
  GIT_BRANCH: () => import('./git/git-branch'),
  GIT_PUSH: () => import('./git/git-push'),
  GIT_PULL_REQUEST: () => import('./git/git-pull-request'),
  GITHUB_PAGES_DEPLOY: () => import('./git/github-pages-deploy'),

  HTTP_REQUEST: () => import('./http/http-request'),

  MCP_TOOL: () => import('./connector/mcp-tool'),

  DATABASE_FETCH: () => import('./database/database-fetch'),
  DATABASE_INSERT: () => import('./database/database-insert'),
  DATABASE_UPDATE: () => import('./database/database-update'),
  DATABASE_DELETE: () => import('./database/database-delete'),
  DATABASE_SQL: () => import('./database/database-sql'),

  PDF_ANALYSIS: () => import('./document/pdf-analysis'),
  DOCUMENT_CLASSIFY: () => import('./document/document-classify'),
  DOCUMENT_COMPARE: () => import('./document/document-compare'),
  TEMPLATE_RENDER: () => import('./document/template-render'),
  DOCUMENT_EXPORT: () => import('./document/document-export'),
  QR_CODE: () => import('./document/qr-code'),

  STRUCTURED_EXTRACT: () => import('./data/structured-extract'),
  DATA_VALIDATE: () => import('./data/data-validate'),
  TABLE_TRANSFORM: () => import('./data/table-transform'),
  DATA_MAPPING: () => import('./data/data-mapping'),
  VARIABLE_SET: () => import('./data/variable-set'),
  MERGE: () => import('./data/merge'),

  KNOWLEDGE_INGEST: () => import('./knowledge/knowledge-ingest'),
  KNOWLEDGE_QUERY: () => import('./knowledge/knowledge-query'),
  RAG_GENERATE: () => import('./knowledge/rag-generate'),
  KNOWLEDGE_CLEANUP: () => import('./knowledge/knowledge-cleanup'),

  FOREACH: () => import('./loop/foreach'),
  LOOP_STEPS: () => import('./loop/loop-steps'),
  SUB_WORKFLOW: () => import('./loop/sub-workflow'),

  HUMAN_APPROVAL: () => import('./control/human-approval'),
  DELAY: () => import('./control/delay'),

  NOTIFICATION: () => import('./message/notification'),
  EMAIL_SEND: () => import('./message/email-send'),
  CHANNEL_REPLY: () => import('./message/channel-reply'),
  LOG_OUTPUT: () => import('./message/log-output'),

  // The type is still part of StepType, so dropping this entry alone would break the satisfies
  // check.
  DESKTOP_ACTION: () => import('./retired/desktop-action'),
} satisfies Record<Exclude<StepType, ControlStepType>, Module>;

export async function getStepHandler(type: StepType): Promise<StepHandler> {
  // Undefined for a type of ControlStepType: asking for CONDITION ends in the error below and
  // imports nothing.
  const load = HANDLERS[type];
  if (!load) throw new Error(`No handler registered for step type: ${type}`);
  // The runtime keeps a module once it has loaded, so later calls get the same handler object.
  // State at the top of a handler's module is therefore shared by the steps of its type.
  return (await load()).handler;
}
