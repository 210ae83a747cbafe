import { standInStep } from '../stand-in-step';

export const handler = standInStep('DOCUMENT_COMPARE');
