import { fault, option, required, rules, type StepRule, whole } from '#shared/steps/input-rules';
import { byOutputKey } from '#shared/steps/result-key-rules';
import type { StepFacts } from '#shared/steps/step-facts';
import { HEX_COLOR, stringInput } from '#shared/workflow/step-inputs';

const hexColor = (key: string): StepRule =>
  fault((step) => {
    const color = stringInput(step, key);
    return !color || HEX_COLOR.test(color)
      ? undefined
      : `has invalid ${key} "${color}". Use a 3- or 6-digit hex color.`;
  });

export const qrCodeStep: StepFacts = {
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
  comesLater: true,
  draftName: 'QR Code',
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
};
