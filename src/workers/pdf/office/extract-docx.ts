import { openOfficeFile } from './office-file';

/** The text of the paragraphs and tables of a Word document. */
export async function extractDocx(bytes: Buffer): Promise<string> {
  const { paths, read } = await openOfficeFile(bytes);
  // The reader below believes what a file says about its size. This one does not.
  for (const path of paths) await read(path);
  const { default: mammoth } = await import('mammoth');
  const { value } = await mammoth.extractRawText({ buffer: bytes });
  return value;
}
