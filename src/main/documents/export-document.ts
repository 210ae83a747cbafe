import { printableText } from '#node/printable-text';
import type { DocumentSource } from '#shared/worker-calls/document';
import { WORKER_OPS } from '#shared/worker-calls/operations';

import { desktop } from '../../desktop/desktop';
import { workerPool } from '../workers/worker-pool';
import { toHtmlDocument } from './html-document';

export const EXPORT_EXTENSION = {
  pdf: '.pdf',
  docx: '.docx',
  xlsx: '.xlsx',
  pptx: '.pptx',
} as const;
export type ExportTarget = keyof typeof EXPORT_EXTENSION;

const TIME_LIMIT_MS = 120_000;

const GENERATORS = {
  docx: WORKER_OPS.document.generateDocx,
  xlsx: WORKER_OPS.document.generateXlsx,
  pptx: WORKER_OPS.document.generatePptx,
} as const;

/** Turns a text into the bytes of a document, for the caller to write. */
export async function exportDocument(
  source: DocumentSource,
  target: ExportTarget,
  { signal }: { readonly signal?: AbortSignal } = {},
): Promise<Uint8Array> {
  if (target === 'pdf') {
    const content = printableText(source.content);
    return desktop().system.printToPdf(toHtmlDocument({ ...source, content }));
  }
  const options = { timeoutMs: TIME_LIMIT_MS, signal };
  const { dataBase64 } = await workerPool.call(
    'pdf',
    GENERATORS[target],
    { input: source },
    options,
  );
  return Buffer.from(dataBase64, 'base64');
}
