/*
 * Merges the command and event declarations of the channel files into two tables and derives
 * runtime lookups and types from them. Commands stay nested by group, while events land in one
 * flat object. `channelsOf` and `channelsOfGroups` reduce the tables to bare channel names, which
 * gives `IPC` and `IPC_EVENTS`; the channel unions and `EventContracts` are computed from the same
 * values, so they follow a change in a channel file by themselves. A new file, however, has to be
 * entered by hand in the imports, the command table, the event table and the `ChannelFile` union.
 */
import * as agent from '#shared/channels/agent';
import * as analytics from '#shared/channels/analytics';
import * as app from '#shared/channels/app';
import * as apps from '#shared/channels/apps';
import * as appsAuthoring from '#shared/channels/apps-authoring';
import * as appsBundles from '#shared/channels/apps-bundles';
import * as appsFields from '#shared/channels/apps-fields';
import * as appsForms from '#shared/channels/apps-forms';
import * as appsTemplates from '#shared/channels/apps-templates';
import * as assistant from '#shared/channels/assistant';
import * as audit from '#shared/channels/audit';
import * as backup from '#shared/channels/backup';
import * as canvas from '#shared/channels/canvas';
import * as clipboard from '#shared/channels/clipboard';
import * as configurationReview from '#shared/channels/configuration-review';
import * as connectors from '#shared/channels/connectors';
import * as costQuality from '#shared/channels/cost-quality';
import * as dashboards from '#shared/channels/dashboards';
import * as dataSources from '#shared/channels/data-sources';
import * as emailTrigger from '#shared/channels/email-trigger';
import * as exports from '#shared/channels/exports';
import * as git from '#shared/channels/git';
import * as humanWork from '#shared/channels/human-work';
import * as integrations from '#shared/channels/integrations';
import * as integrationsCategories from '#shared/channels/integrations-categories';
import * as integrationsConnectors from '#shared/channels/integrations-connectors';
import * as integrationsOauth from '#shared/channels/integrations-oauth';
import * as knowledge from '#shared/channels/knowledge';
import * as lang from '#shared/channels/lang';
import * as logs from '#shared/channels/logs';
import * as marketplace from '#shared/channels/marketplace';
import * as mcp from '#shared/channels/mcp';
import * as mcpPackages from '#shared/channels/mcp-packages';
import * as mcpServer from '#shared/channels/mcp-server';
import * as mentions from '#shared/channels/mentions';
import * as metrics from '#shared/channels/metrics';
import * as ollama from '#shared/channels/ollama';
import * as onboarding from '#shared/channels/onboarding';
import * as policy from '#shared/channels/policy';
import * as project from '#shared/channels/project';
import * as projectGeneration from '#shared/channels/project-generation';
import * as projectIntake from '#shared/channels/project-intake';
import * as projectObservability from '#shared/channels/project-observability';
import * as projectQuality from '#shared/channels/project-quality';
import * as projectSpecs from '#shared/channels/project-specs';
import * as projectToolchain from '#shared/channels/project-toolchain';
import * as provider from '#shared/channels/provider';
import * as quit from '#shared/channels/quit';
import * as scheduler from '#shared/channels/scheduler';
import * as secrets from '#shared/channels/secrets';
import * as session from '#shared/channels/session';
import * as settings from '#shared/channels/settings';
import * as shell from '#shared/channels/shell';
import * as skills from '#shared/channels/skills';
import * as support from '#shared/channels/support';
import * as sync from '#shared/channels/sync';
import * as task from '#shared/channels/task';
import * as taskChat from '#shared/channels/task-chat';
import * as taskExport from '#shared/channels/task-export';
import * as taskFiles from '#shared/channels/task-files';
import * as taskFolders from '#shared/channels/task-folders';
import * as taskRun from '#shared/channels/task-run';
import * as taskSearch from '#shared/channels/task-search';
import * as terminal from '#shared/channels/terminal';
import * as update from '#shared/channels/update';
import * as userData from '#shared/channels/user-data';
import * as webhook from '#shared/channels/webhook';
import * as webhookApprovals from '#shared/channels/webhook-approvals';
import * as webhookRelay from '#shared/channels/webhook-relay';
import * as window from '#shared/channels/window';
import * as workerFleet from '#shared/channels/worker-fleet';
import * as workflow from '#shared/channels/workflow';
import * as workflowApproval from '#shared/channels/workflow-approval';
import * as workflowAuthoring from '#shared/channels/workflow-authoring';
import * as workflowDebug from '#shared/channels/workflow-debug';
import * as workflowPromotion from '#shared/channels/workflow-promotion';
import * as workflowSharing from '#shared/channels/workflow-sharing';

