import type { StepType } from '#shared/step-types';
import { agentRouterStep } from '#shared/steps/ai/agent-router';
import { agenticCodingStep } from '#shared/steps/ai/agentic-coding';
import { aiPromptAnalysisStep } from '#shared/steps/ai/ai-prompt-analysis';
import { aiTransformStep } from '#shared/steps/ai/ai-transform';
import { implementationPlanStep } from '#shared/steps/ai/implementation-plan';
import { swarmOrchestrationStep } from '#shared/steps/ai/swarm-orchestration';
import { taskExecutionStep } from '#shared/steps/ai/task-execution';
import { taskGenerationStep } from '#shared/steps/ai/task-generation';
import { taskQueueLoadStep } from '#shared/steps/ai/task-queue-load';
import { bugFixingStep } from '#shared/steps/build/bug-fixing';
import { buildVerificationStep } from '#shared/steps/build/build-verification';
import { securityScanStep } from '#shared/steps/build/security-scan';
import { mcpToolStep } from '#shared/steps/connector/mcp-tool';
import { conditionStep } from '#shared/steps/control/condition';
import { delayStep } from '#shared/steps/control/delay';
import { errorHandlerStep } from '#shared/steps/control/error-handler';
import { humanApprovalStep } from '#shared/steps/control/human-approval';
import { switchStep } from '#shared/steps/control/switch';
import { dataMappingStep } from '#shared/steps/data/data-mapping';
import { dataValidateStep } from '#shared/steps/data/data-validate';
import { mergeStep } from '#shared/steps/data/merge';
import { structuredExtractStep } from '#shared/steps/data/structured-extract';
import { tableTransformStep } from '#shared/steps/data/table-transform';
import { variableSetStep } from '#shared/steps/data/variable-set';
import { databaseDeleteStep } from '#shared/steps/database/database-delete';
import { databaseFetchStep } from '#shared/steps/database/database-fetch';
import { databaseInsertStep } from '#shared/steps/database/database-insert';
import { databaseSqlStep } from '#shared/steps/database/database-sql';
import { databaseUpdateStep } from '#shared/steps/database/database-update';
import { documentClassifyStep } from '#shared/steps/document/document-classify';
import { documentCompareStep } from '#shared/steps/document/document-compare';
import { documentExportStep } from '#shared/steps/document/document-export';
import { pdfAnalysisStep } from '#shared/steps/document/pdf-analysis';
import { qrCodeStep } from '#shared/steps/document/qr-code';
import { templateRenderStep } from '#shared/steps/document/template-render';
import { gitBranchStep } from '#shared/steps/git/git-branch';
import { gitInspectStep } from '#shared/steps/git/git-inspect';
import { gitPullStep } from '#shared/steps/git/git-pull';
import { gitPullRequestStep } from '#shared/steps/git/git-pull-request';
import { gitPushStep } from '#shared/steps/git/git-push';
import { githubPagesDeployStep } from '#shared/steps/git/github-pages-deploy';
import { repositoryCloneStep } from '#shared/steps/git/repository-clone';
import { httpRequestStep } from '#shared/steps/http/http-request';
import { knowledgeCleanupStep } from '#shared/steps/knowledge/knowledge-cleanup';
import { knowledgeIngestStep } from '#shared/steps/knowledge/knowledge-ingest';
import { knowledgeQueryStep } from '#shared/steps/knowledge/knowledge-query';
import { ragGenerateStep } from '#shared/steps/knowledge/rag-generate';
import { foreachStep } from '#shared/steps/loop/foreach';
import { loopStepsStep } from '#shared/steps/loop/loop-steps';
import { subWorkflowStep } from '#shared/steps/loop/sub-workflow';
import { channelReplyStep } from '#shared/steps/message/channel-reply';
import { emailSendStep } from '#shared/steps/message/email-send';
import { logOutputStep } from '#shared/steps/message/log-output';
import { notificationStep } from '#shared/steps/message/notification';
import { desktopActionStep } from '#shared/steps/retired/desktop-action';
import type { StepFacts } from '#shared/steps/step-facts';

/** Every type of step, in the order in which models read about them. */
export const STEPS: Readonly<Record<StepType, StepFacts>> = {
  AI_PROMPT_ANALYSIS: aiPromptAnalysisStep,
  AI_TRANSFORM: aiTransformStep,
  IMPLEMENTATION_PLAN: implementationPlanStep,
  TASK_GENERATION: taskGenerationStep,
  TASK_QUEUE_LOAD: taskQueueLoadStep,
  TASK_EXECUTION: taskExecutionStep,
  AGENTIC_CODING: agenticCodingStep,
  BUILD_VERIFICATION: buildVerificationStep,
  BUG_FIXING: bugFixingStep,
  SECURITY_SCAN: securityScanStep,
  REPOSITORY_CLONE: repositoryCloneStep,
  GIT_INSPECT: gitInspectStep,
  GIT_PULL: gitPullStep,
  GIT_BRANCH: gitBranchStep,
  GIT_PUSH: gitPushStep,
  GIT_PULL_REQUEST: gitPullRequestStep,
  GITHUB_PAGES_DEPLOY: githubPagesDeployStep,
  HTTP_REQUEST: httpRequestStep,
  MCP_TOOL: mcpToolStep,
  DATABASE_FETCH: databaseFetchStep,
  DATABASE_INSERT: databaseInsertStep,
  DATABASE_UPDATE: databaseUpdateStep,
  DATABASE_DELETE: databaseDeleteStep,
  DATABASE_SQL: databaseSqlStep,
  PDF_ANALYSIS: pdfAnalysisStep,
  DOCUMENT_CLASSIFY: documentClassifyStep,
  STRUCTURED_EXTRACT: structuredExtractStep,
  DATA_VALIDATE: dataValidateStep,
  TABLE_TRANSFORM: tableTransformStep,
  DOCUMENT_COMPARE: documentCompareStep,
  DATA_MAPPING: dataMappingStep,
  VARIABLE_SET: variableSetStep,
  TEMPLATE_RENDER: templateRenderStep,
  DOCUMENT_EXPORT: documentExportStep,
  QR_CODE: qrCodeStep,
  KNOWLEDGE_INGEST: knowledgeIngestStep,
  KNOWLEDGE_QUERY: knowledgeQueryStep,
  RAG_GENERATE: ragGenerateStep,
  KNOWLEDGE_CLEANUP: knowledgeCleanupStep,
  AGENT_ROUTER: agentRouterStep,
  SWARM_ORCHESTRATION: swarmOrchestrationStep,
  FOREACH: foreachStep,
  LOOP_STEPS: loopStepsStep,
  HUMAN_APPROVAL: humanApprovalStep,
  SUB_WORKFLOW: subWorkflowStep,
  CONDITION: conditionStep,
  SWITCH: switchStep,
  ERROR_HANDLER: errorHandlerStep,
  MERGE: mergeStep,
  NOTIFICATION: notificationStep,
  EMAIL_SEND: emailSendStep,
  CHANNEL_REPLY: channelReplyStep,
  LOG_OUTPUT: logOutputStep,
  DELAY: delayStep,
  DESKTOP_ACTION: desktopActionStep,
};
