import { DOCUMENT_OPS, PDF_OPS } from '#shared/worker-calls/document';

import { runWorker } from '../runtime/run-worker';

/** This worker is still to be built. Until then, who asks for a document is told so. */
function refuse(): never {
  throw new Error('Reading and writing documents is not part of this version of Orvane yet.');
}

const operations = Object.values({ ...PDF_OPS, ...DOCUMENT_OPS });
runWorker<'pdf'>(Object.fromEntries(operations.map((operation) => [operation, refuse])));
