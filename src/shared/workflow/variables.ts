/*
 * Checks the variables that a workflow defines: how many there are, how large they are as JSON,
 * how they are named and what they hold. The schema first makes sure of an object, then
 * `checkVariables` tests it as a whole and `checkValue` walks down each value whose name is good.
 * Faults go through a `report` callback with their path, so one pass collects them all instead of
 * stopping at the first.
 */
import { z } from 'zod';

import { isRecord, type JsonRecord } from '#shared/workflow/json-value';
import { unsafeVariableKeys } from '#shared/workflow/result-key';

/**
 * The most named variables at the top level; nested fields do not count.
 */
export const WORKFLOW_VARIABLE_MAX_COUNT = 100;
/**
 * Measured in bytes, not characters: "é" counts as 2.
 */
export const WORKFLOW_VARIABLE_MAX_BYTES = 65_536;
/**
 * A variable's own value is level 1, so a text inside 11 lists is at level 12 and just fits.
 */
export const WORKFLOW_VARIABLE_MAX_DEPTH = 12;

/**
 * Names and list positions from the variables down to the fault; an empty path means the whole
 * object.
 */
type Path = (string | number)[];
type Report = (path: Path, message: string) => void;

/** The named constants of a workflow. They are checked as they came, so that no name slips away. */
export const workflowVariablesSchema = z
  .custom<JsonRecord>(isRecord, 'Invalid input: expected an object with the workflow variables')
  .superRefine((variables, context) =>
    checkVariables(variables, (path, message) =>
      context.addIssue({ code: 'custom', path, message }),
    ),
  );

function checkVariables(variables: JsonRecord, report: Report): void {
  const entries = Object.entries(variables);
  if (entries.length > WORKFLOW_VARIABLE_MAX_COUNT) {
    report([], `A workflow supports at most ${WORKFLOW_VARIABLE_MAX_COUNT} variables.`);
  }
  const bytes = jsonBytes(variables);
  if (bytes === undefined) report([], 'Workflow variables must contain only JSON values.');
  // A value that cannot be written has no known size and is refused here too, so it gets both
  // messages.
  if (bytes === undefined || bytes > WORKFLOW_VARIABLE_MAX_BYTES) {
    report([], 'Workflow variables exceed the 64 KB definition limit.');
  }
  for (const [name, value] of entries) {
    // One first character and up to 63 more make the limit of 64. The value under a refused name
    // is not looked at.
    if (/^[A-Za-z_][A-Za-z0-9_]{0,63}$/.test(name) && !unsafeVariableKeys.has(name)) {
      checkValue(value, [name], 1, report);
    } else {
      report(
        [name],
        `Workflow variable "${name}" must be a safe identifier (letters, numbers, and underscores; maximum 64 characters).`,
      );
    }
  }
}

function checkValue(value: unknown, path: Path, depth: number, report: Report): void {
  // Tested before anything else, so the recursion ends even for a list that contains itself.
  if (depth > WORKFLOW_VARIABLE_MAX_DEPTH) {
    report(path, `Workflow variable nesting exceeds ${WORKFLOW_VARIABLE_MAX_DEPTH} levels.`);
  } else if (typeof value === 'number') {
    // JSON would write an infinite number as null without complaint, so the size check does not
    // notice it.
    if (!Number.isFinite(value)) report(path, 'Workflow variable numbers must be finite.');
  } else if (Array.isArray(value)) {
    // Each element gets a new path, so a path already reported does not change as the walk goes
    // on.
    value.forEach((element, index) => checkValue(element, [...path, index], depth + 1, report));
  } else if (isRecord(value)) {
    for (const [key, field] of Object.entries(value)) {
      // Nested keys are freer than variable names: "1x" is fine here, and only the unsafe ones are
      // refused.
      if (unsafeVariableKeys.has(key)) {
        report([...path, key], `Unsafe workflow variable key "${key}" is not allowed.`);
      } else {
        checkValue(field, [...path, key], depth + 1, report);
      }
    }
  } else if (value !== null && typeof value !== 'string' && typeof value !== 'boolean') {
    // Reached by undefined, bigints, functions and the like.
    report(path, 'Workflow variables must contain only JSON values.');
  }
}

/** The size of the compact JSON text in UTF-8, or nothing when the value cannot be written. */
function jsonBytes(value: unknown): number | undefined {
  try {
    // JSON.stringify throws on a bigint and on a value that contains itself; the catch below turns
    // both into undefined.
    return new TextEncoder().encode(JSON.stringify(value)).length;
  } catch {
    return undefined;
  }
}
