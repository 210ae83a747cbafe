/*
 * Builds the flat lists of command and event channels out of `IPC` and `IPC_EVENTS`, once, when
 * the module loads. Both lists pass through `inOrder`, which sorts the channels named in `ORDER`
 * among the places that they hold already and leaves the others where they stand. `ORDER` decides
 * on places alone: a name in it that no group has adds nothing, and a channel missing from it is
 * still listed. Its names are plain strings cut out of a text, so a misspelt one raises no error
 * and its channel merely keeps the place it had.
 */
import { IPC, IPC_EVENTS, type CommandChannel, type EventChannel } from '#shared/channels';

/**
 * The order in which pages see the events, and the commands of groups that have several files. A
 * channel that is not named here keeps the place that its file gives it.
 */
const ORDER = `
  task:create task:update task:continue task:cancel task:forceStop task:delete task:retry
  task:recoveryPlan task:get task:list task:steps task:files task:output task:outputs
  task:openWorkspace task:openFileExternal task:run task:stopRun task:runStatus task:refine
  task:selectFolder task:openProjectCode task:recentFolders task:removeRecentFolder
  task:clearRecentFolders task:exportOutput task:exportSnapshot task:tree task:treeChildren
  task:fileIndex task:readFile task:writeFile task:vibeAgentic task:vibeCancel task:vibeHistory
  task:vibeSave task:vibeClear task:vibeMemory task:vibeMemoryUpdate task:vibeMemoryDelete
  task:search task:replaceAll task:createDirectory task:deleteFile task:renameFile task:copyEntry
  task:moveEntry task:terminalRun task:pause task:resume

  workflow:create workflow:duplicate workflow:update workflow:delete workflow:validate
  workflow:list workflow:get workflow:marketplaceBundle workflow:usage workflow:history
  workflow:runs workflow:runStats workflow:componentUpgrades workflow:promotionPreview
  workflow:promotionHistory workflow:promote workflow:mappingPreview workflow:versionSnapshot
  workflow:restoreVersion workflow:clarify workflow:generate workflow:refine workflow:resetDefault
  workflow:debugList workflow:debugSave workflow:debugClear workflow:debugPreview
  workflow:debugHistory workflow:debugCapture workflow:pendingApprovals workflow:approveStep
  workflow:rejectStep workflow:p2pPublicKey workflow:exportEncrypted workflow:importEncrypted

  apps:list apps:get apps:update apps:delete apps:duplicate apps:run apps:runs apps:runStats
  apps:forms:list apps:forms:update apps:forms:delete apps:forms:duplicate apps:forms:clarify
  apps:forms:generate apps:forms:refine apps:templates:list apps:templates:update
  apps:templates:delete apps:templates:duplicate apps:templates:usage apps:templates:clarify
  apps:templates:generate apps:templates:refine apps:swagger:read apps:http-request
  apps:catalog:image apps:catalog:items apps:template-collection:items apps:template-collections
  apps:exportBundle apps:importBundle apps:marketplaceBundle apps:app:clarify apps:app:generate
  apps:app:refine apps:form:options apps:categories:list apps:categories:create
  apps:categories:update apps:categories:delete

  mcp:serverStatus mcp:serverConfigure mcp:serverRegenerateToken mcp:catalogues mcp:packageStatus
  mcp:packageInstall mcp:packageUninstall mcp:list mcp:upsert mcp:remove mcp:tools mcp:statuses
  mcp:connect mcp:disconnect mcp:revoke mcp:durableTasks mcp:cancelTask mcp:elicitations
  mcp:resolveElicitation

  integrations:list integrations:get integrations:upsert integrations:set-credential
  integrations:duplicate integrations:remove integrations:import-spec integrations:preview-spec
  integrations:discover-oauth integrations:test-spec-connection
  integrations:test-connector-connection integrations:draft-connector-from-openapi
  integrations:draft-connector-from-graphql integrations:review-connector
  integrations:install-connector integrations:review-connector-registry
  integrations:install-connector-registry integrations:certify-connector
  integrations:connector-key-status integrations:sign-connector integrations:export-connector
  integrations:test-endpoint integrations:oauth-configure integrations:oauth-status
  integrations:oauth-begin integrations:oauth-revoke integrations:connector-provenance-list
  integrations:categories:list integrations:categories:create integrations:categories:update
  integrations:categories:delete integrations:categories:make-default
  integrations:connector-publishable

  webhook:info webhook:list webhook:create webhook:update webhook:remove webhook:rotate
  webhook:test webhook:simulate webhook:register webhook:diagnose webhook:disconnect
  webhook:health webhook:deliveries webhook:retryDelivery webhook:clearDeliveries
  webhook:configureSecurity webhook:startTunnel webhook:stopTunnel webhook:relayInfo
  webhook:relayConnect webhook:relayDisconnect webhook:relaySync webhook:remoteApprovalsStatus
  webhook:remoteApprovalsConfigure webhook:connectorTemplates

  project:list project:get project:create project:update project:remove project:build
  project:pause project:state project:states project:buildCapsule project:openIde
  project:revealFolder project:inspectFolder project:selectFolder project:defaultRoot
  project:generateClarify project:generate project:generateCancel project:refineSpecs
  project:specs project:specCreate project:specCheckpointDirection project:specCheckpointRestore
  project:toolchainStatus project:provisionNodeToolchain project:intakeCompile
  project:intakeAutoFix project:intakePrepare project:intakeWaive project:intakeRevokeWaiver
  project:qualityProfile project:qualityReview project:qualityEvidence
  project:observabilityScopeRuns project:observabilityRun project:observabilityModelHistory

  event:task-updated event:step-updated event:schedule-triggered event:log-appended
  event:metrics-updated event:health-changed event:network-status-changed
  event:worker-fleet-updated event:cost-quality-updated event:private-marketplace-updated
  event:provider-rate-limited event:task-run event:task-refine event:project-spec-updated
  event:notification event:support-unread event:agent-request event:agent-activity
  event:agent-request-resolved event:profile-switching event:organization-changed
  event:quit-requested event:quit-prompt-dismissed event:providers-updated event:vibe-stream-chunk
  event:assistant-stream-progress event:workflow-approval-request event:open-workspace
  event:workflow-approval-resolved event:human-work-updated event:terminal-output
  event:terminal-exit event:update-changed event:sync-status-changed event:sync-applied
  event:workspace-changed event:skills-changed event:project-updated
  event:project-generation-progress event:theme-os-sync event:open-route
  event:ollama-pull-progress event:ollama-qualification-changed event:ollama-qualification-queue
  event:ollama-runtime-progress event:knowledge-import-progress event:knowledge-index-progress
  event:mcp-durable-task-updated event:mcp-elicitation-updated
`
  .trim()
  .split(/\s+/);

