/**
 * Every channel between the windows and the main process. Windows call commands, the main process
 * answers; the main process publishes events, windows listen. Nothing else passes between them.
 */

/** A group of commands. Channels read `group:operation` unless they are spelled out. */
function group<
  const Name extends string,
  const Operation extends string,
  const Spelled extends Partial<Record<Operation, string>> = Record<never, never>,
>(
  name: Name,
  operations: readonly Operation[],
  spelled?: Spelled,
): {
  readonly [Key in Operation]: Key extends keyof Spelled ? Spelled[Key] : `${Name}:${Key}`;
} {
  const channels = operations.map((key) => [key, spelled?.[key] ?? `${name}:${key}`]);
  return Object.fromEntries(channels);
}

export const IPC = {
  /** Information about the running application. */
  app: group('app', ['info']),
  /** Support tickets that the user opens and follows from within the application. */
  support: group('support', [
    'listTickets',
    'createTicket',
    'pickAttachments',
    'attachCapture',
    'openAttachment',
    'getTicket',
    'listMessages',
    'reply',
    'getRating',
    'submitRating',
    'unreadCount',
    'markSeen',
    'getProductReview',
    'submitProductReview',
  ]),
  /** Local usage analytics. */
  analytics: group('analytics', ['track', 'summary']),
  /** Tasks, their runs, workspaces, files and chat coding on a workspace. */
  task: group('task', [
    'create',
    'update',
    'continue',
    'cancel',
    'forceStop',
    'delete',
    'retry',
    'recoveryPlan',
    'get',
    'list',
    'steps',
    'files',
    'output',
    'outputs',
    'openWorkspace',
    'openFileExternal',
    'run',
    'stopRun',
    'runStatus',
    'refine',
    'selectFolder',
    'openProjectCode',
    'recentFolders',
    'removeRecentFolder',
    'clearRecentFolders',
    'exportOutput',
    'exportSnapshot',
    'tree',
    'treeChildren',
    'fileIndex',
    'readFile',
    'writeFile',
    'vibeAgentic',
    'vibeCancel',
    'vibeHistory',
    'vibeSave',
    'vibeClear',
    'vibeMemory',
    'vibeMemoryUpdate',
    'vibeMemoryDelete',
    'search',
    'replaceAll',
    'createDirectory',
    'deleteFile',
    'renameFile',
    'copyEntry',
    'moveEntry',
    'terminalRun',
    'pause',
    'resume',
  ]),
  /** Interactive terminals. */
  terminal: group('terminal', ['create', 'write', 'resize', 'kill']),
  /** Editor language intelligence for script files. */
  lang: group('lang', ['update', 'completions', 'hover', 'definition', 'diagnostics', 'close']),
  /** Git operations on the repositories inside a task workspace. */
  git: group('git', [
    'repositories',
    'status',
    'diff',
    'stage',
    'unstage',
    'commit',
    'snapshot',
    'init',
    'pull',
    'push',
    'sync',
    'fetch',
    'clone',
    'merge',
    'history',
    'stageAll',
    'unstageAll',
    'discard',
    'amend',
    'stash',
    'stashPop',
    'branches',
    'checkoutBranch',
    'createBranch',
  ]),
  /** Workflow definitions, versions, runs, promotion, AI authoring, debugging, approval gates and encrypted peer-to-peer sharing. */
  workflow: group('workflow', [
    'create',
    'duplicate',
    'update',
    'delete',
    'validate',
    'list',
    'get',
    'marketplaceBundle',
    'usage',
    'history',
    'runs',
    'runStats',
    'componentUpgrades',
    'promotionPreview',
    'promotionHistory',
    'promote',
    'mappingPreview',
    'versionSnapshot',
    'restoreVersion',
    'clarify',
    'generate',
    'refine',
    'resetDefault',
    'debugList',
    'debugSave',
    'debugClear',
    'debugPreview',
    'debugHistory',
    'debugCapture',
    'pendingApprovals',
    'approveStep',
    'rejectStep',
    'p2pPublicKey',
    'exportEncrypted',
    'importEncrypted',
  ]),
  /** Human work items raised by workflows. */
  humanWork: group('humanWork', ['list', 'update', 'comment', 'taskEvidence']),
  /** Cron schedules. */
  scheduler: group('scheduler', [
    'create',
    'update',
    'delete',
    'list',
    'enable',
    'disable',
    'runNow',
  ]),
  /** Apps, their forms and templates, categories, runs, bundles and AI authoring, catalog and HTTP fields. */
  apps: group(
    'apps',
    [
      'list',
      'get',
      'update',
      'delete',
      'duplicate',
      'run',
      'runs',
      'runStats',
      'formsList',
      'formsUpdate',
      'formsDelete',
      'formsDuplicate',
      'formsClarify',
      'formsGenerate',
      'formsRefine',
      'templatesList',
      'templatesUpdate',
      'templatesDelete',
      'templatesDuplicate',
      'templatesUsage',
      'templatesClarify',
      'templatesGenerate',
      'templatesRefine',
      'readSwagger',
      'httpRequest',
      'catalogImage',
      'catalogItems',
      'templateCollectionItems',
      'templateCollections',
      'exportBundle',
      'importBundle',
      'marketplaceBundle',
      'appsClarify',
      'appsGenerate',
      'appsRefine',
      'formOptions',
      'categoriesList',
      'categoriesCreate',
      'categoriesUpdate',
      'categoriesDelete',
    ],
    {
      formsList: 'apps:forms:list',
      formsUpdate: 'apps:forms:update',
      formsDelete: 'apps:forms:delete',
      formsDuplicate: 'apps:forms:duplicate',
      formsClarify: 'apps:forms:clarify',
      formsGenerate: 'apps:forms:generate',
      formsRefine: 'apps:forms:refine',
      templatesList: 'apps:templates:list',
      templatesUpdate: 'apps:templates:update',
      templatesDelete: 'apps:templates:delete',
      templatesDuplicate: 'apps:templates:duplicate',
      templatesUsage: 'apps:templates:usage',
      templatesClarify: 'apps:templates:clarify',
      templatesGenerate: 'apps:templates:generate',
      templatesRefine: 'apps:templates:refine',
      readSwagger: 'apps:swagger:read',
      httpRequest: 'apps:http-request',
      catalogImage: 'apps:catalog:image',
      catalogItems: 'apps:catalog:items',
      templateCollectionItems: 'apps:template-collection:items',
      templateCollections: 'apps:template-collections',
      appsClarify: 'apps:app:clarify',
      appsGenerate: 'apps:app:generate',
      appsRefine: 'apps:app:refine',
      formOptions: 'apps:form:options',
      categoriesList: 'apps:categories:list',
      categoriesCreate: 'apps:categories:create',
      categoriesUpdate: 'apps:categories:update',
      categoriesDelete: 'apps:categories:delete',
    },
  ),
  /** Saved connections to outside databases and AI database design. */
  dataSources: group('dataSources', [
    'list',
    'get',
    'upsert',
    'remove',
    'test',
    'query',
    'introspect',
    'pickFile',
    'pickSaveFile',
    'createSqlite',
    'designGenerate',
    'designApply',
  ]),
  /** Dashboards, their live queries, export and AI authoring. */
  dashboards: group('dashboards', [
    'openWindow',
    'installSamples',
    'export',
    'saveFile',
    'list',
    'get',
    'upsert',
    'delete',
    'duplicate',
    'queryData',
    'cancelQuery',
    'discoverSchema',
    'aiClarify',
    'aiGenerate',
    'aiRefine',
  ]),
  /** Browsing, publishing and installing marketplace items. */
  marketplace: group('marketplace', [
    'items',
    'categories',
    'submit',
    'republish',
    'publicationInfo',
    'sourceLockInfo',
    'install',
  ]),
  /** AI agents (providers) and the classification of their models. */
  provider: group('provider', [
    'list',
    'test',
    'activate',
    'update',
    'remove',
    'classify',
    'setModelClassifications',
  ]),
  /** The assistant chat and its sessions. */
  assistant: group(
    'assistant',
    [
      'chat',
      'history',
      'clearHistory',
      'sessionsList',
      'sessionCreate',
      'sessionUpdate',
      'sessionDelete',
      'sessionMessages',
      'sessionAppend',
      'captureScreen',
      'cancel',
    ],
    {
      sessionsList: 'assistant:sessions:list',
      sessionCreate: 'assistant:session:create',
      sessionUpdate: 'assistant:session:update',
      sessionDelete: 'assistant:session:delete',
      sessionMessages: 'assistant:session:messages',
      sessionAppend: 'assistant:session:append',
    },
  ),
  /** Reading, searching and exporting logs and support bundles. */
  logs: group('logs', [
    'get',
    'search',
    'export',
    'openExport',
    'readExport',
    'exportSupportBundle',
  ]),
  /** Clearing the open profile's data by category. */
  userData: group('userData', ['summary', 'clear']),
  /** Keeping the profile's work in step across the user's computers. */
  sync: group('sync', ['status', 'setEnabled', 'syncNow', 'resolveConflict', 'forgetRemote']),
  /** Application settings and the workspace root folder. */
  settings: group('settings', [
    'get',
    'update',
    'pickWorkspaceRoot',
    'workspaceRootInfo',
    'setWorkspaceRoot',
    'restartApp',
  ]),
  /** Configuration reviews. */
  configurationReview: group('configurationReview', [
    'status',
    'policy',
    'create',
    'decide',
    'comment',
  ]),
  /** The worker fleet's pools and workers. */
  workerFleet: group(
    'workerFleet',
    ['status', 'poolUpsert', 'poolRemove', 'workerUpsert', 'workerRemove'],
    {
      poolUpsert: 'workerFleet:pool-upsert',
      poolRemove: 'workerFleet:pool-remove',
      workerUpsert: 'workerFleet:worker-upsert',
      workerRemove: 'workerFleet:worker-remove',
    },
  ),
  /** Cost and quality budgets. */
  costQuality: group('costQuality', ['status', 'updateConfiguration'], {
    updateConfiguration: 'costQuality:update-configuration',
  }),
  /** Governance policy dry runs and decisions. */
  policy: group('policy', ['dryRun', 'decisions']),
  /** First-run onboarding. */
  onboarding: group('onboarding', ['status', 'saveRole', 'complete', 'skip', 'reset']),
  /** The local model runtime, its catalogue and models. */
  ollama: group('ollama', [
    'checkHealth',
    'openDownloadPage',
    'installRuntime',
    'cancelInstall',
    'getCatalog',
    'qualifyModel',
    'cancelQualification',
    'estimateCustomTag',
    'pullModel',
    'cancelPull',
    'deleteModel',
  ]),
  /** The audit trail and its export. */
  audit: group('audit', ['list', 'exportStatus', 'exportConfigure'], {
    exportStatus: 'audit:export-status',
    exportConfigure: 'audit:export-configure',
  }),
  /** Metrics, health, hardware and connectivity. */
  metrics: group('metrics', [
    'clearAgentErrors',
    'dashboard',
    'system',
    'health',
    'hardware',
    'checkConnectivity',
  ]),
  /** Mentions in prompts: the catalogue of things that can be mentioned and the resolution of a mention. */
  mentions: group('mentions', ['catalog', 'resolve']),
  /** The tools of MCP servers and imported APIs offered as one list of connectors, and where each connector is used. */
  connectors: group('connectors', ['list', 'tools', 'usage', 'usages']),
  /** MCP servers, the application's own MCP server, packages, durable tasks and elicitations. */
  mcp: group('mcp', [
    'serverStatus',
    'serverConfigure',
    'serverRegenerateToken',
    'catalogues',
    'packageStatus',
    'packageInstall',
    'packageUninstall',
    'list',
    'upsert',
    'remove',
    'tools',
    'statuses',
    'connect',
    'disconnect',
    'revoke',
    'durableTasks',
    'cancelTask',
    'elicitations',
    'resolveElicitation',
  ]),
  /** API integrations and connector manifests (import, OAuth, tests, review, certification, signing, categories). */
  integrations: group(
    'integrations',
    [
      'list',
      'get',
      'upsert',
      'setCredential',
      'duplicate',
      'remove',
      'importSpec',
      'previewSpec',
      'discoverOAuth',
      'testSpecConnection',
      'testConnectorConnection',
      'draftConnectorFromOpenApi',
      'draftConnectorFromGraphQl',
      'reviewConnector',
      'installConnector',
      'reviewConnectorRegistry',
      'installConnectorRegistry',
      'certifyConnector',
      'connectorKeyStatus',
      'signConnector',
      'exportConnector',
      'testEndpoint',
      'oauthConfigure',
      'oauthStatus',
      'oauthBegin',
      'oauthRevoke',
      'connectorProvenanceList',
      'categoriesList',
      'categoriesCreate',
      'categoriesUpdate',
      'categoriesDelete',
      'categoriesMakeDefault',
      'connectorPublishable',
    ],
    {
      setCredential: 'integrations:set-credential',
      importSpec: 'integrations:import-spec',
      previewSpec: 'integrations:preview-spec',
      discoverOAuth: 'integrations:discover-oauth',
      testSpecConnection: 'integrations:test-spec-connection',
      testConnectorConnection: 'integrations:test-connector-connection',
      draftConnectorFromOpenApi: 'integrations:draft-connector-from-openapi',
      draftConnectorFromGraphQl: 'integrations:draft-connector-from-graphql',
      reviewConnector: 'integrations:review-connector',
      installConnector: 'integrations:install-connector',
      reviewConnectorRegistry: 'integrations:review-connector-registry',
      installConnectorRegistry: 'integrations:install-connector-registry',
      certifyConnector: 'integrations:certify-connector',
      connectorKeyStatus: 'integrations:connector-key-status',
      signConnector: 'integrations:sign-connector',
      exportConnector: 'integrations:export-connector',
      testEndpoint: 'integrations:test-endpoint',
      oauthConfigure: 'integrations:oauth-configure',
      oauthStatus: 'integrations:oauth-status',
      oauthBegin: 'integrations:oauth-begin',
      oauthRevoke: 'integrations:oauth-revoke',
      connectorProvenanceList: 'integrations:connector-provenance-list',
      categoriesList: 'integrations:categories:list',
      categoriesCreate: 'integrations:categories:create',
      categoriesUpdate: 'integrations:categories:update',
      categoriesDelete: 'integrations:categories:delete',
      categoriesMakeDefault: 'integrations:categories:make-default',
      connectorPublishable: 'integrations:connector-publishable',
    },
  ),
  /** Webhook triggers, deliveries, tunnel, relay and remote approvals. */
  webhook: group('webhook', [
    'info',
    'list',
    'create',
    'update',
    'remove',
    'rotate',
    'test',
    'simulate',
    'register',
    'diagnose',
    'disconnect',
    'health',
    'deliveries',
    'retryDelivery',
    'clearDeliveries',
    'configureSecurity',
    'startTunnel',
    'stopTunnel',
    'relayInfo',
    'relayConnect',
    'relayDisconnect',
    'relaySync',
    'remoteApprovalsStatus',
    'remoteApprovalsConfigure',
    'connectorTemplates',
  ]),
  /** E-mail triggers. */
  emailTrigger: group('emailTrigger', ['list', 'create', 'update', 'remove', 'test', 'pollNow']),
  /** Knowledge documents, ingestion, indexing and search. */
  knowledge: group('knowledge', [
    'list',
    'get',
    'add',
    'update',
    'remove',
    'search',
    'selectFiles',
    'replaceFile',
    'ingestFiles',
    'embeddingModels',
    'indexDocument',
    'indexPending',
    'listRetrievable',
    'vectorAvailability',
  ]),
  /** Backups and exported archives. */
  backup: group('backup', [
    'create',
    'restore',
    'list',
    'exportSelected',
    'selectArchive',
    'importArchive',
  ]),
  /** The calling window itself. */
  window: group('window', ['updateIcon', 'updateChrome', 'minimize', 'maximize', 'close']),
  /** The quit confirmation shown in the main window. */
  quit: group('quit', ['acknowledge', 'respond']),
  /** Writing text to the system clipboard. */
  clipboard: group('clipboard', ['write']),
  /** Sandboxed canvas previews. */
  canvas: group('canvas', ['createPreview']),
  /** Operating-system shell integration (context menu, URL scheme, command-line launcher). */
  shell: group('shell', ['register', 'unregister', 'status']),
  /** Approvals and questions raised by agents, approval modes and command checks. */
  agent: group('agent', [
    'approveAction',
    'rejectAction',
    'pendingRequests',
    'answerRequest',
    'setApprovalMode',
    'checkCommand',
    'stats',
  ]),
  /** Stored secrets. */
  secrets: group('secrets', ['list', 'set', 'delete']),
  /** In-app updates. */
  update: group('update', ['check', 'download', 'install', 'state']),
  /** Skills (folders with a skill description file). */
  skills: group(
    'skills',
    [
      'list',
      'detail',
      'create',
      'save',
      'setEnabled',
      'settings',
      'setIncludeClaude',
      'remove',
      'readFile',
      'writeFile',
      'deleteFile',
      'reveal',
      'importSkills',
      'copyTo',
      'exportSkill',
      'draft',
    ],
    { importSkills: 'skills:import', exportSkill: 'skills:export' },
  ),
  /** Projects, specs, builds, intake, quality and observability. */
  project: group('project', [
    'list',
    'get',
    'create',
    'update',
    'remove',
    'build',
    'pause',
    'state',
    'states',
    'buildCapsule',
    'openIde',
    'revealFolder',
    'inspectFolder',
    'selectFolder',
    'defaultRoot',
    'generateClarify',
    'generate',
    'generateCancel',
    'refineSpecs',
    'specs',
    'specCreate',
    'specCheckpointDirection',
    'specCheckpointRestore',
    'toolchainStatus',
    'provisionNodeToolchain',
    'intakeCompile',
    'intakeAutoFix',
    'intakePrepare',
    'intakeWaive',
    'intakeRevokeWaiver',
    'qualityProfile',
    'qualityReview',
    'qualityEvidence',
    'observabilityScopeRuns',
    'observabilityRun',
    'observabilityModelHistory',
  ]),
} as const;

