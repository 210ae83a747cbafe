/*
 * Turns the step's data into rows, reshapes them and writes them with their count under the step's
 * output key. The order of the work decides the outcome: the cap on rows comes first, then the
 * filter, the sort, the limit and the choice of columns. As columns are chosen last, a filter or a
 * sort may use a field that the result does not show.
 */
import { lookupPath } from '#shared/expressions/lookup-path';

import { stepOutputKey } from '../../step-kit/result-keys';
import { tellLeftOut } from '../../step-kit/run-turn';
import type { StepHandler } from '../../step-kit/step-handler';
import { StepInputs } from '../../step-kit/step-inputs';
import { givenData } from './given-data';
import { cellText, sortRows, tableFromValue } from './table-rows';

const MOST_ROWS = 10_000;

/** Filters, sorts and shortens a table. */
export const handler: StepHandler = {
  type: 'TABLE_TRANSFORM',
  async execute(step, context) {
    const { bag, log } = context;
    const inputs = new StepInputs(step.inputs, context);
    const all = tableFromValue(givenData(inputs));
    if (all.length > MOST_ROWS) {
      tellLeftOut(
        context,
        `Table Transform received ${all.length} rows; limiting to ${MOST_ROWS}.`,
      );
    }
    let rows = all.slice(0, MOST_ROWS);

    const field = inputs.text('filterField');
    const wanted = inputs.text('filterContains').toLowerCase();
    // The filter needs both its inputs. With only one filled, no row is dropped here, and the
    // blank one is handed to assertLeftEmpty.
    if (field && !wanted) inputs.assertLeftEmpty('filterContains', 'Contains');
    if (wanted && !field) inputs.assertLeftEmpty('filterField', 'Keep rows whose column');
    if (field && wanted) {
      rows = rows.filter((row) => cellText(row, field).toLowerCase().includes(wanted));
    }
    const sortBy = inputs.text('sortBy');
    if (sortBy) rows = sortRows(rows, sortBy, inputs.choice('sortDir', ['asc', 'desc'], 'asc'));
    const limit = inputs.number('limit');
    // Fractions are cut off and at least one row is asked for: 2.9 keeps two rows, and 0 keeps
    // one.
    if (limit !== undefined) rows = rows.slice(0, Math.max(1, Math.trunc(limit)));
    const columns = inputs.list('columns');
    if (columns.length > 0) {
      // The path as written becomes the field's name: "a.b" gives { 'a.b': 'Open' }. Null fills
      // the gaps, so all rows have the same fields.
      rows = rows.map((row) =>
        Object.fromEntries(columns.map((column) => [column, lookupPath(row, column) ?? null])),
      );
    }

    const key = stepOutputKey(step, 'table');
    bag.results[key] = rows;
    bag.results[`${key}Count`] = rows.length;
    log.info(`Table Transform wrote ${rows.length} row(s) to results.${key}.`);
  },
  summary: (settings) => ({
    source: settings.shown(['source', 'data'], 'results.extractedData'),
    columns: settings.shown('columns', 'all'),
    sortBy: settings.shown('sortBy', 'none'),
    limit: settings.stored('limit', 'all'),
    outputKey: settings.key('outputKey', 'table'),
  }),
};
