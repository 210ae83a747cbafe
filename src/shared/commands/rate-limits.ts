import { IPC, type CommandChannel } from '#shared/channels';

/** The most calls in any 60 seconds, of all windows together. Other commands have no limit. */
export const RATE_LIMITS: Readonly<Partial<Record<CommandChannel, number>>> = {
  [IPC.task.create]: 30,
  [IPC.task.refine]: 20,
  [IPC.dataSources.test]: 20,
  [IPC.dataSources.query]: 60,
  [IPC.dataSources.introspect]: 20,
  [IPC.integrations.draftConnectorFromOpenApi]: 20,
  [IPC.integrations.draftConnectorFromGraphQl]: 20,
  [IPC.project.build]: 30,
  [IPC.project.intakePrepare]: 30,
  [IPC.project.generateClarify]: 20,
  [IPC.project.generate]: 10,
  [IPC.assistant.chat]: 60,
  [IPC.workflow.clarify]: 20,
  [IPC.workflow.generate]: 10,
  [IPC.workflow.refine]: 10,
  [IPC.workflow.debugPreview]: 120,
  [IPC.workflow.debugCapture]: 60,
  [IPC.apps.formsClarify]: 20,
  [IPC.apps.formsGenerate]: 10,
  [IPC.apps.formsRefine]: 10,
  [IPC.apps.templatesClarify]: 20,
  [IPC.apps.templatesGenerate]: 10,
  [IPC.apps.templatesRefine]: 10,
  [IPC.apps.appsClarify]: 20,
  [IPC.apps.appsGenerate]: 10,
  [IPC.apps.appsRefine]: 10,
  [IPC.logs.exportSupportBundle]: 6,
  [IPC.support.createTicket]: 10,
  [IPC.ollama.pullModel]: 5,
  [IPC.ollama.installRuntime]: 3,
};

/** Downloads that fail give their place back, so that the user can try again at once. */
export const REFUNDABLE_RATE_LIMITS: ReadonlySet<CommandChannel> = new Set([
  IPC.ollama.installRuntime,
  IPC.ollama.pullModel,
]);