// Every channel between the windows and the main process. Windows call commands, the main process
// answers; the main process publishes events, windows listen. Nothing else passes between them.
// All that is known of a channel stands in its file; here the files are only put together.

export const COMMANDS = {
  app: app.commands,
  support: support.commands,
  analytics: analytics.commands,
  task: {
    ...task.commands,
    ...taskFiles.commands,
    ...taskRun.commands,
    ...taskChat.commands,
    ...taskFolders.commands,
    ...taskExport.commands,
    ...taskSearch.commands,
  },
  terminal: terminal.commands,
  lang: lang.commands,
  git: git.commands,
  workflow: {
    ...workflow.commands,
    ...workflowPromotion.commands,
    ...workflowAuthoring.commands,
    ...workflowDebug.commands,
    ...workflowApproval.commands,
    ...workflowSharing.commands,
  },
  humanWork: humanWork.commands,
  scheduler: scheduler.commands,
  apps: {
    ...apps.commands,
    ...appsForms.commands,
    ...appsTemplates.commands,
    ...appsAuthoring.commands,
    ...appsFields.commands,
    ...appsBundles.commands,
  },
  dataSources: dataSources.commands,
  dashboards: dashboards.commands,
  marketplace: marketplace.commands,
  provider: provider.commands,
  assistant: assistant.commands,
  logs: logs.commands,
  userData: userData.commands,
  sync: sync.commands,
  session: session.commands,
  settings: settings.commands,
  configurationReview: configurationReview.commands,
  workerFleet: workerFleet.commands,
  costQuality: costQuality.commands,
  policy: policy.commands,
  onboarding: onboarding.commands,
  ollama: ollama.commands,
  audit: audit.commands,
  metrics: metrics.commands,
  mentions: mentions.commands,
  connectors: connectors.commands,
  mcp: { ...mcp.commands, ...mcpServer.commands, ...mcpPackages.commands },
  integrations: {
    ...integrations.commands,
    ...integrationsConnectors.commands,
    ...integrationsOauth.commands,
    ...integrationsCategories.commands,
  },
  webhook: { ...webhook.commands, ...webhookRelay.commands, ...webhookApprovals.commands },
  emailTrigger: emailTrigger.commands,
  knowledge: knowledge.commands,
  backup: backup.commands,
  window: window.commands,
  quit: quit.commands,
  clipboard: clipboard.commands,
  exports: exports.commands,
  canvas: canvas.commands,
  shell: shell.commands,
  agent: agent.commands,
  secrets: secrets.commands,
  update: update.commands,
  skills: skills.commands,
  project: {
    ...project.commands,
    ...projectGeneration.commands,
    ...projectSpecs.commands,
    ...projectToolchain.commands,
    ...projectIntake.commands,
    ...projectQuality.commands,
    ...projectObservability.commands,
  },
};

/**
 * Flat, unlike the commands: the group of an event is lost here, so an event key has to be unique
 * across all files and not only within its own. With spreads, a key that occurs twice keeps just
 * the entry of the later file, and the earlier event would drop out of `IPC_EVENTS` and
 * `EventContracts`. While the keys differ, the order of the lines has no effect. A file without
 * events, such as analytics, adds nothing but is listed all the same, so that its first event
 * needs no change here. The table itself stays private to this module; other modules see only what
 * is derived from it.
 */
