/*
 * Turns a step's inputs into one database request, has the data source service carry it out, and
 * publishes the answer in the results bag. The handler factory reads the request first, marks the
 * step as not repeatable when it may write, and only then starts the operation. Failures are
 * sorted on the way: a bad request or a refusal that would recur becomes final, while other errors
 * keep their kind so that the step can be tried again.
 */
import { messageOf, NonRetryableError } from '#shared/errors';
import type { StepType } from '#shared/step-types';
import { sqlTemplateError } from '#shared/steps/database/database-connector';
import { isNothing } from '#shared/templates/value-places';
import { plainText } from '#shared/workflow/json-value';
import type { StepContext } from '#shared/workflow/step-context';

import type { DatabaseToolAnswer } from '../../data-sources/database-connectors';
import { databaseSourceService } from '../../data-sources/database-source-service';
import type { DatabaseOperationRequest } from '../../data-sources/operations/operation';
import {
  columnsFrom,
  filtersFrom,
  recordFrom,
  rowsFrom,
} from '../../data-sources/operations/read-values';
import { readRefusal } from '../../data-sources/sql/read-only-check';
import { readForGood } from '../../step-kit/final-failure';
import { stepOutputKey } from '../../step-kit/result-keys';
import type { StepHandler } from '../../step-kit/step-handler';
import { tellLeftOut } from '../../step-kit/run-turn';
import { StepInputs } from '../../step-kit/step-inputs';
import { databaseSummary } from './database-summary';
import { inputsFor } from './inputs-for';

type Operation = DatabaseOperationRequest['operation'];

/** What another attempt would not change. */
const FINAL =
  /requires|read-only|reads only|unsafe|invalid|unsupported|choose|select|does not exist|doesn't exist|no such|no longer exists|not used|tried to change data/i;

/** The step of one operation on the rows of a database. */
export function databaseHandler(type: StepType, operation: Operation): StepHandler {
  // "insert" becomes "Insert", so the default output key is databaseInsert.
  const name = operation.charAt(0).toUpperCase() + operation.slice(1);
  return {
    type,
    async execute(step, context) {
      const inputs = new StepInputs(step.inputs, context);
      // The SQL is taken from the stored input, with its braces unresolved, so that requestOf can
      // refuse templates in it. Values reach a statement through the parameters.
      const request = readForGood(() => requestOf(operation, inputs, plainText(step.inputs.sql)));
      // A request has sql only when the operation is custom, so insert, update and delete count as
      // writes here. A custom SELECT counts as a read if the check has nothing to refuse.
      const reads = operation === 'fetch' || (request.sql && !readRefusal(request.sql));
      // Unless somebody wants it, a row is added once, even if the answer got lost.
      if (!reads && !step.retryCount) context.neverRepeat?.();
      // The promise is handed on without waiting, so that publishAnswer can catch its failure and
      // sort it.
      const answer = databaseSourceService.operate(request, context.signal);
      await publishAnswer(answer, context, stepOutputKey(step, `database${name}`));
    },
    summary: databaseSummary,
  };
}

