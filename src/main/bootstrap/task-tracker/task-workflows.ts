/*
 * Builds the workflows that write to the sheet, as lists of steps whose templates are filled in
 * during the run. Update and delete share three steps that read the row again, join its cells with
 * " | " and compare the text with seenRow from the form. If they match and the row is not the
 * headings, the check requires no field. Otherwise it requires one named by the refusal message,
 * which the input lacks, and the run ends before the writing step. Steps pass values on through
 * results, so their order matters.
 */
import type { WorkflowStep } from '#shared/workflow/definition';

import { ONLY_FAILURES, step, wf, type WrittenWorkflow } from '../../workflows/workflow-builder';
import { TASK_TRACKER_APPS } from '../built-in-ids';
import { SHEET_COLUMNS, SHEET_TAB, SHEETS_CONNECTOR } from './task-sheet';

/**
 * The row number as Sheets counts it, from 1. For row 3, the ranges become Tasks!A3:K3 for reading
 * and Tasks!B3:K3 for writing.
 */
const ROW = '{{ input.params.rowIndex }}';

/** What Google Sheets would take for a formula, a number or a date stays the text that people wrote. */
const freeText = (key: string) => `{{#if input.params.${key}}}'{{ input.params.${key} }}{{/if}}`;
/** Gives an empty text when there is none, and so clears the cell. Without a value, it would stay. */
const choice = (key: string) => `{{#if input.params.${key}}}{{ input.params.${key} }}{{/if}}`;
/**
 * These two words are also what the dashboards filter by and show as badges, so they have to
 * change together.
 */
const ABSENT = '{{#if input.params.absent}}TRUE{{else}}FALSE{{/if}}';

/** Numbers have to arrive as such: as a text, 2.5 is the second of May in some countries. */
const numberOf = (key: string) => ({
  key,
  value: `{{ input.params.${key} }}`,
  defaultValue: '',
});

/**
 * The steps themselves are given a retryCount of 0, since an append or a deletion that is repeated
 * would act on the sheet twice.
 */
const workflow = (
  id: string,
  name: string,
  description: string,
  steps: WorkflowStep[],
): WrittenWorkflow =>
  wf(id, name, description, steps, {
    maxRetries: 1,
    timeoutMinutes: 5,
    notifications: ONLY_FAILURES,
  });

/**
 * Each key becomes a name under results: a mapping with the key progress is read later as
 * results.progress.
 */
const map = (
  id: string,
  order: number,
  name: string,
  mappings: readonly { readonly key: string; readonly value: string; readonly type?: string }[],
): WorkflowStep =>
  step(id, order, name, 'DATA_MAPPING', { mappings }, { retryCount: 0, timeoutSeconds: 30 });

interface SheetCall {
  readonly toolName: string;
  /**
   * Later steps find the response under this name, as in results.currentRow.body.values.
   */
  readonly outputKey: string;
  /**
   * Left out for calls that concern the whole spreadsheet, and then absent from the path
   * parameters too.
   */
  readonly range?: string;
  readonly arguments?: object;
  /**
   * Only the deletion sets this. The other calls keep the 'false' that callSheet fills in.
   */
  readonly confirmDestructive?: 'true';
  /**
   * 120 when left out.
   */
  readonly timeoutSeconds?: number;
}

function callSheet(
  id: string,
  order: number,
  name: string,
  { range, arguments: given = {}, timeoutSeconds = 120, ...inputs }: SheetCall,
): WorkflowStep {
  // The call's own inputs are spread after the defaults, so a given confirmDestructive wins. Path
  // parameters and arguments are turned into JSON text with their templates still inside. The
  // spreadsheet id comes from the workflow's secret, not from the id in the dashboard's widgets.
  return step(
    id,
    order,
    name,
    'MCP_TOOL',
    {
      connectorId: SHEETS_CONNECTOR,
      confirmDestructive: 'false',
      failOnHttpError: 'true',
      ...inputs,
      pathParameters: JSON.stringify({
        spreadsheetId: '{{ secrets.GOOGLE_SHEET_ID }}',
        ...(range && { range }),
      }),
      arguments: JSON.stringify(given),
    },
    { retryCount: 0, timeoutSeconds },
  );
}

