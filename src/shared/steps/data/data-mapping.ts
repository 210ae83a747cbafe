/*
 * Declares the step that publishes named values and checks what it was given. Mappings come as a
 * list of rules or as an object of target key to template, and both forms are accepted throughout.
 * A step with mappings goes through mappingRules, which tests the shape and then the targets by
 * way of mappingFaults. Separately, resultKeys derives from the same input the names that the step
 * publishes.
 */
import {
  DATA_MAPPING_MAX_RULES,
  MAPPING_TARGET_TYPES,
  normalizeMappingRules,
  normalizeMappingSchema,
} from '#shared/steps/data/mapping-rules';
import { fault, faults, first, hasDuplicates, option, rules } from '#shared/steps/input-rules';
import type { StepFacts } from '#shared/steps/step-facts';
import { SEMANTIC_VERSION, type WorkflowStep } from '#shared/workflow/definition';
import { isRecord, plainText } from '#shared/workflow/json-value';
import { cleanResultKey } from '#shared/workflow/result-key';
import { stringInput } from '#shared/workflow/step-inputs';

const mappingRules = rules(
  'Data mapping',
  first(
    fault(({ inputs: { mappings } }) => {
      // A list needs a non-blank key in every rule, and an empty list passes. For an object the
      // shape is enough here; its keys are looked at in mappingFaults.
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
      // A missing version is fine, but one that is given must match the whole pattern of
      // SEMANTIC_VERSION's test.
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
 * Has to stay a function declaration: mappingRules above uses it while the module loads, which
 * works because declarations are hoisted. A const would not be initialized yet.
 */
function* mappingFaults({ inputs: { mappings } }: WorkflowStep): Generator<string> {
  const targets = normalizeMappingRules(mappings).map((rule) => rule.key.trim());
  if (targets.length > DATA_MAPPING_MAX_RULES) {
    yield `supports at most ${DATA_MAPPING_MAX_RULES} target rules.`;
  }
  const invalidKey = targets.find((key) => cleanResultKey(key) !== key);
  // Compared with undefined because a key that was found may be an empty text, which is falsy.
  if (invalidKey !== undefined) yield `has invalid result key "${invalidKey}".`;
  // The keys were trimmed above, so "a" and " a " count as duplicates.
  if (hasDuplicates(targets)) yield 'has duplicate result keys.';
  const types: readonly string[] = MAPPING_TARGET_TYPES;
  // Reads the raw list, since normalizing turns an unknown type such as 'date' into 'auto' and
  // would hide the mistake. A rule without a type is accepted.
  const mistyped = Array.isArray(mappings)
    ? mappings
        .filter(isRecord)
        .find(({ type }) => type !== undefined && !types.includes(plainText(type)))
    : undefined;
  if (mistyped) yield `has an invalid target type for "${plainText(mistyped.key)}".`;
}

export const facts: StepFacts = {
  contract: {
    type: 'DATA_MAPPING',
    title: 'Data Mapping',
    category: 'data',
    description: 'Maps and transforms named keys into custom result variables.',
    inputs: { mappings: [{ key: 'targetField', value: '{{ results.sourceField }}' }] },
    requiredInputs: [],
    outputs: [],
  },
  destructive: false,
  taskStatus: 'EXECUTING',
  safeToTry: true,
  draftName: 'Map Data',
  spellings: ['DATA/MAPPING', 'DATAMAPPING'],
  resultKeys: ({ inputs: { mappings } }) => {
    const targets = Array.isArray(mappings)
      ? mappings.filter(isRecord).map((rule) => rule.key)
      : Object.keys(isRecord(mappings) ? mappings : {});
    // Keys that are empty after cleaning are dropped, so a half-filled rule announces no result.
    return targets.map(cleanResultKey).filter(Boolean);
  },
  // Without mappings none of the rules run, not even those for the other inputs. Null is not
  // undefined and is checked.
  validate: (step: WorkflowStep) => (step.inputs.mappings === undefined ? [] : mappingRules(step)),
  forModels: {
    does: 'publish named values',
    inputs: { mappings: [{ key: 'customer', value: '{{ input.params.customer }}' }] },
  },
  editor: {
    group: 'data',
    description: 'Picks values from earlier steps and gives them new names.',
    icon: 'columns',
    alsoFoundAs: 'rename, pick, json, fields, convert',
    ownForm: 'settings',
    furtherReads: { 'task, input, results, settings': 'Mapping values support {{ }} bindings' },
  },
};
