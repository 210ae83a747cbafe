import { type JsonRecord, parseJson, plainText } from '#shared/workflow/json-value';
import type { StepInputIssue } from '#shared/workflow/step-inputs';

/** Where a RAG answer takes its context from, and what a knowledge cleanup may remove. */

export const RETRIEVAL_MODES = ['selected', 'library', 'provided'] as const;
export type RetrievalMode = (typeof RETRIEVAL_MODES)[number];

export const MIN_RAG_TOP_K = 1;
export const MAX_RAG_TOP_K = 25;
export const DEFAULT_RAG_TOP_K = 5;

/** The chosen mode; without a choice, a configured context is what the answer is made from. */
export function resolveRetrievalMode(inputs: JsonRecord): RetrievalMode {
  const chosen = plainText(inputs.retrievalMode).trim().toLowerCase();
  return (
    RETRIEVAL_MODES.find((mode) => mode === chosen) ??
    (plainText(inputs.context).trim() ? 'provided' : 'library')
  );
}

/** Ids from a list, from the JSON text of a list, or from text with one id per line or comma. */
export function parseKnowledgeIds(raw: unknown): string[] {
  const text = plainText(raw).trim();
  const parsed = Array.isArray(raw) ? raw : text.startsWith('[') ? parseJson(text) : undefined;
  const ids = Array.isArray(parsed) ? parsed.map(plainText) : text.split(/[\n,]+/);
  return ids.map((id) => id.trim()).filter(Boolean);
}

/** The number of chunks to retrieve, whatever was configured. */
export function clampTopK(value: unknown): number {
  const text = plainText(value).trim();
  const number = text ? Number(text) : NaN;
  if (!Number.isFinite(number)) return DEFAULT_RAG_TOP_K;
  return Math.min(MAX_RAG_TOP_K, Math.max(MIN_RAG_TOP_K, Math.trunc(number)));
}

export function validateRagAnswerStep(inputs: JsonRecord): StepInputIssue[] {
  const mode = resolveRetrievalMode(inputs);
  const issues: StepInputIssue[] = [];
  if (!plainText(inputs.query).trim()) {
    issues.push({ key: 'query', message: 'A question is required.' });
  }
  if (mode === 'selected' && parseKnowledgeIds(inputs.knowledgeIds).length === 0) {
    issues.push({
      key: 'knowledgeIds',
      message: 'Select at least one indexed knowledge item, or change where the answer comes from.',
    });
  }
  if (mode === 'provided' && !plainText(inputs.context).trim()) {
    issues.push({
      key: 'context',
      message:
        'This step is set to use context from an earlier step, but no context is configured.',
    });
  }
  if (mode !== 'provided' && !isTopKInRange(plainText(inputs.topK).trim())) {
    issues.push({
      key: 'topK',
      message: `Maximum retrieved chunks must be between ${MIN_RAG_TOP_K} and ${MAX_RAG_TOP_K}.`,
    });
  }
  return issues;
}

/** An empty text takes the default, and a template is known only when the step runs. */
function isTopKInRange(text: string): boolean {
  if (!text || text.includes('{{')) return true;
  const number = Number(text);
  return number >= MIN_RAG_TOP_K && number <= MAX_RAG_TOP_K;
}

/**
 * Refuses a cleanup that names no scope: it would reach every document of the library, and what it
 * removes cannot be brought back. A blank source limits nothing, so it is no scope either.
 */
export function validateCleanKnowledgeStep(inputs: JsonRecord): StepInputIssue[] {
  const source = plainText(inputs.source).trim().toLowerCase();
  const hasScope =
    parseKnowledgeIds(inputs.knowledgeIds).length > 0 ||
    plainText(inputs.tags).trim() !== '' ||
    (source !== '' && source !== 'any') ||
    Number(plainText(inputs.olderThanDays)) > 0;
  return hasScope
    ? []
    : [
        {
          key: 'knowledgeIds',
          message:
            'Choose what to remove: specific knowledge items, tags, a source type, or an age limit.',
        },
      ];
}
