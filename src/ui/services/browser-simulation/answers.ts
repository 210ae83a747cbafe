/*
 * Builds the table from which the simulation bridge answers commands, one function for a channel.
 * The sample records are made once, when the table is built, and the functions close over them, so
 * that lists, lookups by id and counts agree with one another. The settings are the one part that
 * a command can change. A channel without an entry is refused by the bridge, so a new screen that
 * needs an answer needs an entry here.
 */
import type { CommandChannel } from '#shared/channels';
import type { AnswerOf } from '#shared/commands/commands';

import { costStatus } from './costs';
import { fleetStatus, simulatedFleet } from './fleet';
import { simulatedIntegration } from './integration';
import { simulatedProviders } from './providers';
import { simulatedSettings } from './settings';
import { simulatedTasks } from './tasks';
import { simulatedSchedule, simulatedWorkflows, summaryOf } from './workflows';

/**
 * The keys are optional, as many commands have no simulation, yet the answer of an entry must have
 * the type that its channel promises. The payload is unknown, so an entry has to cope with
 * whatever arrives.
 */
export type SimulatedAnswers = {
  readonly [Channel in CommandChannel]?: (payload: unknown) => AnswerOf<Channel>;
};

const GIGABYTE = 1024 ** 3;
const none = () => [];

/** What a small office might have in Orvane. All times are counted back from `now`. */
export function simulatedAnswers(now: number): SimulatedAnswers {
  // Counts back in milliseconds: 2 hours are 7,200,000. Zero gives `now` itself, and a negative
  // number gives a time ahead, which the sign-in of the integration uses to end soon.
  const ago = (hours: number) => new Date(now - hours * 3_600_000).toISOString();
  const tasks = simulatedTasks(ago);
  const workflows = simulatedWorkflows(ago);
  const schedules = [simulatedSchedule(ago)];
  const providers = simulatedProviders();
  const fleet = simulatedFleet(ago(0));
  const { integration, signIn } = simulatedIntegration(ago);
  // Replaced by each update and kept as long as this table; a new table starts from the samples
  // again. The merge is shallow, so a patch with `git` replaces that whole object.
  let settings = simulatedSettings();

  // `Object` turns a missing payload into an empty object. Its id is then undefined, which matches
  // no entry, and the answer is null instead of an exception.
  const withId = <Entry extends { readonly id: string }>(entries: readonly Entry[]) => {
    return (payload: unknown) => entries.find(({ id }) => id === Object(payload).id) ?? null;
  };
  // Counts are taken from the samples where there are some: of the three tasks, two are completed
  // and one has failed. Someone who adds a sample need not touch those, but fixed numbers such as
  // `connectorCount` have to be kept in step by hand.
  return {
    'app:info': () => ({
      name: 'Orvane',
      version: '1.0.0',
      build: 'browser',
      commitSha: null,
      buildDate: null,
      isProductionBuild: false,
    }),
    'settings:get': () => settings,
    // So that every theme can be looked at.
    'settings:update': (patch) => (settings = { ...settings, ...Object(patch) }),
    'task:list': () => tasks,
    'task:outcomes': () => ({ tasks, before: 0 }),
    'task:get': withId(tasks),
    'task:steps': none,
    'workflow:list': () => workflows.map(summaryOf),
    'workflow:get': withId(workflows),
    'workflow:pendingApprovals': none,
    'scheduler:list': () => schedules,
    'provider:list': () => providers,
    'workerFleet:status': () => fleetStatus(fleet),
    'costQuality:status': () => costStatus(now),
    'configurationReview:status': () => ({
      policy: { productionReview: 'optional', repositoryPath: '/home/sam/reviews' },
      requests: [],
      canManagePolicy: true,
      canCreate: true,
      canDecide: true,
    }),
    'integrations:list': () => [integration],
    'integrations:oauth-status': () => signIn,
    'metrics:dashboard': () => ({
      activeTasks: 0,
      queuedTasks: 0,
      completedTasks: tasks.filter(({ status }) => status === 'COMPLETED').length,
      failedTasks: tasks.filter(({ status }) => status === 'FAILED').length,
      workflowCount: workflows.length,
      scheduleCount: schedules.length,
      enabledScheduleCount: schedules.filter(({ enabled }) => enabled).length,
      projectCount: 0,
      appCount: 0,
      knowledgeCount: 0,
      connectorCount: 1,
    }),
    'metrics:health': () => ({
      database: 'up',
      scheduler: 'up',
      providers: 'up',
      workers: 'up',
      mcpServers: 'up',
    }),
    'metrics:system': () => ({
      tasksExecuted: tasks.length,
      tasksFailed: tasks.filter(({ status }) => status === 'FAILED').length,
      buildSuccessRate: 0.9,
      averageExecutionTimeMs: 42_000,
      providerUsage: {},
      tokenUsage: { input: 0, output: 0, total: 0, byProvider: {} },
      queueSize: 0,
    }),
    'metrics:hardware': () => ({
      cpuCount: 8,
      totalMemoryBytes: 16 * GIGABYTE,
      freeMemoryBytes: 6 * GIGABYTE,
      gpuVramGb: null,
      disk: { totalBytes: 512 * GIGABYTE, freeBytes: 200 * GIGABYTE, low: false },
    }),
    'onboarding:status': () => ({
      schemaVersion: 1,
      progress: 'completed',
      role: null,
      sampleDataInstalled: false,
      downloadDefaultModelApproved: false,
      updatedAt: null,
      completedAt: null,
    }),
    'agent:stats': () => ({
      providers: [],
      totals: { runs: 0, tokensTotal: 0, errors: 0, rateLimits: 0 },
    }),
    // Screens that also show these would say that something failed.
    'agent:pendingRequests': none,
    'humanWork:list': none,
    'logs:get': none,
    'mcp:elicitations': none,
    'project:list': none,
    'project:states': () => ({}),
    'secrets:list': none,
    'task:recentFolders': none,
    'task:recoveryPlan': () => null,
    'task:workAtRisk': () => ({ files: 0, commits: 0 }),
    'task:runStatus': none,
    'workflow:history': none,
    'workflow:runStats': none,
  };
}
