import { standInStep } from '../stand-in-step';

export const handler = standInStep('EMAIL_SEND');
