/*
 * Turns the short description of a database operation into full step facts. The contract, the
 * result keys and the input check are the same for each operation, so they are made here, and the
 * remaining facts pass through unchanged. The check itself distinguishes the operations by step
 * type.
 */
import type { StepType } from '#shared/step-types';
import { DATABASE_SUFFIXES } from '#shared/steps/database/database-connector';
import { byOutputKey } from '#shared/steps/result-key-rules';
import type { StepFacts, StepReach } from '#shared/steps/step-facts';
import type { WorkflowStep } from '#shared/workflow/definition';
import { parseJson } from '#shared/workflow/json-value';
import {
  type StepInputIssue,
  stepIssue,
  stringInput,
  templateReference,
} from '#shared/workflow/step-inputs';

/**
 * What an operation has to supply: the step facts without the three parts that are built here,
 * plus the four values they are built from. `StepReach` is taken out and added back whole, because
 * `Omit` would flatten it into one plain object type.
 */
type DatabaseOperation = Omit<StepFacts, 'contract' | 'resultKeys' | 'validate' | keyof StepReach> &
  StepReach & {
    readonly type: StepType;
    readonly title: string;
    readonly description: string;
    readonly resultKey: string;
  };

/** The five operations on a database connection take and give the same. */
export function databaseStep(operation: DatabaseOperation): StepFacts {
  const { type, title, description, resultKey: key, ...facts } = operation;
  // For the key `databaseFetch` the outputs are `databaseFetch`, `databaseFetchRows`,
  // `databaseFetchFirst` and so on. The suffixes are written out in the contract but come from
  // `DATABASE_SUFFIXES` in `resultKeys`, so both need the same change.
  return {
    contract: {
      type,
      title,
      category: 'data',
      description,
      inputs: { connectionId: '', table: '', outputKey: key },
      requiredInputs: ['connectionId'],
      outputs: [
        {
          key,
          type: 'object',
          description: 'Normalised database operation result and metadata',
        },
        {
          key: `${key}Rows`,
          type: 'array',
          description: 'Returned rows, ready for rendering or transformation',
        },
        { key: `${key}First`, type: 'object', description: 'First returned row, or null' },
        { key: `${key}Columns`, type: 'array', description: 'Detected returned column names' },
        { key: `${key}Count`, type: 'number', description: 'Number of rows returned' },
        { key: `${key}Affected`, type: 'number', description: 'Number of rows changed' },
      ],
    },
    resultKeys: byOutputKey(key, ...DATABASE_SUFFIXES),
    validate: validateDatabaseStep,
    ...facts,
  };
}

/**
 * Collects the faults instead of stopping at the first: a fetch step with neither connection nor
 * table gets two issues.
 */
function validateDatabaseStep(step: WorkflowStep): StepInputIssue[] {
  const faults: string[] = [];
  if (!stringInput(step, 'connectionId')) faults.push('requires a data source.');
  if (step.type !== 'DATABASE_SQL') {
    if (!stringInput(step, 'table')) faults.push('requires a table.');
  } else if (stringInput(step, 'schemaAction') === 'create-table') {
    if (!stringInput(step, 'table')) faults.push('requires a new table name.');
    // Read directly and not as text, so a list that is already an array counts as present too.
    if (!step.inputs.schemaColumns) faults.push('requires portable table columns.');
  } else if (!stringInput(step, 'sql')) {
    faults.push('requires one SQL statement.');
  }
  for (const key of ['values', 'filters', 'parameters', 'schemaColumns']) {
    const value = step.inputs[key];
    // Skips inputs that this operation lacks, values that are not text, and references whose value
    // is not known yet.
    if (typeof value !== 'string' || !value || templateReference(value)) continue;
    // `[{"column"` in `filters` gives "requires filters to be valid JSON."
    if (parseJson(value) === undefined) faults.push(`requires ${key} to be valid JSON.`);
  }
  // The loop above skips a missing `values`, so its absence needs this check of its own.
  const writesValues = step.type === 'DATABASE_INSERT' || step.type === 'DATABASE_UPDATE';
  if (writesValues && !step.inputs.values) faults.push('requires column values.');
  return faults.map((found) => stepIssue(step, 'Database', found));
}
