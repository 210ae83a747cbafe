/*
 * Checks the inputs of steps that call HTTP endpoints, connector tools, other workflows and
 * databases. The first three have lists of rules, while the five database types share one function
 * that picks its checks by step.type. Inputs that hold an object may come as the object itself or
 * as its JSON text. For connector tools and databases, a text that is nothing but a template
 * reference passes too, since its value is not known until the step runs. Ids and table names are
 * checked for being given, not for existing.
 */
import { SEMANTIC_VERSION, type WorkflowStep } from '#shared/workflow/definition';
import { parseJson, plainText } from '#shared/workflow/json-value';
import { cleanResultKey } from '#shared/workflow/result-key';
import {
  objectInput,
  type StepInputIssue,
  stepIssue,
  stringInput,
  templateReference,
} from '#shared/workflow/step-inputs';
import {
  fault,
  option,
  required,
  rules,
  type StepRule,
} from '#shared/workflow/step-validators/rules';

/** Steps that reach outside systems, databases and other workflows. */

/** Compared with its letter case, as the step compares it when it runs. */
const usesIntegration = (step: WorkflowStep) => stringInput(step, 'sourceMode') === 'integration';

const httpRequest = rules(
  'HTTP',
  fault((step) => {
    // Any sourceMode other than "integration", an empty one included, counts as a manual request
    // and needs a URL.
    if (!usesIntegration(step)) {
      return stringInput(step, 'url') ? undefined : 'requires an input.url value.';
    }
    return stringInput(step, 'integrationId') || stringInput(step, 'connectorId')
      ? undefined
      : 'requires an integration or a connector id.';
  }),
  fault((step) =>
    usesIntegration(step) && !stringInput(step, 'endpointId')
      ? 'requires an integration endpoint.'
      : undefined,
  ),
  option('sourceMode', 'manual', 'integration'),
  option('method', 'get', 'post', 'put', 'patch', 'delete', 'head', 'options'),
  option('bodyFormat', 'json', 'form', 'text'),
  option('selfHealing', 'true', 'false'),
);

/**
 * Only null, undefined and the empty text count as left out; 0 and false are values, and fail
 * where an object is asked for.
 */
const isUnset = (step: WorkflowStep, key: string) =>
  step.inputs[key] == null || step.inputs[key] === '';

const connectorObject = (key: string, wording: string): StepRule =>
  fault((step) => {
    const value = step.inputs[key];
    // "{{ results.body }}" is accepted unseen, but a text that merely contains a reference must
    // already be the JSON of an object.
    const isReference = typeof value === 'string' && templateReference(value);
    return isUnset(step, key) || isReference || objectInput(step, key)
      ? undefined
      : `requires ${wording} to be a JSON object.`;
  });

/**
 * In lower case, because the configured type is lowered before it is looked up.
 */
const AUTHENTICATION_TYPES = ['inherit', 'none', 'bearer', 'api-key', 'basic', 'header'];

const connectorTool = rules(
  'Connector Tool',
  required(['connectorId', 'serverId'], 'requires a connector.'),
  required('toolName', 'requires a tool.'),
  connectorObject('arguments', 'arguments'),
  connectorObject('pathParameters', 'dynamic path parameters'),
  connectorObject('queryParameters', 'dynamic query parameters'),
  connectorObject('headers', 'dynamic headers'),
  connectorObject('authentication', 'dynamic authentication'),
  fault((step) => {
    const authentication = objectInput(step, 'authentication');
    // Nothing to examine when the input is left out or is a reference. A value that is no object
    // also ends here, having been reported by the rule before.
    if (!authentication) return undefined;
    const type = plainText(authentication.type).toLowerCase();
    if (!AUTHENTICATION_TYPES.includes(type)) {
      return 'has an unsupported dynamic authentication type.';
    }
    // Only an API key has to say where it travels: { type: "API-Key", in: "Query" } passes in any
    // letter case, and without "in" it is a fault.
    return type === 'api-key' &&
      !['header', 'query'].includes(plainText(authentication.in).toLowerCase())
      ? 'requires API-key authentication "in" to be "header" or "query".'
      : undefined;
  }),
);

/**
 * Unlike the inputs of connector tools, the two mappings may not be a template reference, so that
 * the parent's result keys can be read without a run. The last rule gives one issue per output key
 * that cleanResultKey would alter; an unreadable mapping counts as empty there, as the rule before
 * it reports that.
 */
const subWorkflow = rules(
  'Sub-workflow',
  required('workflowId', 'requires a target workflow.'),
  fault((step) =>
    SEMANTIC_VERSION.test(stringInput(step, 'workflowVersion'))
      ? undefined
      : 'requires a pinned semantic workflow version.',
  ),
  ...['inputMapping', 'outputMapping'].map((key) =>
    fault((step) =>
      isUnset(step, key) || objectInput(step, key)
        ? undefined
        : `requires ${key} to be a JSON object.`,
    ),
  ),
  (step, label) =>
    Object.keys(objectInput(step, 'outputMapping') ?? {})
      .filter((key) => cleanResultKey(key) !== key)
      .map((key) => stepIssue(step, label, `has invalid parent output key "${key}".`)),
);

/** The five step types that work on a database connection. */
export function validateDatabaseStep(step: WorkflowStep): StepInputIssue[] {
  // Gathers bare sentence endings and adds the label and step name at the end: "requires a table."
  // becomes 'Database step "Load" requires a table.'
  const faults: string[] = [];
  if (!stringInput(step, 'connectionId')) faults.push('requires a data source.');
  if (step.type !== 'DATABASE_SQL') {
    if (!stringInput(step, 'table')) faults.push('requires a table.');
  } else if (stringInput(step, 'schemaAction') === 'create-table') {
    if (!stringInput(step, 'table')) faults.push('requires a new table name.');
    if (!step.inputs.schemaColumns) faults.push('requires portable table columns.');
  } else if (!stringInput(step, 'sql')) {
    faults.push('requires one SQL statement.');
  }
  for (const key of ['values', 'filters', 'parameters', 'schemaColumns']) {
    const value = step.inputs[key];
    // Objects and arrays need no parsing, an empty text counts as left out, and a lone reference
    // gets its value later.
    if (typeof value !== 'string' || !value || templateReference(value)) continue;
    // Compared with undefined and not tested for truth, because the texts 0 and false are valid
    // JSON.
    if (parseJson(value) === undefined) faults.push(`requires ${key} to be valid JSON.`);
  }
  const writesValues = step.type === 'DATABASE_INSERT' || step.type === 'DATABASE_UPDATE';
  // An empty object passes here; what is refused is a missing or empty input.
  if (writesValues && !step.inputs.values) faults.push('requires column values.');
  return faults.map((found) => stepIssue(step, 'Database', found));
}

export const connectorStepValidators = {
  HTTP_REQUEST: httpRequest,
  MCP_TOOL: connectorTool,
  SUB_WORKFLOW: subWorkflow,
  DATABASE_FETCH: validateDatabaseStep,
  DATABASE_INSERT: validateDatabaseStep,
  DATABASE_UPDATE: validateDatabaseStep,
  DATABASE_DELETE: validateDatabaseStep,
  DATABASE_SQL: validateDatabaseStep,
};
