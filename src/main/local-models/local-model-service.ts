/*
 * Joins the operations on a runtime's models with their consequences elsewhere in the application.
 * Once the runtime has answered, the model lists of the agents at that address are brought in
 * step, and new or unmeasured models are queued for classification. Progress and results do not
 * come back to the caller but are published on the event bus. Failures to update the agents are
 * logged and go no further, while errors from a pull or a deletion reach the caller.
 */
import {
  capabilitiesFromCatalogCategory,
  declaredCapabilitiesFromModelName,
} from '#shared/ai/model-capabilities';
import { canonicalOllamaTag } from '#shared/ai/model-names';
import { IPC_EVENTS } from '#shared/channels';
import type { OllamaCatalog, OllamaPullProgress } from '#shared/records/local-model';

import { eventBus } from '../core/event-bus';
import { createLogger } from '../core/logger';
import {
  queueAutoClassification,
  queueClassificationForUnmeasured,
  type Settled,
} from '../providers/classification/classification-queue';
import { providerService } from '../providers/provider-service';
import { deleteModel } from './delete-model';
import { getCatalog } from './model-catalog';
import { pullModel } from './pull-model';
import type { RuntimeHeaders } from '../providers/runtime/runtime-request';

// The models of a runtime together with the agents that use it, and with what they are good for.

const log = createLogger('ipc:ollama');

/** A runtime, and what to send with each request to it. */
export interface Runtime {
  readonly baseUrl: string;
  readonly headers: RuntimeHeaders;
}

export const localModelService = {
  /** Agents take over the models that the runtime has; those never measured are measured soon. */
  async catalog({ baseUrl, headers }: Runtime): Promise<OllamaCatalog> {
    // Adoption needs the finished catalogue, because only its merged entries tell which models are
    // installed.
    const catalog = await getCatalog(baseUrl, headers);
    const installed = catalog.models.filter(({ isInstalled }) => isInstalled);
    adopt(
      baseUrl,
      installed.map(({ tag }) => tag),
    );
    queueClassificationForUnmeasured(catalog, headers, (outcome) =>
      tellOutcome(outcome.model, baseUrl, outcome),
    );
    return catalog;
  },

  async pull(tag: string, { baseUrl, headers }: Runtime): Promise<void> {
    // If the pull throws, nothing below runs, so agents never gain a model that did not arrive.
    await pullModel(tag, baseUrl, tellProgress, headers);
    // Agents and the queue use the canonical form, so phi4 is recorded as phi4:latest.
    const model = canonicalOllamaTag(tag);
    syncOllamaModelsSafely(baseUrl, model, 'add');
    queueAutoClassification({
      baseUrl,
      model,
      headers,
      declared: declaredCapabilitiesFromModelName(model),
      // The result is published under the tag that the caller gave, the same one it asked to pull,
      // and not under the canonical form.
      onSettled: (outcome) => tellOutcome(tag, baseUrl, outcome),
    });
  },

  async delete(tag: string, { baseUrl, headers }: Runtime): Promise<boolean> {
    const success = await deleteModel(tag, baseUrl, headers);
    // Agents lose the model only when the runtime confirmed the deletion; otherwise they would
    // miss one that still exists.
    if (success) syncOllamaModelsSafely(baseUrl, canonicalOllamaTag(tag), 'remove');
    return success;
  },

  /** Measures a model afresh, when its turn has come. */
  qualify(tag: string, category: string | undefined, { baseUrl, headers }: Runtime): void {
    // Unlike a pull, this sets force and passes the tag on unchanged. It returns at once, and the
    // result comes later as an event.
    queueAutoClassification({
      baseUrl,
      model: tag,
      headers,
      declared: declaredForTag(tag, category),
      force: true,
      onSettled: (outcome) => tellOutcome(tag, baseUrl, outcome),
    });
  },
};

function declaredForTag(tag: string, category: string | undefined) {
  // What the category says comes before what the name says, and the Set drops capabilities that
  // both declare.
  const byCategory = category === undefined ? [] : capabilitiesFromCatalogCategory(category);
  return [...new Set([...byCategory, ...declaredCapabilitiesFromModelName(tag)])];
}

const tellProgress = (progress: OllamaPullProgress): void =>
  eventBus.publish(IPC_EVENTS.ollamaPullProgress, progress);

function tellOutcome(tag: string, baseUrl: string, outcome: Settled): void {
  // An outcome need not hold both fields. The missing one is sent as null, so that listeners find
  // the same shape each time.
  const profile = 'profile' in outcome ? outcome.profile : null;
  const error = 'error' in outcome ? outcome.error : null;
  eventBus.publish(IPC_EVENTS.ollamaQualificationChanged, { tag, baseUrl, profile, error });
}

function adopt(baseUrl: string, tags: readonly string[]): void {
  // The catalogue is still worth returning when the agents cannot be updated, so the error stops
  // here.
  try {
    const adopted = providerService.adoptInstalledOllamaModels(baseUrl, tags);
    if (adopted.length > 0)
      log.info('Adopted models found on the local daemon', { baseUrl, adopted });
  } catch (error) {
    log.warn('Could not reconcile installed Ollama models with the configured Agents', { error });
  }
}

/** The model is there, or gone, whether or not the agents can be told. */
function syncOllamaModelsSafely(baseUrl: string, tag: string, action: 'add' | 'remove'): void {
  // An error let through here would make a finished pull look failed and would skip the
  // classification queued after it.
  try {
    providerService.syncOllamaModelsForBaseUrl(baseUrl, tag, action);
  } catch (error) {
    log.warn('Provider model-list sync failed after a successful pull/delete', {
      baseUrl,
      tag,
      action,
      error,
    });
  }
}
