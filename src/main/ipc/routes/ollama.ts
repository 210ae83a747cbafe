/*
 * Manages the local model runtime and its models: health, installation, catalog, pulls,
 * qualification and deletion. Requests that may name their own address and headers go through
 * runtimeOf, which falls back to the current target. Install progress and the qualification queue
 * reach the window as events. The exported function registers the handlers and then subscribes to
 * queue changes.
 */
import { IPC_EVENTS } from '#shared/channels';
import * as channels from '#shared/channels/ollama';
import type { QualificationQueue } from '#shared/records/local-model';

import { desktop } from '../../../desktop/desktop';
import { eventBus } from '../../core/event-bus';
import { estimateCustomTagCompatibility } from '../../local-models/custom-tag';
import { cancelRuntimeInstall, installOllamaRuntime } from '../../local-models/install-runtime';
import { localModelService, type Runtime } from '../../local-models/local-model-service';
import { cancelPull } from '../../local-models/pull-model';
import { getRuntimeStatus } from '../../local-models/runtime-health';
import { OLLAMA_DOWNLOAD_URL } from '../../local-models/runtime-publisher';
import { getTargetBaseUrl, getTargetHeaders } from '../../providers/runtime/runtime-target';
import { cancelModelClassification } from '../../providers/classification/classify-model';
import {
  onQualificationQueueChange,
  qualificationQueueState,
} from '../../providers/classification/classification-queue';
import { routesFor } from '../handle';

const register = routesFor(channels, {
  // The target address is used only when baseUrl is left out; the headers are passed on as they
  // came.
  checkHealth: ({ baseUrl = getTargetBaseUrl(), headers }) => getRuntimeStatus(baseUrl, headers),
  openDownloadPage: () => desktop().system.openAddress(OLLAMA_DOWNLOAD_URL),
  installRuntime: async () => {
    await installOllamaRuntime((progress) =>
      eventBus.publish(IPC_EVENTS.ollamaRuntimeProgress, progress),
    );
    // Reached only after the installation has resolved; a failure rejects the request instead.
    return { installed: true, running: true };
  },
  cancelInstall: () => ({ cancelled: cancelRuntimeInstall() }),
  getCatalog: async (input) => {
    // The catalog comes first, so if reading it fails, no queue state is published.
    const catalog = await localModelService.catalog(runtimeOf(input));
    // A window that has just opened knows nothing of the queue.
    tellQueue(qualificationQueueState());
    return catalog;
  },
  qualifyModel: ({ tag, category, ...input }) => {
    // Not awaited: the answer says that the model was queued, not that it has qualified. Later
    // changes arrive through the queue event.
    localModelService.qualify(tag, category, runtimeOf(input));
    return { queued: true };
  },
  cancelQualification: ({ tag, baseUrl = getTargetBaseUrl() }) => ({
    cancelled: cancelModelClassification(baseUrl, tag),
  }),
  estimateCustomTag: ({ tag }) => estimateCustomTagCompatibility(tag),
  pullModel: async ({ tag, ...input }) => {
    // The answer waits for the whole pull, so the tag comes back only once it has succeeded.
    await localModelService.pull(tag, runtimeOf(input));
    return { tag };
  },
  cancelPull: ({ tag, baseUrl }) => ({ cancelled: cancelPull(tag, baseUrl) }),
  deleteModel: async ({ tag, ...input }) => ({
    success: await localModelService.delete(tag, runtimeOf(input)),
  }),
});

export const ollamaRoutes = (): void => {
  register();
  // Attached together with the handlers, so queue changes are published without the window having
  // to ask for them.
  onQualificationQueueChange(tellQueue);
};

/**
 * Shared by the catalog request and the queue subscription, so both send the same event with the
 * same shape.
 */
function tellQueue(queue: QualificationQueue): void {
  eventBus.publish(IPC_EVENTS.ollamaQualificationQueue, queue);
}

/** The headers of an agent go to its own address only, unless the window names others. */
function runtimeOf({
  baseUrl,
  headers,
}: {
  readonly baseUrl?: string;
  readonly headers?: Runtime['headers'];
}): Runtime {
  // An address named by the caller gets the caller's headers or none: a request with a baseUrl and
  // no headers yields an empty object. Falling back to the target's headers here would send them
  // to a different address.
  if (baseUrl !== undefined) return { baseUrl, headers: headers ?? {} };
  // Read once, so that the address and the headers looked up for it belong together.
  const target = getTargetBaseUrl();
  // Headers from the caller replace the target's altogether; the two sets are not merged. An empty
  // object counts as given, so it also keeps the target's headers out.
  return { baseUrl: target, headers: headers ?? getTargetHeaders(target) };
}
