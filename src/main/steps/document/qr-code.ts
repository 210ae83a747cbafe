import { truncateInline } from '../../step-kit/configuration-preview';
import { standInStep } from '../stand-in-step';

export const handler = standInStep('QR_CODE', (settings) => ({
  data: truncateInline(settings.shown('data'), 100) || 'no data configured',
  size: settings.filled('size', '300'),
  outputKey: settings.stored('outputKey', 'qrCode'),
}));
