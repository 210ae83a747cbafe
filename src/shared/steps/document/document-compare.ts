/*
 * Declares the facts of a step that compares an earlier and a newer text and publishes the
 * difference as an object and as a readable summary. Everything here is data except the validation
 * and the result keys, which are built by shared helpers from the input names and key names given
 * to them.
 */
import { resultKeyField } from '#shared/steps/editor-fields';
import { required, rules } from '#shared/steps/input-rules';
import { byOutputKey } from '#shared/steps/result-key-rules';
import type { StepFacts } from '#shared/steps/step-facts';

/**
 * The suffix 'Summary' in `resultKeys` matches the output `documentDiffSummary` in the contract,
 * so both have to change together. `before` and `after` are also named in `bareReferences`, in the
 * validation and in the editor; a renamed input has to be renamed in each. By default the earlier
 * text comes from the run parameter `previousText` and the newer one from the message.
 */
export const facts: StepFacts = {
  contract: {
    type: 'DOCUMENT_COMPARE',
    title: 'Document Compare',
    category: 'data',
    description: 'Compares two text versions and produces a diff.',
    inputs: {
      before: '{{ input.previous }}',
      after: '{{ input.current }}',
      outputKey: 'documentDiff',
    },
    requiredInputs: [],
    outputs: [
      { key: 'documentDiff', type: 'object', description: 'Diff summary object' },
      {
        key: 'documentDiffSummary',
        type: 'string',
        description: 'Human-readable diff summary text',
      },
    ],
  },
  destructive: false,
  taskStatus: 'EXECUTING',
  safeToTry: true,
  draftName: 'Compare Text',
  spellings: ['COMPAREDOCUMENT', 'DOCUMENTCOMPARE', 'COMPARETEXT'],
  namesItsResult: true,
  resultKeys: byOutputKey('documentDiff', 'Summary'),
  validate: rules(
    'Document Compare',
    required(['before', 'after'], 'requires before or after content.'),
  ),
  bareReferences: ['before', 'after'],
  defaultInputs: {
    before: '{{ input.params.previousText }}',
    after: '{{ input.message }}',
    outputKey: 'documentDiff',
  },
  forModels: {
    does: 'compare two text versions and publish a compact diff summary',
    inputs: {
      before: '{{ input.params.previousText }}',
      after: '{{ input.message }}',
      outputKey: 'documentDiff',
    },
  },
  editor: {
    group: 'data',
    description: 'Shows what changed between two versions of a text.',
    icon: 'copy',
    alsoFoundAs: 'diff, difference, changes, versions',
    inputs: [
      {
        key: 'before',
        label: 'Earlier version',
        kind: 'textarea',
        required: true,
        placeholder: '{{ input.params.previousText }}',
      },
      {
        key: 'after',
        label: 'New version',
        kind: 'textarea',
        required: true,
        placeholder: '{{ input.message }}',
      },
      resultKeyField('documentDiff'),
    ],
  },
};
