import { standInStep } from '../stand-in-step';

export const handler = standInStep('RAG_GENERATE');
