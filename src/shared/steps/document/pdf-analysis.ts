/*
 * Declares the facts of a step that reads the text out of a PDF file and publishes it as
 * `pdfText`. The limits on pages and characters are optional inputs that have no default here.
 */
import { rules, whole } from '#shared/steps/input-rules';
import { byResultKey } from '#shared/steps/result-key-rules';
import type { StepFacts } from '#shared/steps/step-facts';

/**
 * Limits are typed as text and checked as whole numbers: 1 to 20 for `maxPages`, 500 to 200,000
 * for `maxChars`. The '2000' shown to models and in the editor lies inside that range; an example
 * below 500 would teach a value that the rule refuses.
 */
export const facts: StepFacts = {
  contract: {
    type: 'PDF_ANALYSIS',
    title: 'PDF Analysis',
    category: 'data',
    description: 'Extracts text content from a PDF document.',
    inputs: { pdfPath: 'docs/sample.pdf' },
    requiredInputs: ['pdfPath'],
    outputs: [{ key: 'pdfText', type: 'string', description: 'Extracted PDF text' }],
  },
  destructive: false,
  agent: 'optional',
  taskStatus: 'ANALYZING',
  draftName: 'Analyse PDF',
  spellings: ['PDFANALYSIS', 'ANALYSPDF', 'EXTRACTPDF'],
  namesItsResult: true,
  resultKeys: byResultKey('pdfText'),
  validate: rules('PDF analysis', whole('maxPages', 1, 20), whole('maxChars', 500, 200_000)),
  minimumSeconds: 120,
  forModels: {
    does: 'extract PDF text',
    inputs: { pdfPath: 'docs/file.pdf', maxChars: '2000' },
  },
  editor: {
    group: 'data',
    description: 'Reads the text of a PDF file.',
    icon: 'file',
    alsoFoundAs: 'read a pdf, scan, invoice, document',
    inputs: [
      {
        key: 'pdfPath',
        label: 'PDF file',
        kind: 'text',
        placeholder: 'docs/contract.pdf',
        help: 'Leave blank to read the first PDF that was attached to the run.',
      },
      { key: 'maxPages', label: 'Most pages', kind: 'text', placeholder: '20' },
      { key: 'maxChars', label: 'Most characters', kind: 'text', placeholder: '2000' },
    ],
  },
};
