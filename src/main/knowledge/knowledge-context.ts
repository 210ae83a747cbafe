import { createLogger } from '../core/logger';
import { knowledgeService } from './knowledge-service';

const MAX_KEPT = 200;
const KEPT_MS = 5 * 60_000;
const SLOW_MS = 1000;
const SNIPPETS = 5;

interface KeptAnswer {
  readonly text: string;
  readonly expiresAt: number;
  /** Of the knowledge base. Any change to it outdates all answers. */
  readonly version: number;
}

const log = createLogger('ai-context');

const kept = new Map<string, KeptAnswer>();

/**
 * What the knowledge base has on a question; empty when there is nothing or when it fails. The steps
 * of a run ask the same question again and again, so answers are kept for a while.
 */
export async function knowledgeContext(query: string): Promise<string> {
  const { version } = knowledgeService;
  const startedAt = Date.now();
  const known = kept.get(query);
  if (known && known.expiresAt > startedAt && known.version === version) return known.text;

  let text: string;
  try {
    text = await knowledgeService.contextFor(query, SNIPPETS);
  } catch (error) {
    log.warn('A step works without the knowledge base, which failed', { error });
    return '';
  }
  const elapsed = Date.now() - startedAt;
  if (elapsed > SLOW_MS) {
    log.warn(`Knowledge context retrieval took ${elapsed}ms — possible slow index scan`, {
      query: query.slice(0, 80),
    });
  }
  const [oldest] = kept.keys();
  if (kept.size >= MAX_KEPT && oldest !== undefined) kept.delete(oldest);
  kept.set(query, { text, expiresAt: startedAt + KEPT_MS, version });
  return text;
}