/** Lets the channels that have a fixed order change places among themselves. */
function inOrder<Channel extends string>(channels: readonly Channel[]): readonly Channel[] {
  // Gives -1 for a channel that `ORDER` does not name, and both steps below take that as the sign
  // to leave it alone. If a name stood in `ORDER` twice, the first place would count.
  const place = (channel: Channel) => ORDER.indexOf(channel);
  // Channels without a fixed place have to go before the sort, since their -1 would put them ahead
  // of all others. `values()` turns the sorted list into an iterator, which remembers how far it
  // has been read, so that each free place below takes the next channel from it.
  const ordered = channels
    .filter((channel) => place(channel) >= 0)
    .toSorted((one, other) => place(one) - place(other))
    .values();
  // With `ORDER` beginning task:create, task:update, the list [task:update, x, task:create]
  // becomes [task:create, x, task:update]: x stays second and the other two change places.
  // `next()` is called once for each channel that passed the filter, so the iterator does not run
  // out and `?? channel` only satisfies the type. The two tests of `place` must stay exact
  // opposites; otherwise channels would be lost or listed twice.
  return channels.map((channel) =>
    place(channel) < 0 ? channel : (ordered.next().value ?? channel),
  );
}

/**
 * `IPC` holds groups of channels, so they are flattened by one level first, in the order in which
 * the groups and their members are declared. The sort then runs across all groups at once. A place
 * is not tied to a group: if `IPC` listed its groups in another order than `ORDER` does, named
 * channels of one group would move into places of another.
 */
export const ALL_INVOKE_CHANNELS: readonly CommandChannel[] = inOrder(
  Object.values(IPC).flatMap((channels): CommandChannel[] => Object.values(channels)),
);
/**
 * `IPC_EVENTS` is one flat group and needs no flattening. Events and commands share `ORDER` but
 * are sorted in separate calls, so only the order of the events among themselves matters here, not
 * that their block comes last.
 */
export const ALL_EVENT_CHANNELS: readonly EventChannel[] = inOrder(Object.values(IPC_EVENTS));