const EVENTS = {
  ...app.events,
  ...support.events,
  ...analytics.events,
  ...task.events,
  ...taskFiles.events,
  ...taskRun.events,
  ...taskChat.events,
  ...taskFolders.events,
  ...taskExport.events,
  ...taskSearch.events,
  ...terminal.events,
  ...lang.events,
  ...git.events,
  ...workflow.events,
  ...workflowPromotion.events,
  ...workflowAuthoring.events,
  ...workflowDebug.events,
  ...workflowApproval.events,
  ...workflowSharing.events,
  ...humanWork.events,
  ...scheduler.events,
  ...apps.events,
  ...appsForms.events,
  ...appsTemplates.events,
  ...appsAuthoring.events,
  ...appsFields.events,
  ...appsBundles.events,
  ...dataSources.events,
  ...dashboards.events,
  ...marketplace.events,
  ...provider.events,
  ...assistant.events,
  ...logs.events,
  ...userData.events,
  ...sync.events,
  ...session.events,
  ...settings.events,
  ...configurationReview.events,
  ...workerFleet.events,
  ...costQuality.events,
  ...policy.events,
  ...onboarding.events,
  ...ollama.events,
  ...audit.events,
  ...metrics.events,
  ...mentions.events,
  ...connectors.events,
  ...mcp.events,
  ...mcpServer.events,
  ...mcpPackages.events,
  ...integrations.events,
  ...integrationsConnectors.events,
  ...integrationsOauth.events,
  ...integrationsCategories.events,
  ...webhook.events,
  ...webhookRelay.events,
  ...webhookApprovals.events,
  ...emailTrigger.events,
  ...knowledge.events,
  ...backup.events,
  ...window.events,
  ...quit.events,
  ...clipboard.events,
  ...exports.events,
  ...canvas.events,
  ...shell.events,
  ...agent.events,
  ...secrets.events,
  ...update.events,
  ...skills.events,
  ...project.events,
  ...projectGeneration.events,
  ...projectSpecs.events,
  ...projectToolchain.events,
  ...projectIntake.events,
  ...projectQuality.events,
  ...projectObservability.events,
};

/** The types of all files, for the contracts that only the main process loads. */
export type ChannelFile =
  | typeof agent
  | typeof analytics
  | typeof app
  | typeof apps
  | typeof appsAuthoring
  | typeof appsBundles
  | typeof appsFields
  | typeof appsForms
  | typeof appsTemplates
  | typeof assistant
  | typeof audit
  | typeof backup
  | typeof canvas
  | typeof clipboard
  | typeof configurationReview
  | typeof connectors
  | typeof costQuality
  | typeof dashboards
  | typeof dataSources
  | typeof emailTrigger
  | typeof exports
  | typeof git
  | typeof humanWork
  | typeof integrations
  | typeof integrationsCategories
  | typeof integrationsConnectors
  | typeof integrationsOauth
  | typeof knowledge
  | typeof lang
  | typeof logs
  | typeof marketplace
  | typeof mcp
  | typeof mcpPackages
  | typeof mcpServer
  | typeof mentions
  | typeof metrics
  | typeof ollama
  | typeof onboarding
  | typeof policy
  | typeof project
  | typeof projectGeneration
  | typeof projectIntake
  | typeof projectObservability
  | typeof projectQuality
  | typeof projectSpecs
  | typeof projectToolchain
  | typeof provider
  | typeof quit
  | typeof scheduler
  | typeof secrets
  | typeof session
  | typeof settings
  | typeof shell
  | typeof skills
  | typeof support
  | typeof sync
  | typeof task
  | typeof taskChat
  | typeof taskExport
  | typeof taskFiles
  | typeof taskFolders
  | typeof taskRun
  | typeof taskSearch
  | typeof terminal
  | typeof update
  | typeof userData
  | typeof webhook
  | typeof webhookApprovals
  | typeof webhookRelay
  | typeof window
  | typeof workerFleet
  | typeof workflow
  | typeof workflowApproval
  | typeof workflowAuthoring
  | typeof workflowDebug
  | typeof workflowPromotion
  | typeof workflowSharing;

