/*
 * Declares the facts of a step that has an agent sort a text into one of several named categories.
 * The categories arrive as one text, a line each, in the form "key: what belongs there". The only
 * logic is the validation, which cuts that text into keys and checks them; the rest is data for
 * the contract, the models and the editor. The result key written here has to agree in all of
 * these places.
 */
import { textSourceField } from '#shared/steps/data/source-fields';
import { resultKeyField } from '#shared/steps/editor-fields';
import { fault, hasDuplicates, lines, rules } from '#shared/steps/input-rules';
import { byOutputKey } from '#shared/steps/result-key-rules';
import type { StepFacts } from '#shared/steps/step-facts';
import { stringInput } from '#shared/workflow/step-inputs';

/**
 * The contract lists `documentClassCategory` beside `documentClass`, and `byOutputKey` gets the
 * suffix 'Category' for it, so renaming one means renaming the other. The default categories
 * already hold two different keys, document and message, so an untouched step passes the rule on
 * categories below.
 */
export const facts: StepFacts = {
  contract: {
    type: 'DOCUMENT_CLASSIFY',
    title: 'Document Classify',
    category: 'data',
    description: 'Classifies document content into predefined categories.',
    inputs: {
      source: '{{ input.message }}',
      categories: 'invoice: bills\nreport: status',
      outputKey: 'documentClass',
    },
    requiredInputs: ['categories'],
    outputs: [
      {
        key: 'documentClass',
        type: 'object',
        description: 'Category key with its confidence and reason',
      },
      { key: 'documentClassCategory', type: 'string', description: 'Selected category key' },
    ],
  },
  destructive: false,
  taskStatus: 'ANALYZING',
  capability: 'send document content to configured AI providers',
  draftName: 'Classify Document',
  spellings: ['CLASSIFYDOCUMENT', 'DOCUMENTCLASSIFY', 'DOCUMENTCLASSIFIER', 'CLASSIFYEMAIL'],
  namesItsResult: true,
  resultKeys: byOutputKey('documentClass', 'Category'),
  validate: rules(
    'Document Classifier',
    fault((step) => {
      // The checks run from the coarsest to the finest and the first that fails gives the message,
      // so a user sees one problem with the categories at a time.
      const categories = lines(stringInput(step, 'categories'));
      if (categories.length === 0) return 'requires categories, one per line.';
      // The key is what stands before the first colon, trimmed and in lower case: "Invoice: a
      // bill: urgent" gives "invoice". A line without a colon is a key as a whole, and a line that
      // starts with a colon gives an empty key, which the filter drops.
      const keys = categories
        .map((category) => category.replace(/:.*/s, '').trim().toLowerCase())
        .filter(Boolean);
      // Counts keys, not lines, so "invoice: bills" followed by ": status" is still too few.
      // Repeated keys count here and are caught by the next check.
      if (keys.length < 2) return 'should define at least two categories.';
      // Because the keys are in lower case by now, "Invoice: bills" and "invoice: receipts" count
      // as duplicates even though their descriptions differ.
      return hasDuplicates(keys) ? 'has duplicate category keys.' : undefined;
    }),
  ),
  bareReferences: ['source'],
  agent: 'required',
  defaultInputs: {
    source: '{{ input.attachmentSummary }}\n{{ input.message }}',
    categories: 'document: general document\nmessage: general message',
    outputKey: 'documentClass',
  },
  forModels: {
    does: 'classify a document, message or e-mail into configured categories',
    inputs: {
      source: '{{ input.files }}\n{{ input.message }}',
      categories:
        'invoice: a bill to pay\ncontract: a signed agreement\ncv: the career of an applicant',
      outputKey: 'documentClass',
    },
    briefInputs: { source: '{{ input.message }}', categories: 'invoice: a bill to pay' },
  },
  editor: {
    group: 'data',
    description: 'Has an agent say what kind of document or message it is.',
    icon: 'folder',
    alsoFoundAs: 'sort, category, kind, label',
    presets: [
      {
        id: 'office-documents',
        label: 'Office documents',
        description: 'Tells invoices, contracts, applications and letters apart.',
        descriptionTemplate: 'Sorts documents by kind.',
        inputs: {
          categories:
            'invoice: a bill to pay\ncontract: an agreement between parties\napplication: somebody applies for a job\nletter: any other message',
        },
      },
      {
        id: 'customer-messages',
        label: 'Customer messages',
        description: 'Tells questions, complaints and orders apart.',
        descriptionTemplate: 'Sorts messages of customers.',
        inputs: {
          categories:
            'question: asks for information\ncomplaint: something went wrong\norder: wants to buy something\nother: none of these',
        },
      },
    ],
    inputs: [
      {
        key: 'categories',
        label: 'Kinds',
        kind: 'textarea',
        required: true,
        placeholder: 'invoice: a bill to pay\ncontract: a signed agreement',
        help: 'At least two, one a line: a short name, a colon, and what belongs there.',
      },
      textSourceField,
      resultKeyField('documentClass'),
    ],
  },
};
