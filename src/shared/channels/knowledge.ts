import { MINUTE, commandGroup, eventGroup, notYet } from '#shared/commands/declare';

export const events = eventGroup({
  /** Progress of importing a knowledge document (splitting into chunks and saving). */
  knowledgeImportProgress: notYet(),
  /** Progress of indexing one document. */
  knowledgeIndexProgress: notYet(),
});

/** Knowledge documents, ingestion, indexing and search. */
export const commands = commandGroup('knowledge', {
  list: {},
  get: {},
  add: {},
  update: {},
  remove: {},
  search: {},
  selectFiles: { timeLimit: 30 * MINUTE },
  replaceFile: {
    timeLimit: 5 * MINUTE,
    keptAliveBy: events.knowledgeIndexProgress,
    slowAfter: 10 * MINUTE,
  },
  ingestFiles: {
    timeLimit: 5 * MINUTE,
    keptAliveBy: events.knowledgeIndexProgress,
    slowAfter: 10 * MINUTE,
  },
  embeddingModels: {},
  indexDocument: {
    timeLimit: 5 * MINUTE,
    keptAliveBy: events.knowledgeIndexProgress,
    slowAfter: 10 * MINUTE,
  },
  indexPending: {
    timeLimit: 5 * MINUTE,
    keptAliveBy: events.knowledgeIndexProgress,
    slowAfter: 10 * MINUTE,
  },
  listRetrievable: {},
  vectorAvailability: {},
});

export const contracts = () => ({
  list: notYet('The knowledge base'),
  get: notYet('The knowledge base'),
  add: notYet('The knowledge base'),
  update: notYet('The knowledge base'),
  remove: notYet('The knowledge base'),
  search: notYet('The knowledge base'),
  selectFiles: notYet('The knowledge base'),
  replaceFile: notYet('The knowledge base'),
  ingestFiles: notYet('The knowledge base'),
  embeddingModels: notYet('The knowledge base'),
  indexDocument: notYet('The knowledge base'),
  indexPending: notYet('The knowledge base'),
  listRetrievable: notYet('The knowledge base'),
  vectorAvailability: notYet('The knowledge base'),
});
