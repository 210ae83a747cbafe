/*
 * Adds three example documents to the knowledge base and marks in the settings that this was done.
 * The mark is written only after the loop has gone through the whole list, so a failure part way
 * leaves it unset and the next call tries again. That run passes over what is already there and
 * adds the rest. Once the mark is set, later calls answer false without looking at the documents,
 * so a sample that the user deleted does not come back.
 */
import { messageOf } from '#shared/errors';

import { createLogger } from '../core/logger';
import { knowledgeRepo } from '../database/repos/knowledge-repo';
import { settingsRepo } from '../database/repos/settings-repo';
import { knowledgeService } from '../knowledge/knowledge-service';

const SAMPLE_KNOWLEDGE_KEY = 'seed.sampleKnowledge';
/**
 * Compared for equality, so another text here would make an earlier installation count as missing.
 */
const INSTALLED = 'v1';

const logger = createLogger('onboarding');

/**
 * The ids are fixed, so that a repeated run recognizes a document of the run before even if its
 * title was changed.
 */
const SAMPLES = [
  {
    id: 'seed-knowledge-return-policy',
    title: 'Orvane Return Policy',
    tags: ['policy', 'returns', 'sample'],
    paragraphs: [
      'You can return any item within 30 days after it was delivered.',
      'Refunds reach the payment method that you used within 5 business days after we receive the item.',
      'Gift cards, opened software and goods made to order cannot be returned.',
      'To start a return, write to returns@shop.example with your order number.',
    ],
  },
  {
    id: 'seed-knowledge-api-naming',
    title: 'API Naming Standard',
    tags: ['engineering', 'api', 'sample'],
    paragraphs: [
      'Fields are written in camelCase, and routes in lower-case words joined by hyphens.',
      'Collections have plural names, such as "/orders". Time stamps are ISO 8601 texts in UTC, and their names end in "At".',
      'Every error response carries a machine-readable "code" and a human-readable "message".',
    ],
  },
  {
    id: 'seed-knowledge-brand-voice',
    title: 'Support Brand Voice',
    tags: ['support', 'tone', 'sample'],
    paragraphs: [
      'Write as a calm colleague would: warm, plain and without blame.',
      'Say first what you will do, then the steps in order, then what the customer can expect and when.',
      'Close by offering further help, and sign with your first name.',
    ],
  },
];

export function isSampleKnowledgeInstalled(): boolean {
  return settingsRepo.get(SAMPLE_KNOWLEDGE_KEY) === INSTALLED;
}

/** Adds a few documents to try the knowledge base with. Answers whether they were still missing. */
export async function installSampleKnowledge(): Promise<boolean> {
  if (isSampleKnowledgeInstalled()) return false;
  try {
    // Read once before the loop. A user's own document with the same title keeps that sample from
    // being added beside it.
    const present = new Set(knowledgeRepo.listDocuments().map(({ title }) => title));
    for (const { id, title, tags, paragraphs } of SAMPLES) {
      if (present.has(title) || knowledgeRepo.getDocument(id)) continue;
      const content = [title, ...paragraphs].join('\n\n');
      // Awaited one by one, so a failure stops the loop before the next sample is begun.
      await knowledgeService.add({ id, title, source: 'manual', tags, content });
    }
    settingsRepo.set(SAMPLE_KNOWLEDGE_KEY, INSTALLED);
  } catch (error) {
    logger.warn('Could not install sample knowledge', { error: messageOf(error) });
    // Thrown on after logging, because the onboarding must not be stored as completed without its
    // samples.
    throw error;
  }
  logger.info('Installed optional sample knowledge');
  return true;
}