function requestOf(
  operation: Operation,
  inputs: StepInputs,
  sql: string,
): DatabaseOperationRequest {
  const connectionId = inputs.text('connectionId');
  if (!connectionId) {
    throw new Error('Select a data source before running this step.');
  }
  const templateError = operation === 'custom' && sqlTemplateError(sql);
  if (templateError) throw new Error(templateError);
  // Text left in the sql input of another operation must not decide how its inputs are read. For a
  // custom "UPDATE ..." it does: inputsFor then treats missing values as it does for an update.
  const written = operation === 'custom' ? sql : '';
  const read = (name: string, label: string) =>
    jsonOf(inputsFor(name, inputs, operation, written), name, label);
  const values = rowsFrom(read('values', 'Database values'), 'Database values');
  // The values may be absent, one row or a list of rows; wrapping and flattening makes a list of
  // all three. For example { note: "" } gives the single cell "".
  const cells = [values ?? []].flat().flatMap((row) => Object.values(row));
  // The length check matters because every() is true for an empty list, and no cells at all is not
  // the same as blank cells.
  const isBlank = cells.length > 0 && cells.every(isNothing);
  // Blank cells are refused only if the input was written with braces, where a wrong name is the
  // likely cause. A row typed blank on purpose passes, and so does a row with one filled cell.
  if (operation === 'insert' && isBlank && inputs.written('values').includes('{{')) {
    throw new Error(
      'Insert requires a value, and all of them are empty: nothing was added. Check the names in the braces.',
    );
  }
  // The key sql is left out unless the operation is custom, and execute relies on that to tell
  // reads from writes.
  return {
    connectionId,
    operation,
    table: inputs.text('table'),
    columns: inputs.writtenList('columns'),
    values,
    filters: filtersFrom(read('filters', 'Database conditions'), 'Database condition'),
    limit: inputs.number('limit'),
    ...(operation === 'custom' && { sql }),
    parameters: recordFrom(read('parameters', 'SQL parameters') ?? {}, 'SQL parameters'),
    allowAllRows: inputs.isOn('allowAllRows'),
    allowSchemaChanges: inputs.isOn('allowSchemaChanges'),
    schemaAction: inputs.choice<'sql' | 'create-table'>(
      'schemaAction',
      ['sql', 'create-table'],
      'sql',
    ),
    schemaColumns: columnsFrom(jsonOf(inputs, 'schemaColumns', 'Table columns')),
    ifNotExists: inputs.isOn('ifNotExists'),
  };
}

/** The value of a JSON input, or undefined when it is empty. */
function jsonOf(inputs: StepInputs, name: string, label: string): unknown {
  // An undefined value can mean an empty input or text that does not parse; whether anything was
  // written tells the two apart.
  const value = inputs.json(name);
  if (value === undefined && inputs.written(name)) {
    throw new Error(`${label} must be valid JSON.`);
  }
  // A JSON null becomes undefined, so callers have one kind of "nothing" to handle.
  return value ?? undefined;
}

/** Publishes the tables of a database, or the rows of an operation and each single fact about them. */
export async function publishAnswer(
  answer: Promise<DatabaseToolAnswer>,
  context: StepContext,
  key: string,
): Promise<void> {
  const { bag, log } = context;
  // The message decides: "no such table" matches FINAL and is wrapped with its cause, while
  // "connection timed out" does not and is thrown on as it came.
  const result = await answer.catch((error: unknown) => {
    const message = messageOf(error);
    throw FINAL.test(message) ? new NonRetryableError(message, { cause: error }) : error;
  });
  // A list of tables has no rows or counts, so it is published under the key alone.
  if ('tables' in result) {
    bag.results[key] = result.tables;
    return;
  }
  // With the key "rows" these become rowsRows, rowsFirst, rowsColumns, rowsCount and rowsAffected.
  // If there are no rows, First is null.
  const { rows, columns, rowCount, affectedRows, truncated, operation } = result;
  // Each is a copy: what stands in the results twice would look like a circle to their readers.
  Object.assign(bag.results, {
    [key]: result,
    [`${key}Rows`]: structuredClone(rows),
    [`${key}First`]: structuredClone(rows[0] ?? null),
    [`${key}Columns`]: [...columns],
    [`${key}Count`]: rowCount,
    [`${key}Affected`]: affectedRows,
  });
  // A truncated answer was filled up to its limit, so rowCount serves as the limit in the message.
  if (truncated) {
    tellLeftOut(
      context,
      `Database ${operation} returned more rows than the ${rowCount}-row limit; published the first ${rowCount}.`,
    );
  }
  log.info(
    `Database ${operation} completed; published results.${key} (${rowCount} rows, ${affectedRows} changed).`,
  );
}
