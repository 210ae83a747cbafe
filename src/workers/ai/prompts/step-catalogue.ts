import type { StepType } from '#shared/step-types';

interface CatalogueStep {
  readonly does: string;
  /** An example of its inputs. Null for a step that has branches instead. */
  readonly inputs: Readonly<Record<string, unknown>> | null;
}

/** The steps that a model may build workflows from, in the order in which it reads them. */
const CATALOGUE: Readonly<Partial<Record<StepType | 'CUSTOM', CatalogueStep>>> = {
  AI_PROMPT_ANALYSIS: { does: 'analyse the task prompt', inputs: {} },
  IMPLEMENTATION_PLAN: { does: 'create an engineering or execution plan', inputs: {} },
  TASK_GENERATION: { does: 'turn a plan into implementation tasks', inputs: {} },
  TASK_QUEUE_LOAD: { does: 'load generated tasks into the queue', inputs: {} },
  TASK_EXECUTION: {
    does: 'execute generated implementation tasks',
    inputs: { subTaskTimeoutMs: '300000' },
  },
  AGENTIC_CODING: {
    does: 'single autonomous coding agent',
    inputs: {
      goal: '{{ input.message }}',
      maxIterations: '20',
      approvalMode: 'auto',
      allowedTools: 'all',
      commandPolicy: 'safe',
      protectedPaths: '.env, .env.*, *.pem, *.key, secrets/**, .git/**',
    },
  },
  BUILD_VERIFICATION: {
    does: 'install, lint, test and build in the Orvane Sandbox with automatic repair',
    inputs: {
      buildCommand: '',
      testCommand: '',
      sandboxMode: 'auto|container|native',
      sandboxEngine: 'auto|docker|podman',
      sandboxImage: '',
      sandboxMemory: '',
      sandboxCpus: '',
      env: '',
    },
  },
  BUG_FIXING: { does: 'run an additional AI repair loop', inputs: {} },
  SECURITY_SCAN: {
    does: 'scan the workspace for secrets',
    inputs: { failOnFindings: 'false' },
  },
  REPOSITORY_CLONE: {
    does: 'prepare one or more repositories',
    inputs: {
      sourceMode: 'trigger|configured|variable',
      repositories: [
        {
          url: 'https://example.com/owner/project.git',
          name: 'project',
          branch: 'main',
          primary: true,
        },
      ],
      repositoryListPath: 'input.params.repositories',
      outputKey: 'repositories',
      indexAll: false,
      cloneIntoWorkspaceRoot: 'false',
    },
  },
  GIT_INSPECT: {
    does: 'read repository state without changing it',
    inputs: {
      operation: 'status|log|diff|blame',
      revision: 'HEAD',
      compareTo: '',
      path: '',
      maxEntries: '50',
      maxCharacters: '20000',
      outputKey: 'repositoryInspection',
    },
  },
  GIT_PUSH: {
    does: 'commit and push repository changes',
    inputs: {
      remote: 'origin',
      branch: 'main',
      commitMessage: 'chore: apply Orvane task {{ task.id }}',
      stageAll: 'true',
    },
  },
  GITHUB_PAGES_DEPLOY: {
    does: 'publish static site output to GitHub Pages',
    inputs: {
      remote: 'origin',
      targetBranch: 'gh-pages',
      buildCommand: 'auto',
      publishDir: '',
      customDomain: '',
      clean: 'true',
      noJekyll: 'true',
      commitMessage: 'deploy: publish GitHub Pages for {{ task.id }}',
    },
  },
  PDF_ANALYSIS: {
    does: 'extract PDF text',
    inputs: { pdfPath: 'docs/file.pdf', maxChars: '2000' },
  },
  AI_TRANSFORM: {
    does: 'custom AI processing',
    inputs: {
      prompt: 'Summarize: {{ input.message }}',
      includeContext: 'yes|no',
      attachments: 'auto|none',
      outputKey: 'aiResult',
      outputPath: '',
    },
  },
  KNOWLEDGE_INGEST: {
    does: 'parse local files and folders into private knowledge chunks',
    inputs: {
      paths: 'docs/handbook.pdf\ndocs/policies',
      title: '{{ fileName }}',
      tags: '',
      source: 'file|manual|lesson|url',
      maxFiles: '30',
      maxDepth: '4',
      outputKey: 'knowledgeIngest',
    },
  },
  KNOWLEDGE_QUERY: {
    does: 'retrieve relevant knowledge chunks',
    inputs: {
      query: '{{ input.message }}',
      tags: '',
      source: 'any|file|manual|lesson|url',
      topK: '5',
      outputKey: 'knowledge',
    },
  },
  RAG_GENERATE: {
    does: 'answer using retrieved knowledge context',
    inputs: {
      query: '{{ input.message }}',
      context: '{{ results.knowledgeContext }}',
      tags: '',
      source: 'any',
      topK: '5',
      allowOutsideContext: 'false',
      outputKey: 'ragAnswer',
    },
  },
  DOCUMENT_CLASSIFY: {
    does: 'classify a document, message or e-mail into configured categories',
    inputs: {
      source: '{{ input.files }}\n{{ input.message }}',
      categories:
        'invoice: a bill to pay\ncontract: a signed agreement\ncv: the career of an applicant',
      outputKey: 'documentClass',
    },
  },
  STRUCTURED_EXTRACT: {
    does: 'extract valid JSON from text or attachments using a schema or example',
    inputs: {
      source: '{{ input.files }}\n{{ input.message }}',
      schema: '{"title": "", "summary": "", "items": []}',
      outputKey: 'extractedData',
    },
  },
  DATA_VALIDATE: {
    does: 'verify required fields before downstream actions',
    inputs: {
      source: 'results.extractedData',
      requiredFields: 'title\nsummary',
      failOnInvalid: 'true',
      outputKey: 'validation',
    },
  },
  TABLE_TRANSFORM: {
    does: 'filter, sort, project or limit JSON lists or CSV without AI',
    inputs: {
      source: 'results.extractedData.items',
      filterField: '',
      filterContains: '',
      sortBy: '',
      sortDir: 'asc|desc',
      columns: '',
      limit: '50',
      outputKey: 'table',
    },
  },
  DOCUMENT_COMPARE: {
    does: 'compare two text versions and publish a compact diff summary',
    inputs: {
      before: '{{ input.params.previousText }}',
      after: '{{ input.message }}',
      outputKey: 'documentDiff',
    },
  },
  KNOWLEDGE_CLEANUP: {
    does: 'preview or remove stale knowledge documents by tag, source or age; dry run by default',
    inputs: {
      tags: '',
      source: '',
      olderThanDays: '365',
      dryRun: 'true',
      outputKey: 'knowledgeCleanup',
    },
  },
  AGENT_ROUTER: {
    does: 'classify input into routes',
    inputs: {
      routes: 'support: technical questions\nbilling: invoices and payments',
      source: '{{ input.message }}',
      outputKey: 'route',
    },
  },
  DATA_MAPPING: {
    does: 'publish named values',
    inputs: { mappings: [{ key: 'customer', value: '{{ input.params.customer }}' }] },
  },
  VARIABLE_SET: {
    does: 'set one named result variable',
    inputs: { key: 'status', value: 'ready' },
  },
  HTTP_REQUEST: {
    does: 'call an API',
    inputs: {
      method: 'GET|POST|PUT|PATCH|DELETE',
      url: 'https://api.example.com/items',
      headers: [{ key: 'Authorization', value: 'Bearer {{ secrets.apiKey }}' }],
      params: [{ key: 'q', value: '{{ input.message }}' }],
      body: '',
      responseKey: 'httpResponse',
      failOnNon2xx: 'true',
      retryOn429: '1',
    },
  },
  TEMPLATE_RENDER: {
    does: 'render HTML, Markdown or text',
    inputs: {
      format: 'markdown|html|text',
      outputKey: 'renderedTemplate',
      outputPath: 'reports/output.md',
      template: '# Report\n{{ results.aiResult }}',
    },
  },
  DOCUMENT_EXPORT: {
    does: 'export rendered content',
    inputs: {
      source: '{{ results.renderedTemplate }}',
      sourceFormat: 'markdown|html|text|json',
      exportAs: 'pdf|docx|xlsx|pptx',
      title: 'Report',
      outputPath: 'reports/output.pdf',
    },
  },
  QR_CODE: {
    does: 'generate a QR image',
    inputs: {
      data: 'https://example.com',
      format: 'png|svg',
      size: '400',
      margin: '2',
      outputKey: 'qrCode',
      outputPath: 'qr.png',
    },
  },
  FOREACH: {
    does: 'iterate a list result and render one item per element',
    inputs: {
      source: 'results.items',
      template: '{{ results.__each_index }} - {{ results.__each_item }}',
      outputKey: 'foreachResults',
    },
  },
  LOG_OUTPUT: {
    does: 'write selected outputs to the application logs',
    inputs: { label: 'Checkpoint', keys: 'aiResult,httpResponse', level: 'info|warn|error' },
  },
  DELAY: { does: 'wait before continuing', inputs: { duration: '5', message: 'Waiting' } },
  NOTIFICATION: {
    does: 'in-app, desktop, e-mail or Slack notification',
    inputs: {
      channels: ['toast', 'desktop', 'email', 'slack'],
      title: 'Workflow finished',
      message: '{{ results.aiResult }}',
    },
  },
  EMAIL_SEND: {
    does: 'send e-mail',
    inputs: {
      to: 'person@example.com',
      cc: '',
      bcc: '',
      subject: 'Report',
      bodyFormat: 'text|markdown|html',
      body: '{{ results.renderedTemplate }}',
      attachments: '{{ results.exportedDocument }}',
    },
  },
  CHANNEL_REPLY: {
    does: 'reply to a Telegram or chat trigger',
    inputs: {
      message: '{{ results.replyBody }}',
      attachments: '',
      chatId: '',
      provider: 'telegram',
    },
  },
  HUMAN_APPROVAL: {
    does: 'pause for approval',
    inputs: {
      message: 'Continue with the next step?',
      timeoutMinutes: '5',
      onReject: 'fail|continue',
    },
  },
  CONDITION: { does: 'if/else', inputs: null },
  SWITCH: { does: 'multiple cases', inputs: null },
  CUSTOM: {
    does: 'last resort only when no supported step fits',
    inputs: { note: 'what the step should do' },
  },
};

