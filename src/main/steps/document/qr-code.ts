import { standInStep } from '../stand-in-step';

export const handler = standInStep('QR_CODE');
