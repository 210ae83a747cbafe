import { IPC, type CommandChannel } from '#shared/channels';

/** Commands that answer only after an AI model has. */
export const AI_PROVIDER_CHANNELS: ReadonlySet<CommandChannel> = new Set([
  IPC.assistant.chat,
  IPC.task.refine,
  IPC.workflow.clarify,
  IPC.workflow.generate,
  IPC.workflow.refine,
  IPC.project.generateClarify,
  IPC.project.generate,
  IPC.project.refineSpecs,
  IPC.apps.formsClarify,
  IPC.apps.formsGenerate,
  IPC.apps.formsRefine,
  IPC.apps.templatesClarify,
  IPC.apps.templatesGenerate,
  IPC.apps.templatesRefine,
  IPC.apps.appsClarify,
  IPC.apps.appsGenerate,
  IPC.apps.appsRefine,
]);

/** Commands that are refused until an AI agent is configured. */
export const AI_REQUIRED_CHANNELS: ReadonlySet<CommandChannel> = new Set([
  ...AI_PROVIDER_CHANNELS,
  IPC.task.vibeAgentic,
  IPC.project.build,
  IPC.skills.draft,
  IPC.dataSources.designGenerate,
  IPC.dashboards.aiClarify,
  IPC.dashboards.aiGenerate,
  IPC.dashboards.aiRefine,
]);
