/*
 * Declares the facts of a step that makes a QR code image from a text and publishes it as a data
 * URL, with the option of saving it as a file too. The validation joins shared rules with
 * `hexColor`, a small rule built once for each of the two colours. The published keys depend on
 * the step's own inputs: a file path adds a second one.
 */
import { resultKeyField } from '#shared/steps/editor-fields';
import { fault, option, required, rules, type StepRule, whole } from '#shared/steps/input-rules';
import { byOutputKey } from '#shared/steps/result-key-rules';
import type { StepFacts } from '#shared/steps/step-facts';
import { HEX_COLOR, stringInput } from '#shared/workflow/step-inputs';

/**
 * Builds a rule for one colour input. The key is passed in because it is both the input to read
 * and the name that the message shows, so the dark and the light colour share the same check.
 */
const hexColor = (key: string): StepRule =>
  fault((step) => {
    const color = stringInput(step, key);
    // A blank colour passes, since both colours are optional and have no default input. Other text
    // has to match `HEX_COLOR`, as the placeholder '#0d1117' is meant to show.
    return !color || HEX_COLOR.test(color)
      ? undefined
      : `has invalid ${key} "${color}". Use a 3- or 6-digit hex color.`;
  });

export const facts: StepFacts = {
  contract: {
    type: 'QR_CODE',
    title: 'QR Code Generator',
    category: 'data',
    description: 'Generates a QR code image from text or URL.',
    inputs: { data: 'https://orvane.app', outputKey: 'qrCode' },
    requiredInputs: ['data'],
    outputs: [{ key: 'qrCode', type: 'string', description: 'Base64 data URL of QR code image' }],
  },
  destructive: false,
  taskStatus: 'EXECUTING',
  capability: 'write QR code files to the workspace',
  draftName: 'QR Code',
  // The suffix 'Path' is added when `outputPath` is filled in. Without it the list of suffixes is
  // empty and the step declares just its main key, so later steps are not offered a path that was
  // never asked for.
  resultKeys: (step) => byOutputKey('qrCode', ...(step.inputs.outputPath ? ['Path'] : []))(step),
  validate: rules(
    'QR Code',
    required('data', 'requires data or text.'),
    hexColor('darkColor'),
    hexColor('lightColor'),
    option('format', 'png', 'svg'),
    whole('size', 64, 2000),
    whole('margin', 0, 16),
  ),
  minimumSeconds: 30,
  defaultInputs: {
    data: '{{ input.message }}',
    format: 'png',
    size: '400',
    margin: '2',
    outputKey: 'qrCode',
  },
  forModels: {
    does: 'generate a QR image',
    inputs: {
      data: 'https://example.com',
      format: 'png|svg',
      size: '400',
      margin: '2',
      outputKey: 'qrCode',
      outputPath: 'qr.png',
    },
  },
  editor: {
    group: 'data',
    description: 'Makes a QR code from an address or any other text.',
    icon: 'grid',
    alsoFoundAs: 'barcode, scan',
    inputs: [
      {
        key: 'data',
        label: 'Address or text',
        kind: 'textarea',
        required: true,
        placeholder: 'https://example.com',
      },
      {
        key: 'format',
        label: 'File type',
        kind: 'select',
        options: ['png', 'svg'],
        optionLabels: ['PNG', 'SVG'],
      },
      {
        key: 'outputPath',
        label: 'Also save as a file',
        kind: 'text',
        placeholder: 'codes/website.png',
      },
      resultKeyField('qrCode'),
      { key: 'size', label: 'Width in pixels', kind: 'text', placeholder: '600', section: 'Look' },
      { key: 'margin', label: 'Margin', kind: 'text', placeholder: '2', section: 'Look' },
      {
        key: 'darkColor',
        label: 'Colour of the code',
        kind: 'text',
        placeholder: '#0d1117',
        section: 'Look',
      },
      {
        key: 'lightColor',
        label: 'Background',
        kind: 'text',
        placeholder: '#ffffff',
        section: 'Look',
      },
    ],
  },
};
