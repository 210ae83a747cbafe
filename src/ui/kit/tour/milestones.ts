/*
 * Turns plain facts about the user's setup into five milestones, each with a completed flag, a
 * sentence on what is still open, and the tour and route that lead there. TourStore gathers the
 * facts inside a computed signal and passes them in, so nothing here reads a store or keeps state.
 * For the knowledge milestone, index statuses are counted twice: once for the flag and once for
 * the sentence, both against the same status list.
 */
import { RETRIEVABLE_KNOWLEDGE_STATUSES } from '#shared/records/knowledge';
import { counted } from '#shared/text/counted';

import type { IconName } from '../icon/icons';

/** A first step with Orvane, and how far the user is with it. */
export interface Milestone {
  readonly id: string;
  readonly title: string;
  readonly description: string;
  readonly icon: IconName;
  readonly completed: boolean;
  /** The tour that leads there has been finished. */
  readonly tourCompleted: boolean;
  /** Where the user stands, while it is not completed. */
  readonly standing: string;
  readonly targetTourId: string;
  readonly route: string;
}

/**
 * Counts come in ready made: TourStore drops built-in records before it counts, so what ships with
 * the app completes nothing.
 */
export interface MilestoneFacts {
  readonly agentConfigured: boolean;
  /** The index status of each knowledge document. */
  readonly documents: readonly (string | undefined)[];
  readonly workflows: number;
  /** Those that the user has built. */
  readonly apps: number;
  isTourCompleted(tourId: string): boolean;
}

/**
 * Statuses of work under way. Others outside the retrievable list, such as 'failed', fall through
 * to the last sentence of knowledgeStanding.
 */
const INDEXING = ['queued', 'indexing'];

export function milestonesOf(facts: MilestoneFacts): readonly Milestone[] {
  const indexed = countOf(facts.documents, RETRIEVABLE_KNOWLEDGE_STATUSES);
  const milestones = [
    {
      id: 'milestone-overview',
      title: 'Platform Orientation',
      description: 'Explore the workspace, navigation, and universal search.',
      icon: 'sparkles',
      completed: facts.isTourCompleted('getting-started-overview'),
      standing: 'Take the tour to complete this.',
      targetTourId: 'getting-started-overview',
      route: '/home',
    },
    {
      id: 'milestone-agent',
      title: 'AI Engine Configured',
      description: 'Connect a cloud AI provider or run a private local model with Ollama.',
      icon: 'robot',
      completed: facts.agentConfigured,
      standing: 'No AI agent is configured yet.',
      targetTourId: 'first-ai-assistant',
      route: '/agents',
    },
    {
      id: 'milestone-knowledge',
      title: 'Document Grounding Ready',
      description: 'Index at least one document in your private Knowledge Base.',
      icon: 'book',
      completed: indexed > 0,
      standing: knowledgeStanding(facts.documents),
      targetTourId: 'first-knowledge-rag',
      route: '/knowledge',
    },
    {
      id: 'milestone-workflow',
      title: 'Automations Discovered',
      description: 'Create or explore a multi-step automation workflow.',
      icon: 'workflow',
      completed: facts.workflows > 0,
      standing: 'No workflows yet.',
      targetTourId: 'first-workflow',
      route: '/workflows',
    },
    {
      id: 'milestone-app',
      title: 'Custom Applications',
      description: 'Build custom interactive forms and micro-apps.',
      icon: 'layout',
      completed: facts.apps > 0,
      standing: 'No apps built yet.',
      targetTourId: 'first-app',
      route: '/apps',
    },
  ] as const;
  // Derived here from targetTourId, so the flag cannot name a different tour than the link does.
  return milestones.map((milestone) => ({
    ...milestone,
    tourCompleted: facts.isTourCompleted(milestone.targetTourId),
  }));
}

/**
 * The order of the checks decides: one finished document outweighs any that are waiting. With
 * 'queued' and 'failed', indexed is 0 and indexing is 1, so the answer is "1 document still
 * indexing."
 */
function knowledgeStanding(documents: MilestoneFacts['documents']): string {
  const indexed = countOf(documents, RETRIEVABLE_KNOWLEDGE_STATUSES);
  if (indexed > 0) return `${counted(indexed, 'document')} indexed.`;
  const indexing = countOf(documents, INDEXING);
  if (indexing > 0) return `${counted(indexing, 'document')} still indexing.`;
  if (documents.length === 0) return 'No documents in your Knowledge Base yet.';
  return `${counted(documents.length, 'document')} added, none indexed yet — build the index to finish this.`;
}

/**
 * A document without a status matches no list, yet still counts in documents.length.
 */
function countOf(documents: MilestoneFacts['documents'], statuses: readonly string[]): number {
  return documents.filter((status) => status !== undefined && statuses.includes(status)).length;
}
