import { openOfficeFile } from './office-file';

/** What the reader finds in a Word document. */
interface Part {
  readonly type: string;
  readonly value?: string;
  readonly children?: readonly Part[];
  /** Of a cell: how many columns and rows it covers. */
  readonly colSpan?: number;
  readonly rowSpan?: number;
}

interface WordDocument extends Part {
  readonly notes: { resolve(reference: Part): { readonly body: readonly Part[] } | null };
}

/** The text of the paragraphs, tables and notes of a Word document. */
export async function extractDocx(bytes: Buffer): Promise<string> {
  const { paths, read } = await openOfficeFile(bytes);
  // The reader below believes what a file says about its size. This one does not.
  for (const path of paths) await read(path);
  const { default: mammoth } = await import('mammoth');
  let text = '';
  // Its own texts leave out line breaks, which glues the words around them.
  const transformDocument = (document: WordDocument): Part => {
    text = documentText(document);
    return { ...document, children: [] };
  };
  await mammoth.convertToHtml({ buffer: bytes }, { transformDocument });
  return text;
}

/** The notes stand at the end, each with the number that it has in the text. */
function documentText(document: WordDocument): string {
  const references: Part[] = [];
  const text = textOf(document, references);
  const notes = references.map((reference, at) => {
    const body = document.notes.resolve(reference)?.body ?? [];
    return `[${at + 1}] ${body
      .map((part) => textOf(part, []))
      .join('')
      .trim()}\n\n`;
  });
  return text + notes.join('');
}

const SPACES = new Map([
  ['tab', '\t'],
  ['break', '\n'],
]);

function textOf(part: Part, references: Part[]): string {
  const { type, value, children = [] } = part;
  if (type === 'noteReference') return `[${references.push(part)}]`;
  if (type === 'table') return `${tableText(children, references)}\n\n`;
  const text =
    SPACES.get(type) ?? value ?? children.map((child) => textOf(child, references)).join('');
  return type === 'paragraph' ? `${text}\n\n` : text;
}

/** No table of an office has more columns. */
const MOST_COLUMNS = 63;

/** A line for each row, with a tab between its cells, so that each stands in its own column. */
function tableText(rows: readonly Part[], references: Part[]): string {
  /** How many of the next rows a cell above reaches into, by column. */
  const covered: number[] = [];
  const lines = rows.map(({ children = [] }) => {
    const line: string[] = [];
    const skipCovered = () => {
      for (let left = covered[line.length]; left; left = covered[line.length]) {
        covered[line.length] = left - 1;
        line.push('');
      }
    };
    for (const cell of children) {
      skipCovered();
      const text = textOf(cell, references).trim().replace(/\s+/g, ' ');
      const { colSpan = 1, rowSpan = 1 } = cell;
      for (let column = 0; column < Math.min(colSpan, MOST_COLUMNS); column++) {
        covered[line.length] = rowSpan - 1;
        line.push(column === 0 ? text : '');
      }
    }
    skipCovered();
    return line.join('\t').trimEnd();
  });
  return lines.filter(Boolean).join('\n');
}
