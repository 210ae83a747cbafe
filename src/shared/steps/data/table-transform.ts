/*
 * States what the TABLE_TRANSFORM step takes, gives and looks like, for an operation on lists or
 * CSV that needs no AI. The `facts` object is plain data except for its default inputs, which are
 * worked out from the inputs a step already has. The form reuses the shared `source` field and
 * changes only its help text.
 */
import { dataSourceField } from '#shared/steps/data/source-fields';
import { resultKeyField } from '#shared/steps/editor-fields';
import { isUnset, option, rules, whole } from '#shared/steps/input-rules';
import { byOutputKey } from '#shared/steps/result-key-rules';
import type { StepFacts } from '#shared/steps/step-facts';

/**
 * The outputs `table` and `tableCount` correspond to the base key and the `Count` suffix given to
 * `byOutputKey`, so a new output needs a change in both places. Inputs are text, which is why
 * `limit` appears as `'50'` although its check asks for a whole number with the bounds 1 and
 * 10,000. The labels of `sortDir` pair with its options by position: `asc` is shown as "Smallest
 * first".
 */
export const facts: StepFacts = {
  contract: {
    type: 'TABLE_TRANSFORM',
    title: 'Table Transform',
    category: 'data',
    description: 'Filters, sorts, projects, and paginates arrays/tables.',
    inputs: { source: 'results.extractedData.items', outputKey: 'table' },
    requiredInputs: [],
    outputs: [
      { key: 'table', type: 'array', description: 'Transformed data table array' },
      { key: 'tableCount', type: 'number', description: 'Row count of transformed table' },
    ],
  },
  destructive: false,
  taskStatus: 'EXECUTING',
  safeToTry: true,
  draftName: 'Transform Table',
  spellings: ['TRANSFORMTABLE', 'TABLETRANSFORM'],
  namesItsResult: true,
  resultKeys: byOutputKey('table', 'Count'),
  validate: rules('Table transform', option('sortDir', 'asc', 'desc'), whole('limit', 1, 10_000)),
  bareReferences: ['source', 'data'],
  readsExtractedData: true,
  // A function, because the default source depends on what was given. A step may bring its list
  // under `data` instead, and adding a `source` as well would leave it with two. With `data` set,
  // the spread of `false` adds nothing and the result is just `sortDir` and `outputKey`; with
  // `data` unset, `source` points to the extracted data.
  defaultInputs: (given) => ({
    ...(isUnset(given.data) && { source: 'results.extractedData' }),
    sortDir: 'asc',
    outputKey: 'table',
  }),
  forModels: {
    does: 'filter, sort, project or limit JSON lists or CSV without AI',
    inputs: {
      source: 'results.extractedData.items',
      filterField: '',
      filterContains: '',
      sortBy: '',
      sortDir: 'asc|desc',
      columns: '',
      limit: '50',
      outputKey: 'table',
    },
    briefInputs: { source: 'results.extractedData.items', limit: '50' },
  },
  editor: {
    group: 'data',
    description: 'Filters, sorts and shortens a list or a table.',
    icon: 'table',
    alsoFoundAs: 'filter, sort, csv, excel, spreadsheet, rows',
    inputs: [
      { ...dataSourceField, help: 'A list that an earlier step has found, or CSV text.' },
      {
        key: 'filterField',
        label: 'Keep rows whose column',
        kind: 'text',
        placeholder: 'status',
      },
      { key: 'filterContains', label: 'Contains', kind: 'text', placeholder: 'open' },
      { key: 'sortBy', label: 'Sort by column', kind: 'text', placeholder: 'date' },
      {
        key: 'sortDir',
        label: 'Order',
        kind: 'select',
        options: ['asc', 'desc'],
        optionLabels: ['Smallest first', 'Largest first'],
      },
      {
        key: 'columns',
        label: 'Columns to keep',
        kind: 'text',
        placeholder: 'name, date, total',
        help: 'Leave blank to keep all.',
      },
      { key: 'limit', label: 'Most rows', kind: 'text', placeholder: '50' },
      resultKeyField('table'),
    ],
  },
};
