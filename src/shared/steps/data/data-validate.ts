/*
 * Declares the step that checks data for required fields. Its inputs name the data, the fields and
 * the result key, and a yes/no choice decides whether missing fields fail the step. The defaults
 * depend on what was already given, so that they do not compete with data passed in directly.
 */
import { dataSourceField } from '#shared/steps/data/source-fields';
import { resultKeyField, yesNoField } from '#shared/steps/editor-fields';
import { isUnset, option, rules } from '#shared/steps/input-rules';
import { byOutputKey } from '#shared/steps/result-key-rules';
import type { StepFacts } from '#shared/steps/step-facts';

/**
 * The key 'validation' and the suffix 'Valid' given to byOutputKey correspond to the contract's
 * outputs validation and validationValid, so a renamed output has to change in both places.
 * Required fields are one text with a field on each line: 'title\nsummary' names two.
 */
export const facts: StepFacts = {
  contract: {
    type: 'DATA_VALIDATE',
    title: 'Data Validate',
    category: 'data',
    description: 'Validates presence and format of required JSON fields.',
    inputs: {
      source: 'results.extractedData',
      requiredFields: 'title\nsummary',
      outputKey: 'validation',
    },
    requiredInputs: [],
    outputs: [
      { key: 'validation', type: 'object', description: 'Validation results' },
      {
        key: 'validationValid',
        type: 'boolean',
        description: 'True if all required fields are present',
      },
    ],
  },
  destructive: false,
  taskStatus: 'EXECUTING',
  safeToTry: true,
  draftName: 'Validate Data',
  spellings: ['VALIDATEDATA', 'DATAVALIDATE'],
  namesItsResult: true,
  resultKeys: byOutputKey('validation', 'Valid'),
  validate: rules('Data validation', option('failOnInvalid', 'true', 'false')),
  bareReferences: ['source', 'data'],
  readsExtractedData: true,
  // The default source is added when data is unset; otherwise the condition is false, and
  // spreading false adds nothing. Given data, the defaults are thus just failOnInvalid and
  // outputKey.
  defaultInputs: (given) => ({
    ...(isUnset(given.data) && { source: 'results.extractedData' }),
    failOnInvalid: 'true',
    outputKey: 'validation',
  }),
  forModels: {
    does: 'verify required fields before downstream actions',
    inputs: {
      source: 'results.extractedData',
      requiredFields: 'title\nsummary',
      failOnInvalid: 'true',
      outputKey: 'validation',
    },
    briefInputs: { source: 'results.extractedData', requiredFields: 'title' },
  },
  editor: {
    group: 'data',
    description: 'Checks that nothing important is missing before the run goes on.',
    icon: 'checklist',
    alsoFoundAs: 'check, required, missing',
    inputs: [
      dataSourceField,
      {
        key: 'requiredFields',
        label: 'Fields that must be there',
        kind: 'textarea',
        placeholder: 'title\nauthor.name',
        help: 'One a line.',
      },
      yesNoField('failOnInvalid', 'When something is missing', [
        'true',
        'Fail the step',
        'Report it and go on',
      ]),
      resultKeyField('validation'),
    ],
  },
};
