/*
 * Checks the inputs of steps that map, validate, transform, set, merge or extract values. Data
 * mapping has the longest list: the shape of the mappings comes first, then mappingFaults looks at
 * the keys and types inside them, then come the mode, version and source schema. The inline rules
 * return a sentence ending for a fault and undefined for none.
 */
import {
  DATA_MAPPING_MAX_RULES,
  MAPPING_TARGET_TYPES,
  normalizeMappingRules,
  normalizeMappingSchema,
} from '#shared/steps/data-mapping';
import { SEMANTIC_VERSION, type WorkflowStep } from '#shared/workflow/definition';
import { isRecord, parseJson, plainText } from '#shared/workflow/json-value';
import { cleanResultKey } from '#shared/workflow/result-key';
import { stringInput } from '#shared/workflow/step-inputs';
import {
  fault,
  faults,
  first,
  hasDuplicates,
  option,
  rules,
  whole,
} from '#shared/workflow/step-validators/rules';

/** Steps that take values from earlier results and give new ones. */

const mappingRules = rules(
  'Data mapping',
  first(
    fault(({ inputs: { mappings } }) => {
      // An empty array passes, since every() holds for no entries. In a filled one, a single rule
      // that is no object or has a blank key makes the whole input a fault.
      const namesTargets = Array.isArray(mappings)
        ? mappings.every((rule) => isRecord(rule) && plainText(rule.key).trim())
        : isRecord(mappings);
      return namesTargets
        ? undefined
        : 'requires mappings as an object or an array of { key, value } pairs.';
    }),
    faults(mappingFaults),
    option('schemaMode', 'off', 'warn', 'strict'),
    fault((step) => {
      const version = stringInput(step, 'mappingVersion');
      return !version || SEMANTIC_VERSION.test(version)
        ? undefined
        : 'requires mappingVersion to be semantic (Major.Minor.Patch).';
    }),
    fault(({ inputs: { sourceSchema } }) =>
      sourceSchema == null || normalizeMappingSchema(sourceSchema)
        ? undefined
        : 'has an invalid or oversized source schema.',
    ),
  ),
);

/**
 * Has to remain a function declaration: mappingRules uses it further up while the module loads,
 * when a const would not be initialised yet.
 */
function* mappingFaults({ inputs: { mappings } }: WorkflowStep): Generator<string> {
  const targets = normalizeMappingRules(mappings).map((rule) => rule.key.trim());
  if (targets.length > DATA_MAPPING_MAX_RULES) {
    yield `supports at most ${DATA_MAPPING_MAX_RULES} target rules.`;
  }
  // A key is valid when cleaning leaves it unchanged. Only the first bad one is named.
  const invalidKey = targets.find((key) => cleanResultKey(key) !== key);
  if (invalidKey !== undefined) yield `has invalid result key "${invalidKey}".`;
  if (hasDuplicates(targets)) yield 'has duplicate result keys.';
  const types: readonly string[] = MAPPING_TARGET_TYPES;
  // Types are looked for in the array form alone, and a rule without a type passes.
  const mistyped = Array.isArray(mappings)
    ? mappings
        .filter(isRecord)
        .find(({ type }) => type !== undefined && !types.includes(plainText(type)))
    : undefined;
  if (mistyped) yield `has an invalid target type for "${plainText(mistyped.key)}".`;
}

export const dataStepValidators = {
  // Without any mappings nothing is checked, not even the schema mode; null does go through the
  // rules and is a fault.
  DATA_MAPPING: (step: WorkflowStep) =>
    step.inputs.mappings === undefined ? [] : mappingRules(step),
  DATA_VALIDATE: rules('Data validation', option('failOnInvalid', 'true', 'false')),
  TABLE_TRANSFORM: rules(
    'Table transform',
    option('sortDir', 'asc', 'desc'),
    whole('limit', 1, 10_000),
  ),
  VARIABLE_SET: rules(
    'Set Variable',
    fault((step) => {
      const key = stringInput(step, 'key');
      if (!key) return 'requires a variable name (the "key" field).';
      // The prefix is refused only at the start: "results.total" is a fault, "my.results" is not.
      return /\s|^results\./.test(key)
        ? `key "${key}" must be a plain identifier with no spaces or "results." prefix.`
        : undefined;
    }),
  ),
  MERGE: rules(
    'Merge',
    fault((step) => {
      const sources = stringInput(step, 'sources').split(/[\n,]/);
      // Blank pieces do not count, so "a, ,b" has two sources and "a," has one.
      return sources.filter((source) => source.trim()).length < 2
        ? 'requires at least two result sources.'
        : undefined;
    }),
    option('strategy', 'object', 'array', 'concat', 'merge', 'first'),
    option('requireAll', 'true', 'false'),
  ),
  STRUCTURED_EXTRACT: rules(
    'Structured Extract',
    fault((step) => {
      const schema = stringInput(step, 'schema');
      if (!schema) return 'requires a schema or JSON example.';
      // A schema with a template anywhere in it may become JSON only once that is filled in, so it
      // is not parsed here.
      return schema.includes('{{') || parseJson(schema) !== undefined
        ? undefined
        : 'requires valid JSON in schema/example.';
    }),
  ),
};
