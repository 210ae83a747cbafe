import { standInStep } from '../stand-in-step';

export const handler = standInStep('CHANNEL_REPLY');
