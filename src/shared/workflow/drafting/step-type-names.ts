import { STEP_TYPES, type StepType } from '#shared/step-types';
import { isOneOf, textOf } from '#shared/workflow/drafting/loose-values';

/** How models write the types of steps: in capitals, without anything between the words. */
const SPELLINGS: Readonly<Partial<Record<StepType, readonly string[]>>> = {
  AI_PROMPT_ANALYSIS: ['AIPROMPTANALYSIS', 'ANALYSEREQUIREMENT', 'ANALYZEREQUIREMENT'],
  HTTP_REQUEST: ['HTTP', 'HTTPREQUEST', 'APIREQUEST', 'RESTCALL'],
  DATABASE_FETCH: ['DATABASEFETCH', 'FETCHDATABASE'],
  DATABASE_INSERT: ['DATABASEINSERT', 'INSERTDATABASE'],
  DATABASE_UPDATE: ['DATABASEUPDATE', 'UPDATEDATABASE'],
  DATABASE_DELETE: ['DATABASEDELETE', 'DELETEDATABASE'],
  DATABASE_SQL: ['DATABASESQL', 'CUSTOMSQL', 'CREATETABLE'],
  AGENTIC_CODING: ['AGENTICCODE', 'AGENTICCODING', 'CODEAGENT'],
  SWARM_ORCHESTRATION: [
    'SWARM',
    'SWARMMODE',
    'MULTIAGENT',
    'MULTIAGENTORCHESTRATION',
    'ORCHESTRATEAGENTS',
  ],
  BUILD_VERIFICATION: ['BUILD', 'VERIFYBUILD', 'BUILDVERIFICATION'],
  GIT_PUSH: ['GITPUSH', 'COMMITANDPUSH', 'PUSHREPOSITORY'],
  GIT_INSPECT: ['GITINSPECT', 'INSPECTREPOSITORY', 'GITSTATUS'],
  GITHUB_PAGES_DEPLOY: [
    'GITHUBPAGES',
    'GITHUBPAGESDEPLOY',
    'PUBLISHGITHUBPAGES',
    'DEPLOYGITHUBPAGES',
    'PUBLISHSTATIC',
  ],
  REPOSITORY_CLONE: ['CLONEREPOSITORY', 'REPOSITORYCLONE', 'PREPAREREPOSITORY'],
  NOTIFICATION: ['SENDNOTIFICATION', 'NOTIFY'],
  TEMPLATE_RENDER: ['RENDERTEMPLATE', 'TEMPLATE'],
  DATA_MAPPING: ['DATA/MAPPING', 'DATAMAPPING'],
  VARIABLE_SET: ['SETVARIABLE', 'VARIABLESET'],
  FOREACH: ['FOREACH'],
  HUMAN_APPROVAL: [
    'APPROVAL',
    'HUMANAPPROVAL',
    'APPROVE',
    'REVIEWGATE',
    'GATE',
    'HUMANREVIEW',
    'MANUALAPPROVAL',
  ],
  AI_TRANSFORM: ['AITRANSFORM', 'TRANSFORM', 'AISTEP', 'CUSTOM'],
  KNOWLEDGE_INGEST: ['KNOWLEDGEINGEST', 'INGESTKNOWLEDGE', 'INGESTDOCUMENT', 'DOCUMENTINGEST'],
  KNOWLEDGE_QUERY: ['KNOWLEDGEQUERY', 'QUERYKNOWLEDGE', 'SEMANTICQUERY'],
  RAG_GENERATE: ['RAG', 'RAGANSWER', 'RAGGENERATE', 'AUGMENTEDGENERATION'],
  DOCUMENT_CLASSIFY: [
    'CLASSIFYDOCUMENT',
    'DOCUMENTCLASSIFY',
    'DOCUMENTCLASSIFIER',
    'CLASSIFYEMAIL',
  ],
  STRUCTURED_EXTRACT: ['EXTRACTJSON', 'STRUCTUREDEXTRACT', 'EXTRACTFIELDS', 'DATAEXTRACT'],
  DATA_VALIDATE: ['VALIDATEDATA', 'DATAVALIDATE'],
  TABLE_TRANSFORM: ['TRANSFORMTABLE', 'TABLETRANSFORM'],
  DOCUMENT_COMPARE: ['COMPAREDOCUMENT', 'DOCUMENTCOMPARE', 'COMPARETEXT'],
  KNOWLEDGE_CLEANUP: ['CLEANKNOWLEDGE', 'KNOWLEDGECLEANUP'],
  PDF_ANALYSIS: ['PDFANALYSIS', 'ANALYSPDF', 'EXTRACTPDF'],
  DOCUMENT_EXPORT: ['DOCUMENTEXPORT', 'EXPORTDOCUMENT', 'EXPORT'],
  DELAY: ['WAIT', 'SLEEP', 'PAUSE'],
  CHANNEL_REPLY: ['CHANNELREPLY', 'REPLY', 'CHATREPLY'],
};