/**
 * Somebody may have moved, changed or deleted rows since the dashboard showed them. These steps end
 * the run unless the row is still the one that people saw. They come before anything is written.
 */
const sameRow = (firstOrder: number): WorkflowStep[] => [
  callSheet('step-read-row', firstOrder, 'Read the row again', {
    toolName: 'read-range',
    outputKey: 'currentRow',
    range: `${SHEET_TAB}!A${ROW}:K${ROW}`,
    arguments: { majorDimension: 'ROWS' },
    timeoutSeconds: 60,
  }),
  map('step-compare', firstOrder + 1, 'Compare it with what was shown', [
    {
      key: 'foundRow',
      value: SHEET_COLUMNS.map(
        (_, index) => `{{ results.currentRow.body.values[0][${index}] }}`,
      ).join(' | '),
      type: 'string',
    },
  ]),
  step(
    'step-check',
    firstOrder + 2,
    'Make sure that it is the same task',
    'DATA_VALIDATE',
    {
      source: 'input.params',
      // Row 1 has the headings.
      requiredFields: `{{#if (and (gte input.params.rowIndex 2) (eq results.foundRow input.params.seenRow))}}{{else}}${CHANGED}{{/if}}`,
    },
    { retryCount: 0, timeoutSeconds: 30 },
  ),
];

/** Without commas: they would make several fields of it. */
const CHANGED =
  'the task as it was shown. The sheet has changed since and nothing was written: refresh the Task Tracker dashboard and open the task there again.';

/**
 * The shared check takes orders 1 to 3, so the writing steps start at 4. The ten values have to
 * follow SHEET_COLUMNS from its second entry on, because Sheets places them by position from
 * column B. Column A is left alone and keeps the time at which the task was assigned. Progress and
 * estimated days go through a mapping first, so that they arrive as numbers. Empty fields are sent
 * as empty texts, which clears their cells.
 */
export const updateTaskStatusWorkflow = (): WrittenWorkflow =>
  workflow(
    TASK_TRACKER_APPS.update.workflowId,
    'Update Task Status',
    'Writes the submitted fields to the exact Tasks-tab row the dashboard opened this from.',
    [
      ...sameRow(1),
      map('step-numbers', 4, 'Read the numbers', [numberOf('progress'), numberOf('estimatedDays')]),
      callSheet('step-1-write', 5, 'Write the task row', {
        toolName: 'update-range',
        outputKey: 'statusWrite',
        range: `${SHEET_TAB}!B${ROW}:K${ROW}`,
        arguments: {
          valueInputOption: 'USER_ENTERED',
          body: {
            values: [
              [
                freeText('project'),
                freeText('member'),
                freeText('task'),
                '{{ results.progress }}',
                choice('status'),
                '{{ results.estimatedDays }}',
                choice('due'),
                choice('priority'),
                ABSENT,
                freeText('assignedBy'),
              ],
            ],
          },
        },
      }),
      map('step-2-summary', 6, 'Confirm the update', [
        {
          key: 'summary',
          value:
            '**{{ input.params.task }}** ({{ input.params.member }}) is now **{{ input.params.status }}**, {{ input.params.progress }}%.',
        },
      ]),
    ],
  );

/**
 * Nothing is compared first, since an append touches no existing row. The eleven values have to
 * follow SHEET_COLUMNS from column A on. For the member Bo, the task =1+1, 2.5 days and the
 * priority Normal, the row is the time stamp, an empty project, Bo, =1+1, 0, New, 2.5, an empty
 * date, Normal, FALSE and an empty last cell. The task stays text because of its leading
 * apostrophe. INSERT_ROWS makes room for the row instead of writing over cells below the table.
 */
