import { openOfficeFile } from './office-file';

/** What the reader finds in a Word document. */
interface Part {
  readonly type: string;
  readonly value?: string;
  readonly children?: readonly Part[];
}

/** The text of the paragraphs and tables of a Word document. */
export async function extractDocx(bytes: Buffer): Promise<string> {
  const { paths, read } = await openOfficeFile(bytes);
  // The reader below believes what a file says about its size. This one does not.
  for (const path of paths) await read(path);
  const { default: mammoth } = await import('mammoth');
  let text = '';
  // Its own texts leave out line breaks, which glues the words around them.
  const transformDocument = (document: Part): Part => {
    text = textOf(document);
    return { ...document, children: [] };
  };
  await mammoth.convertToHtml({ buffer: bytes }, { transformDocument });
  return text;
}

const SPACES = new Map([
  ['tab', '\t'],
  ['break', '\n'],
]);

function textOf({ type, value, children = [] }: Part): string {
  const text = SPACES.get(type) ?? value ?? children.map(textOf).join('');
  return type === 'paragraph' ? `${text}\n\n` : text;
}
