import type { OllamaRuntimeProgress } from '#shared/records/local-model';

/** Hears of each moment of an installation. */
export type ReportProgress = (progress: OllamaRuntimeProgress) => void;

export const READY: OllamaRuntimeProgress = {
  status: 'ready',
  percent: 100,
  message: 'Ollama is ready.',
};

export const CANCELLED_MESSAGE = 'Ollama installation cancelled.';
