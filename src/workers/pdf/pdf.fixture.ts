/** A page holds lines of text, or a picture that fills it, as a scanner makes them. */
type Page = readonly string[] | { readonly jpeg: Buffer; readonly width: number; height: number };

/** A small PDF whose letters are not in the file, as those of most files are. */
export function pdfOf(...pages: readonly Page[]): Buffer {
  // An object's number is its place in this list plus one, so the order of the calls to add
  // decides what the fixed references "2 0 R" and "3 0 R" mean.
  const objects: Buffer[] = [];
  const add = (text: string, stream?: Buffer) => {
    // Only the first ">>" is replaced, so the dictionary of a stream must not hold another one.
    const head = stream ? text.replace('>>', `/Length ${stream.length}>>\nstream\n`) : text;
    const tail = stream ? '\nendstream\nendobj\n' : '\nendobj\n';
    const begin = Buffer.from(`${objects.length + 1} 0 obj\n${head}`);
    objects.push(Buffer.concat([begin, stream ?? Buffer.of(), Buffer.from(tail)]));
    return `${objects.length} 0 R`;
  };
  // Three objects come first, then three for each page, the page itself last: the first page is
  // object 6, the second is 9. That is why a page without a picture adds a "null" below.
  const kids = pages.map((_, index) => `${4 + index * 3 + 2} 0 R`);
  add('<</Type/Catalog/Pages 2 0 R>>');
  add(`<</Type/Pages/Count ${pages.length}/Kids[${kids.join(' ')}]>>`);
  add('<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>');
  for (const page of pages) {
    const isScan = 'jpeg' in page;
    const picture = isScan
      ? add(
          `<</Type/XObject/Subtype/Image/Width ${page.width}/Height ${page.height}/ColorSpace/DeviceRGB/BitsPerComponent 8/Filter/DCTDecode>>`,
          page.jpeg,
        )
      : add('null');
    // Lines go in unescaped, so they must hold no backslash or unpaired parenthesis.
    const drawing = isScan
      ? 'q 612 0 0 792 0 0 cm /I Do Q'
      : page.map((line, at) => `BT /F 24 Tf 60 ${700 - at * 40} Td (${line}) Tj ET`).join('\n');
    const contents = add('<<>>', Buffer.from(drawing));
    add(
      `<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Contents ${contents}/Resources<</Font<</F 3 0 R>>${isScan ? `/XObject<</I ${picture}>>` : ''}>>>>`,
    );
  }
  const header = Buffer.from('%PDF-1.4\n');
  let offset = header.length;
  const places = objects.map((object) => {
    // The format demands exactly 20 bytes for each entry, hence the padding and the space before
    // the line break.
    const place = `${String(offset).padStart(10, '0')} 00000 n \n`;
    offset += object.length;
    return place;
  });
  const size = objects.length + 1;
  // By now the offset has passed all objects and is where the table begins.
  const end = `xref\n0 ${size}\n0000000000 65535 f \n${places.join('')}trailer\n<</Size ${size}/Root 1 0 R>>\nstartxref\n${offset}\n%%EOF`;
  return Buffer.concat([header, ...objects, Buffer.from(end)]);
}
