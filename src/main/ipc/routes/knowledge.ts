/*
 * Serves the knowledge base: documents, file selection, import, search and embedding indexes.
 * Plain requests go straight to one service, while an import runs through ragService and reports
 * its progress as events on the event bus, apart from the final answer. Updating, replacing a file
 * and importing all answer with a freshly read document list.
 */
import * as channels from '#shared/channels/knowledge';
import { IPC_EVENTS } from '#shared/channels';
import type { KnowledgeImportProgress } from '#shared/records/knowledge';

import { eventBus } from '../../core/event-bus';
import {
  listInstalledEmbeddingModels,
  validateEmbeddingSelection,
} from '../../knowledge/embedding-provider';
import { filesAt } from '../../knowledge/discover-files';
import { knowledgeIndexService } from '../../knowledge/knowledge-index-service';
import { knowledgeService } from '../../knowledge/knowledge-service';
import { ragService, selectFiles } from '../../knowledge/rag-service';
import { routesFor } from '../handle';

const tellImport = (progress: KnowledgeImportProgress) =>
  eventBus.publish(IPC_EVENTS.knowledgeImportProgress, progress);

export const knowledgeRoutes = routesFor(channels, {
  list: () => knowledgeService.list(),
  get: ({ id }) => knowledgeService.get(id),
  add: (document) => knowledgeService.addWithProgress(document, tellImport),
  // The id picks the document and the remaining fields form the change. The list is read after the
  // update has settled, so it shows the new state.
  async update({ id, ...change }) {
    await knowledgeService.update(id, change);
    return knowledgeService.list();
  },
  remove: ({ id }) => knowledgeService.remove(id),
  search: ({ query, k }) => knowledgeService.retrieve(query, k),
  selectFiles: async () => ({ filePaths: await selectFiles() }),
  async filesAt({ paths }) {
    const { files, skipped } = await filesAt(paths);
    return { filePaths: files, skipped };
  },
  async replaceFile({ id, filePath }) {
    await ragService.replaceDocumentFile(id, filePath);
    return knowledgeService.list();
  },
  async ingestFiles({ filePaths, operationId, embeddingSelection, ...options }) {
    // Takes the import fields out of the options; mode keeps whatever is left, including
    // enhanceWithAi, for the step after the import.
    const { tags, title, start, total, ...mode } = options;
    // The embedding selection is validated while the arguments are built, so if that throws, no
    // file is touched. Progress is published only when the caller gave an operationId, which lets
    // the window match events to its import.
    const { documents, skipped } = await ragService.ingestFiles(
      filePaths,
      {
        tags,
        title,
        start,
        total,
        embeddingSelection: validateEmbeddingSelection(embeddingSelection),
      },
      (progress) => operationId && tellImport({ operationId, ...progress }),
    );
    // Only an explicit false sets the mode on the new documents; when enhanceWithAi is left out,
    // they stay as the import made them.
    if (mode.enhanceWithAi === false) {
      for (const { id } of documents) knowledgeService.setAnsweringMode(id, mode);
    }
    // documents is the whole list, not just this import. If two documents came out of it, created
    // is 2 and createdIds holds their two ids.
    return {
      documents: knowledgeService.list(),
      created: documents.length,
      createdIds: documents.map(({ id }) => id),
      skipped,
    };
  },
  embeddingModels: listInstalledEmbeddingModels,
  indexDocument: ({ id, embeddingSelection }) =>
    knowledgeIndexService.indexDocument(id, embeddingSelection),
  indexPending: () => knowledgeIndexService.indexPending(),
  listRetrievable: () => knowledgeService.listRetrievable(),
  vectorAvailability: () => knowledgeService.vectorAvailability(),
});
