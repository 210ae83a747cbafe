import { answers, MINUTE, commandGroup, eventGroup, takes } from '#shared/commands/declare';
import { draftRequestSchema, modelChoice } from '#shared/commands/inputs/draft-request';
import { z } from '#shared/commands/schema-language';
import type {
  DashboardDefinition,
  WidgetDataSource,
  WidgetQuery,
} from '#shared/dashboards/definition';
import type { SchemaField } from '#shared/dashboards/query-calls';
import type { WidgetQueryResult } from '#shared/dashboards/query-result';
import type { Dashboard, DashboardSummary, SampleInstallation } from '#shared/records/dashboard';
import type { ClarifyQuestion } from '#shared/workflow/drafting/clarify-questions';

export const events = eventGroup({});

/** Dashboards, their live queries, export and AI authoring. */
export const commands = commandGroup('dashboards', {
  openWindow: {},
  installSamples: { timeLimit: 3 * MINUTE },
  export: { timeLimit: 30 * MINUTE },
  saveFile: { timeLimit: 30 * MINUTE },
  list: {},
  get: {},
  upsert: {},
  delete: {},
  duplicate: {},
  queryData: { timeLimit: 5 * MINUTE },
  cancelQuery: {},
  discoverSchema: { timeLimit: 2 * MINUTE },
  allowSource: {},
  aiClarify: { needs: 'agent', timeLimit: 3 * MINUTE },
  aiGenerate: { needs: 'agent', timeLimit: 10 * MINUTE },
  aiRefine: { needs: 'agent', timeLimit: 3 * MINUTE },
});

const identitySchema = () => z.object({ id: z.string().min(1) });

/** What is in it is brought into order by whoever reads it. */
const objectSchema = <Value extends object>() =>
  z.custom<Value>(
    (value) => typeof value === 'object' && value !== null && !Array.isArray(value),
    'Expected an object',
  );

/** What a file is called, without its ending. */
const fileNameSchema = () => z.string().min(1).max(200);

/** The stored dashboard that a source belongs to: one from the marketplace may not do everything. */
const dashboardIdSchema = () => z.string().min(1).max(240);

const requestIdSchema = () => z.string().min(1).max(100);

export const contracts = () => ({
  openWindow: takes(() =>
    z.object({
      id: z.string().min(1).max(200),
      /** Of the address, such as "region=EU". */
      query: z
        .string()
        .max(4000)
        .regex(/^[^#]*$/)
        .optional(),
    }),
  ).answers<{ readonly opened: true }>(),
  /** Stores all samples, in place of those that are there and that nobody has changed. */
  installSamples: answers<SampleInstallation>(),
  /**
   * Saves the page of the window that asks as a picture or a PDF, at its full size in CSS pixels. The
   * page must keep still meanwhile. Null when the user cancels.
   */
  export: takes(() =>
    z.object({
      name: fileNameSchema(),
      format: z.enum(['pdf', 'png']),
      width: z.number().int().min(320).max(8000),
      height: z
        .number()
        .int()
        .min(200)
        .max(19_000, 'This dashboard is too long for one page. Collapse some of its sections.'),
    }),
  ).answers<{ readonly path: string } | null>(),
  /** Saves the data of a widget. Null when the user cancels. */
  saveFile: takes(() =>
    z.object({
      name: fileNameSchema(),
      extension: z.enum(['csv', 'json']),
      content: z.string().max(50_000_000),
    }),
  ).answers<{ readonly path: string } | null>(),
  /** Last changed first. */
  list: takes(() =>
    z.object({
      /** "All" means every category. */
      category: z.string().optional(),
      /** Looked for in names and descriptions. */
      search: z.string().optional(),
      includeTemplates: z.boolean().optional(),
    }),
  ).answers<readonly DashboardSummary[]>(),
  get: takes(identitySchema).answers<Dashboard | null>(),
  /** Stores a definition and answers it as it was stored. */
  upsert: takes(() =>
    z.object({
      id: z.string().optional(),
      name: z.string().min(1),
      category: z.string().optional(),
      definition: objectSchema<Partial<DashboardDefinition>>(),
      isTemplate: z.boolean().optional(),
      enabled: z.boolean().optional(),
    }),
  ).answers<DashboardDefinition>(),
  /** Answers whether there was such a dashboard. */
  delete: takes(identitySchema).answers<boolean>(),
  duplicate: takes(() =>
    z.object({ id: z.string().min(1), newName: z.string().optional() }),
  ).answers<DashboardDefinition>(),
  /**
   * The data of one widget. A query ends when its window no longer waits, when it is cancelled by its
   * request id, and when the window asks again under the same id.
   */
  queryData: takes(() =>
    z.object({
      dataSource: objectSchema<Partial<WidgetDataSource>>(),
      query: objectSchema<Partial<WidgetQuery>>(),
      widgetType: z.string(),
      /** The values of the dashboard's filters, by their keys. */
      globalFilterValues: z.record(z.string(), z.unknown()).optional(),
      requestId: requestIdSchema().optional(),
      dashboardId: dashboardIdSchema().optional(),
    }),
  ).answers<WidgetQueryResult>(),
  cancelQuery: takes(() => z.object({ requestId: requestIdSchema() })).answers<{
    readonly cancelled: boolean;
  }>(),
  discoverSchema: takes(() =>
    z.object({
      dataSource: objectSchema<Partial<WidgetDataSource>>(),
      dashboardId: dashboardIdSchema().optional(),
    }),
  ).answers<{ readonly fields: readonly SchemaField[] }>(),
  /** Lets the widgets of a dashboard from the marketplace use a source that they have to ask for. */
  allowSource: takes(() =>
    z.object({
      dashboardId: dashboardIdSchema(),
      dataSource: objectSchema<Partial<WidgetDataSource>>(),
    }),
  ).answers<void>(),
  /** None when the description says all, or when no model could be asked. */
  aiClarify: takes(() => z.object({ prompt: z.string().min(1), ...modelChoice() })).answers<{
    readonly questions: readonly ClarifyQuestion[];
  }>(),
  /** Writes a new dashboard, which is not stored. */
  aiGenerate: takes(() =>
    draftRequestSchema().extend({
      /** By the ids of the questions. */
      answers: z.record(z.string(), z.string()).optional(),
      data: z
        .object({
          mode: z.enum(['orvane', 'new-database', 'existing']),
          connectionId: z.string().max(200).optional(),
        })
        .optional(),
    }),
  ).answers<DashboardDefinition>(),
  /** Changes a dashboard as an editor holds it. Nothing is stored. */
  aiRefine: takes(() =>
    z.object({
      dashboard: objectSchema<Partial<DashboardDefinition>>(),
      instruction: z.string().min(1).max(50_000, 'An agent takes 50,000 characters at once.'),
      ...modelChoice(),
    }),
  ).answers<DashboardDefinition>(),
});
