import { standInStep } from '../stand-in-step';

export const handler = standInStep('TABLE_TRANSFORM');