export const addTaskWorkflow = (): WrittenWorkflow =>
  workflow(
    TASK_TRACKER_APPS.add.workflowId,
    'Add Task',
    "Appends one new row to the Team Status Tracker sheet's Tasks tab, starting as New / 0%.",
    [
      map('step-1-timestamp', 1, 'Stamp when this was assigned', [
        { key: 'assignedAt', value: '{{ now }}' },
        numberOf('estimatedDays'),
      ]),
      callSheet('step-2-append', 2, 'Append the task', {
        toolName: 'append-row',
        outputKey: 'taskWrite',
        range: `${SHEET_TAB}!A:K`,
        arguments: {
          valueInputOption: 'USER_ENTERED',
          insertDataOption: 'INSERT_ROWS',
          body: {
            values: [
              [
                '{{ results.assignedAt }}',
                freeText('project'),
                freeText('member'),
                freeText('task'),
                '0',
                'New',
                '{{ results.estimatedDays }}',
                choice('due'),
                choice('priority'),
                ABSENT,
                freeText('assignedBy'),
              ],
            ],
          },
        },
      }),
      map('step-3-summary', 3, 'Confirm the new task', [
        {
          key: 'summary',
          value:
            '**{{ input.params.task }}** assigned to **{{ input.params.member }}** ({{ input.params.priority }} priority){{#if input.params.absent}}, and marked absent today{{/if}}.',
        },
      ]),
    ],
  );

/**
 * Sheets deletes rows by the numeric id of a tab, not by its title, so the first two steps look up
 * the id of Tasks. The indexes count from 0 and the end is excluded: row 4 becomes startIndex 3
 * and endIndex 4, which is exactly one row. The lookup stands before the shared check, so that the
 * deletion directly follows the comparison and little time is left for the sheet to change between
 * them. The closing message uses the form's values, since the row is gone by then.
 */
export const deleteTaskWorkflow = (): WrittenWorkflow =>
  workflow(
    TASK_TRACKER_APPS.delete.workflowId,
    'Delete Task',
    "Permanently removes one row from the Team Status Tracker sheet's Tasks tab.",
    [
      callSheet('step-1-lookup', 1, "Find the Tasks tab's sheet id", {
        toolName: 'get-spreadsheet',
        outputKey: 'spreadsheetMeta',
        timeoutSeconds: 60,
      }),
      step(
        'step-2-resolve-indexes',
        2,
        'Work out which grid row to remove',
        'DATA_MAPPING',
        {
          mappings: [
            {
              key: 'tasksSheetId',
              value: `{{#each results.spreadsheetMeta.body.sheets}}{{#if (eq this.properties.title '${SHEET_TAB}')}}{{this.properties.sheetId}}{{/if}}{{/each}}`,
              required: true,
            },
            { key: 'startIndex', value: '{{ subtract input.params.rowIndex 1 }}' },
            { key: 'endIndex', value: ROW },
          ],
        },
        { retryCount: 0, timeoutSeconds: 30 },
      ),
      ...sameRow(3),
      callSheet('step-3-delete', 6, 'Delete the row', {
        toolName: 'batch-update',
        outputKey: 'deleteResult',
        confirmDestructive: 'true',
        arguments: {
          body: {
            requests: [
              {
                deleteDimension: {
                  range: {
                    sheetId: '{{ results.tasksSheetId }}',
                    dimension: 'ROWS',
                    startIndex: '{{ results.startIndex }}',
                    endIndex: '{{ results.endIndex }}',
                  },
                },
              },
            ],
          },
        },
      }),
      map('step-4-summary', 7, 'Confirm the deletion', [
        {
          key: 'summary',
          value: '**{{ input.params.task }}** ({{ input.params.member }}) was deleted.',
        },
      ]),
    ],
  );
