/*
 * Writes a document as a Word file in memory, with one paragraph for each block from `toBlocks`.
 */
import type { DocumentSource } from '#shared/worker-calls/document';

import { type DocumentBlock, toBlocks } from './blocks';

export async function generateDocx(source: DocumentSource): Promise<Buffer> {
  const { Document, HeadingLevel, Packer, Paragraph } = await import('docx');
  // `satisfies` makes a block type without an entry here a compile error.
  const styles = {
    h1: { heading: HeadingLevel.HEADING_1 },
    h2: { heading: HeadingLevel.HEADING_2 },
    h3: { heading: HeadingLevel.HEADING_3 },
    li: { bullet: { level: 0 } },
    p: {},
  } satisfies Record<DocumentBlock['type'], object>;
  const children = toBlocks(source).map(
    ({ type, text }) => new Paragraph({ ...styles[type], text }),
  );
  // A source without blocks still gets one empty paragraph as its body.
  if (children.length === 0) children.push(new Paragraph(''));
  return Packer.toBuffer(new Document({ sections: [{ children }] }));
}
