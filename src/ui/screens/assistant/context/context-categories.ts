/*
 * Builds the menu of what a chat can be about: knowledge, workflows and apps. Signals are read
 * during the call, so a `computed` around it rebuilds the menu when a list changes. Documents that
 * are not indexed and disabled workflows or apps are left out. Each item keeps the id of its
 * record, by which `ChatContext` later finds the selection again.
 */
import { providerLabel } from '#shared/ai/provider-label';
import type { ProviderConfig } from '#shared/records/provider';
import { counted } from '#shared/text/counted';

import type { ContextMenuCategory } from '../parts/context-menu/context-menu';
import type { ChatContext } from './chat-context';
import { isIndexed } from './knowledge-collections';

/**
 * Just the signals that are read here, so a caller may pass a whole `ChatContext` or only these
 * five.
 */
type Choices = Pick<
  ChatContext,
  'apps' | 'categoryNames' | 'collections' | 'documents' | 'workflows'
>;

/** What the next messages can be about. */
export function contextCategories(
  { apps, categoryNames, collections, documents, workflows }: Choices,
  providers: readonly ProviderConfig[],
): readonly ContextMenuCategory[] {
  // An index can name a provider that is not in the list; its collection is still offered, under a
  // general label.
  const embeddingAgent = (providerId: string) => {
    const provider = providers.find(({ id }) => id === providerId);
    return provider ? providerLabel(provider) : 'Embedding Agent';
  };
  // The category ids have to match those that `ChatContext` compares in `chosen` and `knows`, or a
  // selection would find nothing. Collections and single documents share `rag`.
  return [
    {
      id: 'rag',
      label: 'Knowledge',
      icon: 'search',
      description: 'Search one document or a compatible indexed collection',
      searchPlaceholder: 'Search documents or embedding models…',
      emptyText: 'No indexed knowledge is ready. Index documents on the Knowledge page first.',
      items: [
        ...collections().map(({ id, model, providerId, documents: { length } }) => ({
          id,
          label: `Search all with ${model}`,
          sublabel: `${length} indexed documents · ${embeddingAgent(providerId)}`,
          icon: 'search' as const,
          featured: true,
        })),
        ...documents()
          .filter(isIndexed)
          .map(({ id, title, index }) => ({
            id,
            label: title,
            sublabel: `One document · ${index.indexEmbeddingModel || 'Full-text index'}`,
            icon: 'book-open' as const,
          })),
      ],
    },
    {
      id: 'workflow',
      label: 'Workflow',
      icon: 'workflow',
      description: 'Run a multi-step automated task',
      searchPlaceholder: 'Search workflows…',
      emptyText: 'No workflows yet. Create one on the Workflows page.',
      items: workflows()
        .filter(({ enabled }) => enabled)
        .map(({ id, name, stepCount }) => ({
          id,
          label: name,
          sublabel: counted(stepCount, 'step'),
        })),
    },
    {
      id: 'app',
      label: 'App',
      icon: 'apps',
      description: 'Fill a form and run it here',
      searchPlaceholder: 'Search apps…',
      emptyText: 'No apps yet. Create one on the Apps page.',
      items: apps()
        .filter(({ enabled }) => enabled)
        .map(({ id, name, category }) => {
          // Where no category name is found, the key is left out altogether instead of being set
          // to undefined.
          const sublabel = categoryNames().get(category ?? '');
          return { id, label: name, ...(sublabel && { sublabel }) };
        }),
    },
  ];
}