/** The steps that are shown once more in short, some with fewer inputs. */
const COMPACT: readonly (readonly [
  type: keyof typeof CATALOGUE,
  inputs?: CatalogueStep['inputs'],
])[] = [
  ['AI_PROMPT_ANALYSIS'],
  ['DATA_MAPPING'],
  ['REPOSITORY_CLONE', { repositoryUrl: 'https://example.com/owner/project.git' }],
  ['PDF_ANALYSIS'],
  ['KNOWLEDGE_INGEST', { paths: 'docs', outputKey: 'knowledgeIngest' }],
  ['KNOWLEDGE_QUERY', { query: '{{ input.message }}', topK: '5' }],
  ['RAG_GENERATE', { query: '{{ input.message }}', outputKey: 'ragAnswer' }],
  ['DOCUMENT_CLASSIFY', { source: '{{ input.message }}', categories: 'invoice: a bill to pay' }],
  ['STRUCTURED_EXTRACT', { source: '{{ input.message }}', schema: '{"title": ""}' }],
  ['DATA_VALIDATE', { source: 'results.extractedData', requiredFields: 'title' }],
  ['TABLE_TRANSFORM', { source: 'results.extractedData.items', limit: '50' }],
  ['DOCUMENT_COMPARE'],
  ['KNOWLEDGE_CLEANUP', { olderThanDays: '365', dryRun: 'true' }],
  ['IMPLEMENTATION_PLAN'],
  ['TASK_GENERATION'],
  ['TASK_QUEUE_LOAD'],
  ['TASK_EXECUTION', {}],
  ['BUILD_VERIFICATION', {}],
  ['BUG_FIXING'],
  ['SECURITY_SCAN'],
  ['NOTIFICATION', { channels: ['desktop', 'email', 'slack'], message: 'Done' }],
  ['HTTP_REQUEST', { method: 'GET', url: 'https://api.example.com/items' }],
  ['CONDITION'],
  ['SWITCH'],
];

export const catalogueLines = Object.entries(CATALOGUE).map(([type, { does, inputs }]) =>
  inputs
    ? `${type} - ${does}. inputs: ${JSON.stringify(inputs)}`
    : `${type} - ${does}. Uses branches only; inputs must be {}.`,
);

export const compactLines = COMPACT.map(([type, inputs = CATALOGUE[type]?.inputs]) => {
  const rest = inputs ? `inputs: ${JSON.stringify(inputs)}` : 'Uses "branches" (no inputs).';
  return `- ${type} — ${CATALOGUE[type]?.does}. ${rest}`;
});
