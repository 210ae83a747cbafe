import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';

import type { PDFDocumentProxy } from 'pdfjs-dist';

/** Opens a PDF for as long as `use` works with it. */
export async function withPdf<Result>(
  bytes: Uint8Array,
  use: (document: PDFDocumentProxy) => Promise<Result>,
): Promise<Result> {
  const { getDocument, VerbosityLevel } = await import('pdfjs-dist/legacy/build/pdf.mjs');
  const folder = dirname(createRequire(import.meta.url).resolve('pdfjs-dist/package.json'));
  // It insists on this slash, on Windows too.
  const dataFolder = (name: string) => `${join(folder, name)}/`;
  const task = getDocument({
    // It takes the bytes over.
    data: new Uint8Array(bytes),
    verbosity: VerbosityLevel.ERRORS,
    // Files leave out the common fonts. These come along, so that each machine reads them alike.
    useSystemFonts: false,
    standardFontDataUrl: dataFolder('standard_fonts'),
    cMapUrl: dataFolder('cmaps'),
    // Scans in the formats JPEG 2000 and JBIG2 stay blank without it.
    wasmUrl: dataFolder('wasm'),
    iccUrl: dataFolder('iccs'),
  });
  try {
    return await use(await task.promise);
  } catch (error) {
    if (error instanceof Error && error.name === 'PasswordException') {
      throw new Error('This PDF is protected with a password. Save a copy without it.');
    }
    if (error instanceof Error && error.name === 'InvalidPDFException') {
      throw new Error('This file is no PDF, or it is damaged.');
    }
    throw error;
  } finally {
    await task.destroy();
  }
}
