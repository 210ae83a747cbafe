import { IPC, IPC_EVENTS, type CommandChannel, type EventChannel } from '#shared/channels';
import { AI_PROVIDER_CHANNELS } from '#shared/commands/ai-commands';

const SECOND = 1000;
const MINUTE = 60 * SECOND;

type Times = ReadonlyMap<CommandChannel, number>;

/** Milliseconds by command; of a command named twice, the later line counts. */
function times(...lines: [milliseconds: number, channels: Iterable<CommandChannel>][]): Times {
  return new Map(lines.flatMap(([time, channels]) => [...channels].map((name) => [name, time])));
}

/** How long a window waits for an answer. Work that outlasts it goes on without the window. */
const CLIENT_TIMEOUTS = times(
  [MINUTE, [IPC.webhook.startTunnel, IPC.task.tree]],
  [2 * MINUTE, [IPC.task.vibeHistory, IPC.task.vibeAgentic, IPC.backup.create, IPC.backup.restore]],
  [
    3 * MINUTE,
    [
      ...AI_PROVIDER_CHANNELS,
      IPC.project.generateCancel,
      IPC.dataSources.designGenerate,
      IPC.dashboards.aiClarify,
      IPC.dashboards.aiRefine,
      IPC.mcp.serverRegenerateToken,
      // The command itself may take two minutes.
      IPC.task.terminalRun,
    ],
  ],
  [4 * MINUTE, [IPC.assistant.chat]],
  [
    5 * MINUTE,
    [
      IPC.dashboards.queryData,
      IPC.knowledge.indexDocument,
      IPC.knowledge.indexPending,
      IPC.knowledge.ingestFiles,
      IPC.knowledge.replaceFile,
    ],
  ],
  [
    10 * MINUTE,
    [
      IPC.provider.classify,
      IPC.dashboards.aiGenerate,
      IPC.git.clone,
      IPC.git.pull,
      IPC.git.push,
      IPC.git.sync,
      IPC.git.fetch,
      IPC.git.snapshot,
      IPC.project.provisionNodeToolchain,
      IPC.mcp.packageInstall,
      IPC.mcp.packageUninstall,
      IPC.userData.clear,
      IPC.dataSources.designApply,
      IPC.skills.draft,
      IPC.sync.setEnabled,
      IPC.sync.resolveConflict,
      IPC.configurationReview.create,
    ],
  ],
  // Builds, downloads, and every dialog that waits for the user.
  [
    30 * MINUTE,
    [
      IPC.project.build,
      IPC.project.intakePrepare,
      IPC.project.refineSpecs,
      IPC.ollama.pullModel,
      IPC.ollama.installRuntime,
      IPC.update.download,
      IPC.task.selectFolder,
      IPC.task.exportOutput,
      IPC.task.exportSnapshot,
      IPC.project.selectFolder,
      IPC.knowledge.selectFiles,
      IPC.backup.selectArchive,
      IPC.apps.exportBundle,
      IPC.apps.importBundle,
      IPC.dashboards.export,
      IPC.dashboards.saveFile,
      IPC.skills.importSkills,
      IPC.skills.exportSkill,
      IPC.integrations.exportConnector,
      IPC.marketplace.install,
      IPC.settings.pickWorkspaceRoot,
      IPC.support.pickAttachments,
      IPC.dataSources.pickFile,
      IPC.dataSources.pickSaveFile,
    ],
  ],
);

export function clientTimeoutFor(channel: CommandChannel): number {
  return CLIENT_TIMEOUTS.get(channel) ?? 30 * SECOND;
}

/**
 * Events that show that a command is still at work: each gives it its whole time again. Those that
 * carry an `operationId` count only for the command that was sent with it.
 */
export const KEEPALIVE_EVENTS: Readonly<Partial<Record<CommandChannel, EventChannel>>> = {
  [IPC.assistant.chat]: IPC_EVENTS.assistantStreamProgress,
  [IPC.project.generate]: IPC_EVENTS.projectGenerationProgress,
  [IPC.knowledge.indexDocument]: IPC_EVENTS.knowledgeIndexProgress,
  [IPC.knowledge.indexPending]: IPC_EVENTS.knowledgeIndexProgress,
  [IPC.knowledge.ingestFiles]: IPC_EVENTS.knowledgeIndexProgress,
  [IPC.knowledge.replaceFile]: IPC_EVENTS.knowledgeIndexProgress,
  [IPC.ollama.installRuntime]: IPC_EVENTS.ollamaRuntimeProgress,
};

/** How long a command may take before the log mentions it. */
const IPC_SLOW_WARNING_MS = 2 * SECOND;
const IPC_SLOW_WARNING_OVERRIDES_MS = times(
  [5 * SECOND, [IPC.metrics.checkConnectivity]],
  [
    15 * SECOND,
    [
      IPC.provider.test,
      IPC.integrations.testEndpoint,
      IPC.webhook.test,
      IPC.emailTrigger.test,
      IPC.webhook.stopTunnel,
    ],
  ],
  [45 * SECOND, [IPC.webhook.startTunnel]],
  [2 * MINUTE, AI_PROVIDER_CHANNELS],
  [
    10 * MINUTE,
    [
      IPC.provider.classify,
      IPC.knowledge.ingestFiles,
      IPC.knowledge.replaceFile,
      IPC.knowledge.indexDocument,
      IPC.knowledge.indexPending,
    ],
  ],
  [20 * MINUTE, [IPC.project.generate]],
);

export function slowWarningThresholdFor(channel: CommandChannel): number {
  return IPC_SLOW_WARNING_OVERRIDES_MS.get(channel) ?? IPC_SLOW_WARNING_MS;
}
