import { answers, commandGroup, eventGroup, takes } from '#shared/commands/declare';
import { idSchema } from '#shared/commands/inputs/record-id';
import { z } from '#shared/commands/schema-language';
import type { Task } from '#shared/records/task';
import type {
  WorkflowRunStats,
  WorkflowSummary,
  WorkflowUsage,
  WorkflowVersion,
} from '#shared/records/workflow';
import type { WorkflowComponentUpgrade } from '#shared/workflow/component-upgrade';
import type { WorkflowDefinition } from '#shared/workflow/definition';
import type { WorkflowCheck } from '#shared/workflow/workflow-schema';

export const events = eventGroup({});

/** Workflow definitions, their versions and their runs. */
export const commands = commandGroup('workflow', {
  create: {},
  duplicate: {},
  update: {},
  delete: {},
  validate: {},
  list: {},
  get: {},
  marketplaceBundle: {},
  usage: {},
  history: {},
  runs: {},
  runStats: {},
  componentUpgrades: {},
  versionSnapshot: {},
  restoreVersion: {},
  resetDefault: {},
});

/** The service checks the definition, and says all that is wrong with it. */
const definitionSchema = () => z.object({ workflow: z.unknown().optional() });

const versionSchema = () => z.object({ id: z.string(), versionId: z.string() });

export const contracts = () => ({
  create: takes(definitionSchema).answers<WorkflowDefinition>(),
  duplicate: takes(idSchema).answers<WorkflowDefinition>(),
  update: takes(() => definitionSchema().extend({ id: z.string() })).answers<WorkflowDefinition>(),
  delete: takes(idSchema).answers<{ readonly id: string }>(),
  validate: takes(definitionSchema).answers<WorkflowCheck>(),
  /** Last changed first. */
  list: answers<readonly WorkflowSummary[]>(),
  /** Null also for a stored definition that cannot be read. */
  get: takes(idSchema).answers<WorkflowDefinition | null>(),
  /** The workflow with all that it needs, as the marketplace keeps it. */
  marketplaceBundle: takes(idSchema).answers<string>(),
  usage: takes(idSchema).answers<WorkflowUsage>(),
  /** The last saved states of the definition, newest first. */
  history: takes(idSchema).answers<readonly WorkflowVersion[]>(),
  /** The tasks that ran it, newest first; 100 unless `limit` says otherwise. */
  runs: takes(() => idSchema().extend({ limit: z.int().min(1).max(500).optional() })).answers<
    readonly Task[]
  >(),
  runStats: answers<readonly WorkflowRunStats[]>(),
  /** One entry for each step that calls another workflow. */
  componentUpgrades: takes(definitionSchema).answers<readonly WorkflowComponentUpgrade[]>(),
  versionSnapshot: takes(versionSchema).answers<WorkflowDefinition>(),
  restoreVersion: takes(versionSchema).answers<WorkflowDefinition>(),
  resetDefault: answers<WorkflowDefinition>(),
});
