import { standInStep } from '../stand-in-step';

export const handler = standInStep('STRUCTURED_EXTRACT');