export const IPC_EVENTS = {
  /** A task changed (status, progress, result). */
  taskUpdated: 'event:task-updated',
  /** A step record of a running task changed. */
  stepUpdated: 'event:step-updated',
  /** A schedule fired. */
  scheduleTriggered: 'event:schedule-triggered',
  /** New log entries, sent in batches. */
  logAppended: 'event:log-appended',
  /** The periodic metrics snapshot. */
  metricsUpdated: 'event:metrics-updated',
  /** The periodic health snapshot. */
  healthChanged: 'event:health-changed',
  /** Network reachability changed. */
  networkStatusChanged: 'event:network-status-changed',
  /** The worker fleet's pools or workers changed. */
  workerFleetUpdated: 'event:worker-fleet-updated',
  /** Cost and quality budget state changed. */
  costQualityUpdated: 'event:cost-quality-updated',
  /** The private marketplace changed. */
  privateMarketplaceUpdated: 'event:private-marketplace-updated',
  /** An AI provider is rate limited, with the time until which it waits. */
  providerRateLimited: 'event:provider-rate-limited',
  /** The state of a task workspace's run, with its latest output lines. */
  taskRun: 'event:task-run',
  /** Streamed state of a refine, chat-coding or spec build run. */
  taskRefine: 'event:task-refine',
  /** A spec of a project changed its status or its place in the project. */
  projectSpecUpdated: 'event:project-spec-updated',
  /** A message (title, body and level) for the screens to show as a toast inside the application. */
  notification: 'event:notification',
  /** The number of support tickets that support staff updated and the user has not opened since. */
  supportUnread: 'event:support-unread',
  /** A new approval or question that an agent needs the user to answer. */
  agentRequest: 'event:agent-request',
  /** Progress of a running agent: model output, selected steps, executed commands and their output. */
  agentActivity: 'event:agent-activity',
  /** An approval or question of an agent is no longer open (answered, expired or cancelled). */
  agentRequestResolved: 'event:agent-request-resolved',
  /** The application is restarting into another profile. */
  profileSwitching: 'event:profile-switching',
  /** The governing organization is now known or is a different one. */
  organizationChanged: 'event:organization-changed',
  /** The main window is to show the quit confirmation. */
  quitRequested: 'event:quit-requested',
  /** The quit confirmation is no longer needed and is closed. */
  quitPromptDismissed: 'event:quit-prompt-dismissed',
  /** The AI agents or the model list of one of them changed. */
  providersUpdated: 'event:providers-updated',
  /** A piece of streamed model output during chat coding. */
  vibeStreamChunk: 'event:vibe-stream-chunk',
  /** Sent for each token that an assistant chat call streams; it carries nothing and keeps the client's time-out of "assistant:chat" alive. */
  assistantStreamProgress: 'event:assistant-stream-progress',
  /** A workflow step waits for approval. */
  workflowApprovalRequest: 'event:workflow-approval-request',
  /** A workspace folder is to be shown in the task view. */
  openWorkspace: 'event:open-workspace',
  /** An approval gate of a workflow closed, with its outcome (approved, rejected, timed out or cancelled). */
  workflowApprovalResolved: 'event:workflow-approval-resolved',
  /** A human work item changed. */
  humanWorkUpdated: 'event:human-work-updated',
  /** Output of an interactive terminal. */
  terminalOutput: 'event:terminal-output',
  /** An interactive terminal ended. */
  terminalExit: 'event:terminal-exit',
  /** The in-app update state changed. */
  updateChanged: 'event:update-changed',
  /** The profile sync state changed. */
  syncStatusChanged: 'event:sync-status-changed',
  /** Data of a sync collection arrived from another machine; screens reload their lists. */
  syncApplied: 'event:sync-applied',
  /** The workspace watcher saw files change in a task workspace. */
  workspaceChanged: 'event:workspace-changed',
  /** The set of skills or the content or state of one skill changed. */
  skillsChanged: 'event:skills-changed',
  /** A project or one of its specs, runs or items changed. */
  projectUpdated: 'event:project-updated',
  /** Liveness and current phase of an AI project plan being generated, tagged with its operation; also keeps the client's time-out of "project:generate" alive for that operation. */
  projectGenerationProgress: 'event:project-generation-progress',
  /** The operating system switched between light and dark appearance. */
  themeOsSync: 'event:theme-os-sync',
  /** The screens are to go to the in-app route whose path is the payload. */
  openRoute: 'event:open-route',
  /** Progress of a model pull, carrying the model tag. */
  ollamaPullProgress: 'event:ollama-pull-progress',
  /** The result of measuring a local model's capabilities (after installation or on request). */
  ollamaQualificationChanged: 'event:ollama-qualification-changed',
  /** The local models waiting for capability measurement and the one being measured. */
  ollamaQualificationQueue: 'event:ollama-qualification-queue',
  /** Progress of the local model runtime installation; also keeps the client's time-out of "ollama:installRuntime" alive. */
  ollamaRuntimeProgress: 'event:ollama-runtime-progress',
  /** Progress of importing a knowledge document (splitting into chunks and saving). */
  knowledgeImportProgress: 'event:knowledge-import-progress',
  /** Progress of indexing one document; also keeps the client's time-out of the knowledge import, replace and index calls alive. */
  knowledgeIndexProgress: 'event:knowledge-index-progress',
  /** The status of a long-running task on a remote MCP server changed. */
  mcpDurableTaskUpdated: 'event:mcp-durable-task-updated',
  /** A remote MCP server's request for input from the user appeared or changed. */
  mcpElicitationUpdated: 'event:mcp-elicitation-updated',
} as const;

type ValueOf<T> = T[keyof T];

export type CommandChannel = {
  [Group in keyof typeof IPC]: ValueOf<(typeof IPC)[Group]>;
}[keyof typeof IPC];
export type EventChannel = ValueOf<typeof IPC_EVENTS>;

export const ALL_INVOKE_CHANNELS: readonly CommandChannel[] = Object.values(IPC).flatMap(
  (channels) => Object.values(channels) as CommandChannel[],
);
export const ALL_EVENT_CHANNELS: readonly EventChannel[] = Object.values(IPC_EVENTS);
