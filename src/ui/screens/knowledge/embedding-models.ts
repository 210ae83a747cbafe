import { Injectable, inject, signal } from '@angular/core';

import type { EmbeddingModelOption, KnowledgeDocument } from '#shared/records/knowledge';

import type { SelectOption } from '../../kit/select/select-option';
import { failureText } from '../../services/failure-text';
import { KnowledgeStore } from '../../services/knowledge-store';

/** So many choices have to be searched. */
export const MANY_MODELS = 6;

/** The models that documents can be indexed with. */
@Injectable()
export class EmbeddingModels {
  private readonly store = inject(KnowledgeStore);

  readonly options = signal<readonly SelectOption<EmbeddingModelOption>[]>([]);
  readonly loading = signal(true);
  readonly error = signal('');

  async load(): Promise<void> {
    this.loading.set(true);
    this.error.set('');
    try {
      const models = await this.store.embeddingModels();
      this.options.set(
        models.map((model) => ({ value: model, label: `${model.label} · ${model.providerLabel}` })),
      );
    } catch (error) {
      this.error.set(failureText(error, 'Available embedding models could not be loaded.'));
    } finally {
      this.loading.set(false);
    }
  }

  /** The model that a document was or will be indexed with, if it is still there, else the first. */
  modelFor({ embeddingSelection, index }: KnowledgeDocument): EmbeddingModelOption | null {
    const providerId = embeddingSelection?.providerId ?? index.indexEmbeddingProviderId;
    const model = embeddingSelection?.model ?? index.indexEmbeddingModel;
    const models = this.options().map(({ value }) => value);
    return (
      models.find((option) => option.providerId === providerId && option.model === model) ??
      models[0] ??
      null
    );
  }
}
