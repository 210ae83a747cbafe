import { standInStep } from '../stand-in-step';

export const handler = standInStep('KNOWLEDGE_CLEANUP');