const STEP_TYPE_ALIASES: ReadonlyMap<string, StepType> = new Map(
  STEP_TYPES.flatMap((type) =>
    (SPELLINGS[type] ?? []).map((spelling): [string, StepType] => [spelling, type]),
  ),
);

/** The type that a model meant. What nobody knows becomes a step that only maps data. */
export function normalizeStepType(value: unknown): StepType {
  const name = textOf(value).trim().toUpperCase();
  if (isOneOf(STEP_TYPES, name)) return name;
  return STEP_TYPE_ALIASES.get(name.replace(/[^A-Z0-9/]/g, '')) ?? 'DATA_MAPPING';
}

/** What a generated step is called when the model gave it no name. */
export const STEP_LABELS: Readonly<Partial<Record<StepType, string>>> = {
  AI_PROMPT_ANALYSIS: 'Analyse Requirement',
  DATA_MAPPING: 'Map Data',
  REPOSITORY_CLONE: 'Clone Repository',
  PDF_ANALYSIS: 'Analyse PDF',
  IMPLEMENTATION_PLAN: 'Create Plan',
  TASK_GENERATION: 'Generate Tasks',
  TASK_QUEUE_LOAD: 'Load Task Queue',
  TASK_EXECUTION: 'Execute Tasks',
  BUILD_VERIFICATION: 'Verify Build',
  BUG_FIXING: 'Fix Bugs',
  SECURITY_SCAN: 'Security Scan',
  NOTIFICATION: 'Notify',
  HTTP_REQUEST: 'HTTP Request',
  DATABASE_FETCH: 'Fetch Database Rows',
  DATABASE_INSERT: 'Insert Database Records',
  DATABASE_UPDATE: 'Update Database Records',
  DATABASE_DELETE: 'Delete Database Records',
  DATABASE_SQL: 'Custom Database SQL',
  TEMPLATE_RENDER: 'Render Template',
  AGENTIC_CODING: 'Agentic Coding',
  SWARM_ORCHESTRATION: 'Swarm Mode',
  DOCUMENT_EXPORT: 'Export Document',
  AI_TRANSFORM: 'AI Step',
  STRUCTURED_EXTRACT: 'Extract JSON',
  DATA_VALIDATE: 'Validate Data',
  TABLE_TRANSFORM: 'Transform Table',
  DOCUMENT_COMPARE: 'Compare Text',
  KNOWLEDGE_CLEANUP: 'Clean Knowledge',
  QR_CODE: 'QR Code',
  EMAIL_SEND: 'Send Email',
  CHANNEL_REPLY: 'Reply to Chat',
  LOG_OUTPUT: 'Log Output',
  GIT_PUSH: 'Commit and Push',
  GIT_INSPECT: 'Inspect Repository',
  GITHUB_PAGES_DEPLOY: 'Publish GitHub Pages',
  DELAY: 'Wait',
  AGENT_ROUTER: 'AI Router',
  VARIABLE_SET: 'Set Variable',
  FOREACH: 'For Each',
  HUMAN_APPROVAL: 'Human Approval',
  CONDITION: 'Condition',
  SWITCH: 'Switch',
  KNOWLEDGE_INGEST: 'Ingest Knowledge',
  KNOWLEDGE_QUERY: 'Query Knowledge',
  RAG_GENERATE: 'RAG Answer',
  DOCUMENT_CLASSIFY: 'Classify Document',
};
