import { standInStep } from '../stand-in-step';

export const handler = standInStep('DATA_VALIDATE');