/**
 * The least that the helpers below ask of a table: each entry has a `channel`. Entries may carry
 * more, and the helpers leave that behind.
 */
type Named = Readonly<Record<string, { readonly channel: string }>>;
/**
 * Keeps the keys of a table and puts the type of its channel in place of each entry. Because it
 * looks up `Entries[Key]['channel']` instead of saying `string`, a channel declared with a literal
 * type keeps that literal, and the unions further down depend on this.
 */
type ChannelsOf<Entries extends Named> = {
  readonly [Key in keyof Entries]: Entries[Key]['channel'];
};

/**
 * Turns a table of declarations into a table of names under the same keys: `{ info: { channel:
 * 'app:info' } }` becomes `{ info: 'app:info' }`. The type parameter holds the exact table that
 * was passed; with plain `Named` as the parameter's type, callers would lose the known keys and
 * could ask for any string. An empty table gives an empty object.
 */
function channelsOf<Entries extends Named>(entries: Entries): ChannelsOf<Entries> {
  // The name is read from the entry and not built from the key, so the spelling is decided where
  // the channel is declared.
  const channels = Object.entries(entries).map(([key, { channel }]) => [key, channel]);
  // The pairs are inferred as ordinary arrays and not as tuples, so `Object.fromEntries` returns
  // `any` here. The compiler therefore does not compare the result with `ChannelsOf`; whoever
  // changes the mapping above has to keep the two in step.
  return Object.fromEntries(channels);
}

/**
 * Does the same one level deeper, for tables that are sorted into groups. Files that share a
 * group, such as the ones under `task`, have been merged in `COMMANDS` before they arrive here, so
 * callers find their commands side by side in `IPC.task`.
 */
function channelsOfGroups<Groups extends Readonly<Record<string, Named>>>(
  groups: Groups,
): { readonly [Group in keyof Groups]: ChannelsOf<Groups[Group]> } {
  // The group's key decides only where callers find a name, as in `IPC.task`. Renaming it would
  // leave the channel strings as they are, since `channelsOf` takes them from the entries.
  const channels = Object.entries(groups).map(([group, entries]) => [group, channelsOf(entries)]);
  // Unchecked in the same way as in `channelsOf`: the declared return type is what callers rely
  // on.
  return Object.fromEntries(channels);
}

/** The name of each command's channel: `IPC.task.create` is `task:create`. */
export const IPC = channelsOfGroups(COMMANDS);

/** The name of each event's channel. */
export const IPC_EVENTS = channelsOf(EVENTS);

/**
 * The union of all property types of an object: for `{ a: 'x'; b: 'y' }` it is `'x' | 'y'`, and
 * for an object without properties it is `never`. For a union of objects it reaches only the keys
 * that they all share.
 */
type ValueOf<T> = T[keyof T];

/**
 * The union of all command channels, built in two steps because `IPC` has two levels. The mapped
 * type first replaces each group with the union of its channels, and the index at the end then
 * joins the groups. Applying `ValueOf` twice would not do: the first pass would give a union of
 * group objects, and the second would see only command keys that occur in every group.
 */
export type CommandChannel = {
  [Group in keyof typeof IPC]: ValueOf<(typeof IPC)[Group]>;
}[keyof typeof IPC];
/**
 * One step is enough here, because `IPC_EVENTS` has no groups.
 */
export type EventChannel = ValueOf<typeof IPC_EVENTS>;

/** Each event's contract by its channel. */
export type EventContracts = {
  /**
   * The `as` clause swaps the key for the channel, so the entry for `agentRequest` is found under
   * its channel name while its value stays the whole declaration. This needs literal channel
   * types: if a channel were typed as plain `string`, it would become an index signature that
   * accepts any name.
   */
  readonly [Key in keyof typeof EVENTS as (typeof EVENTS)[Key]['channel']]: (typeof EVENTS)[Key];
};
