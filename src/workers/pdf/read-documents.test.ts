/*
 * Runs the handlers for PDFs, Word documents and workbooks from end to end, on files that are
 * built in memory and handed over as Base64. What a PDF is expected to give depends on the limits
 * in its reader: 20 characters decide whether it counts as written, and no more than 10 pages are
 * recognized. Workbooks are made with another library than the one under test, which shows that
 * the reader copes with XML that it did not shape itself.
 */
import { createCanvas, loadImage } from '@napi-rs/canvas';
import {
  Document,
  FootnoteReferenceRun,
  Packer,
  Paragraph,
  Table,
  TableCell,
  TableRow,
  TextRun,
} from 'docx';
import excel from 'exceljs';
import { expect, test } from 'vitest';

import { pdfOperations as operations } from './operations';
import { pdfOf } from './pdf.fixture';

/**
 * A signal made from no others never aborts.
 */
const context = { progress() {}, signal: AbortSignal.any([]) };
const encode = (bytes: Uint8Array) => ({ dataBase64: Buffer.from(bytes).toString('base64') });

test('reads the text of a PDF, up to a page', async () => {
  const pdf = encode(pdfOf(['Invoices of the year', 'Total 42'], ['The second page of it']));
  const all = await operations['pdf:extractFromBase64'](pdf, context);
  expect(all).toMatchObject({
    text: 'Invoices of the year\nTotal 42\n\nThe second page of it',
    pages: 2,
    info: { PDFFormatVersion: '1.4' },
  });
  // This property is only set once recognition has been tried, so its absence shows that a written
  // PDF without pictures returns early.
  expect(all).not.toHaveProperty('ocrApplied');
  const first = await operations['pdf:extractFromBase64']({ ...pdf, maxPages: 1 }, context);
  // The limit shortens the text, while the number of pages stays that of the whole file.
  expect(first).toMatchObject({ text: 'Invoices of the year\nTotal 42', pages: 2 });
});

test('draws pages within its limits', async () => {
  const pdf = encode(pdfOf(...Array.from({ length: 5 }, () => ['x'])));
  const draw = async (options: { maxPages?: number; scale?: number }) => {
    const { images, pageCount } = await operations['pdf:render']({ ...pdf, ...options }, context);
    const { width, height } = await loadImage(Buffer.from(images[0] ?? '', 'base64'));
    return { pageCount, drawn: images.length, width, height };
  };
  // A page measures 612 by 792 points, so this is a scale of 2, with four of the five pages drawn.
  // In the next case, the width is that of scale 1 although 0.5 was asked for, and 0 pages still
  // give one.
  expect(await draw({})).toEqual({ pageCount: 5, drawn: 4, width: 1224, height: 1584 });
  expect(await draw({ maxPages: 0, scale: 0.5 })).toMatchObject({ drawn: 1, width: 612 });
});

test('draws a photograph no larger than services take it', async () => {
  const [width, height] = [600, 800];
  const canvas = createCanvas(width, height);
  const grains = canvas.getContext('2d').createImageData(width, height);
  // Each byte differs from the one before by 138 modulo 251, which makes a grainy picture without
  // even areas.
  for (let at = 0; at < grains.data.length; at++) grains.data[at] = (at * 7919) % 251;
  canvas.getContext('2d').putImageData(grains, 0, 0);
  const photograph = { jpeg: await canvas.encode('jpeg'), width, height };
  const { images } = await operations['pdf:render'](encode(pdfOf(['Text'], photograph)), context);
  // These are the first letters of a PNG and of a JPEG in Base64: the page of text stays a PNG,
  // the photograph does not.
  expect(images.map((image) => image.slice(0, 4))).toEqual(['iVBO', '/9j/']);
});

test('reads scans, page by page, one file at a time', { timeout: 60_000 }, async () => {
  // The scan is made by drawing a written page and keeping only its picture, so the PDF built from
  // it holds no letters.
  const page = await operations['pdf:render'](encode(pdfOf(['Invoices of the year'])), context);
  const drawn = await loadImage(Buffer.from(page.images[0] ?? '', 'base64'));
  const { width, height } = drawn;
  const canvas = createCanvas(width, height);
  canvas.getContext('2d').drawImage(drawn, 0, 0);
  const scan = { jpeg: await canvas.encode('jpeg'), width, height };

  const pages: string[] = [];
  const progress = (message: string) => void pages.push(message);
  const extract = (pdf: Buffer) =>
    operations['pdf:extractFromBase64'](encode(pdf), { ...context, progress });
  // Both run at once. Neither file has any text of its own, so all their pages are recognized, and
  // those that yield text are headed by their number.
  const [read, blank] = await Promise.all([extract(pdfOf([], scan)), extract(pdfOf([]))]);
  expect(read).toMatchObject({ text: '[Page 2]\nInvoices of the year', ocrApplied: true });
  expect(blank).toMatchObject({ text: '', ocrApplied: false });
  // Two pages of the first file and one of the blank one.
  expect(pages).toHaveLength(3);
  // Without written text, all 11 pages are wanted. The limit of 10 leaves one unread.
  const long = Array.from({ length: 11 }, (_, at) => (at === 0 ? scan : []));
  expect(await extract(pdfOf(...long))).toMatchObject({ pages: 11, unreadScans: 1 });
  // The first page has 24 characters, enough for the PDF to count as written. Only the scan is
  // recognized, and its text takes the place of its page, without a heading.
  const letter = await extract(pdfOf(['Dear customer, see below'], scan));
  expect(letter.text).toBe('Dear customer, see below\n\nInvoices of the year');
  // The two messages must be neighbours: had the blank file been read in between, its own message
  // would separate them.
  expect(pages.join()).toContain('page 1 of 2,Reading the scanned page 2 of 2');
});

test('reads a Word document, with the breaks in its lines', async () => {
  // The break stands before "Oslo" inside one paragraph and gives a single line break, where the
  // end of a paragraph gives two.
  const address = [new TextRun('Main Street 1'), new TextRun({ text: 'Oslo', break: 1 })];
  const children = [new Paragraph({ children: address }), new Paragraph('Norway')];
  const bytes = await Packer.toBuffer(new Document({ sections: [{ children }] }));
  expect(await operations['document:extractDocxFromBase64'](encode(bytes), context)).toEqual({
    text: 'Main Street 1\nOslo\n\nNorway\n\n',
  });
});

test('reads the tables of a Word document by their columns, and its notes', async () => {
  const cell = (text: string, spans: { rowSpan?: number; columnSpan?: number } = {}) =>
    new TableCell({ ...spans, children: [new Paragraph(text)] });
  const table = new Table({
    rows: [
      new TableRow({ children: ['Name', 'Discount', 'Price'].map((text) => cell(text)) }),
      new TableRow({ children: [cell('Basic', { rowSpan: 2 }), cell(''), cell('10')] }),
      new TableRow({ children: [cell('5 %'), cell('20')] }),
      new TableRow({ children: [cell('Total', { columnSpan: 2 }), cell('30')] }),
    ],
  });
  const noted = new Paragraph({ children: [new TextRun('Prices'), new FootnoteReferenceRun(1)] });
  const footnotes = { 1: { children: [new Paragraph('Without VAT.')] } };
  const sections = [{ children: [noted, table, new Paragraph('End')] }];
  const bytes = await Packer.toBuffer(new Document({ footnotes, sections }));
  const { text } = await operations['document:extractDocxFromBase64'](encode(bytes), context);
  // The third row has only two cells of its own, since "Basic" reaches down into it; the leading
  // tab keeps "5 %" under "Discount". Likewise "Total" covers two columns and is followed by two
  // tabs.
  expect(text.trim().split('\n')).toEqual([
    'Prices[1]',
    '',
    'Name\tDiscount\tPrice',
    'Basic\t\t10',
    '\t5 %\t20',
    'Total\t\t30',
    '',
    'End',
    '',
    '[1] Without VAT.',
  ]);
});

test('hours, amounts and gaps of a workbook are read as it shows them, and written again', async () => {
  const workbook = new excel.Workbook();
  const sheet = workbook.addWorksheet('Work');
  // Letters in a format can mislead: the S and D behind "_" only leave room, and "[$-409]" names a
  // locale. The amount must stay a number all the same.
  const formats = ['h:mm', '[h]:mm', '#,##0.00\\ _R_S_D_-', '[$-409]h:mm:ss AM/PM;@', 'd. mmm'];
  // In days, 38.5 / 24 is more than one day and must show as 38:30, not 14:30. Below, -0.0625 is
  // an hour and a half below zero.
  sheet.addRow([8 / 24, 38.5 / 24, 1250.5, null, 45_000]);
  sheet.addRow([null, -0.0625, null, 0.5 + 5 / 86_400, null]);
  for (const [at, format] of formats.entries()) sheet.getColumn(at + 1).numFmt = format;
  // Cells count from 1, the formats from 0. Empty cells are passed over.
  sheet.eachRow((row) => row.eachCell((cell, at) => (cell.numFmt = formats[at - 1]!)));
  const read = async (bytes: Uint8Array) => {
    const { text } = await operations['document:extractXlsxFromBase64'](encode(bytes), context);
    // Drops the heading with the name of the sheet.
    return text.split('\n').slice(1);
  };
  const rows = await read(new Uint8Array(await workbook.xlsx.writeBuffer()));
  expect(rows).toEqual(['08:00,38:30,1250.5,,2023-03-15T00:00:00.000Z', ',-01:30,,12:00:05']);

  const records = [
    { start: '08:00', amount: 1250.5, paid: null },
    { start: null, amount: 3, paid: true },
  ];
  const input = { sourceFormat: 'json', content: JSON.stringify(records) } as const;
  const { dataBase64 } = await operations['document:generateXlsx']({ input }, context);
  const written = Buffer.from(dataBase64, 'base64');
  // The empty last cell of the first record leaves no comma behind, while the empty first cell of
  // the second one must keep its place.
  expect(await read(written)).toEqual(['start,amount,paid', '08:00,1250.5', ',3,true']);
});

test('a postal code or an id keeps the 0 in front that its cell shows', async () => {
  const workbook = new excel.Workbook();
  // Only whole numbers from 0 up are filled with zeros: 1067 becomes 01067, but -5 and 1.5 stay as
  // they are under the same format.
  const row = workbook.addWorksheet('Customers').addRow([1067, 17, -5, 1.5]);
  row.eachCell((cell, at) => (cell.numFmt = at === 2 ? '0000000' : '00000'));
  const bytes = new Uint8Array(await workbook.xlsx.writeBuffer());
  const { text } = await operations['document:extractXlsxFromBase64'](encode(bytes), context);
  expect(text).toBe('# Sheet: Customers\n01067,0000017,-5,1.5');
});

test('reads workbooks as tables, whatever their cells hold', async () => {
  const workbook = new excel.Workbook();
  const sheet = workbook.addWorksheet('Bills & more');
  sheet.addRow(['Date', 'Note', 'Paid', 'Sum']);
  // One cell of each kind: a date, a text in pieces, a boolean and a formula, of which the stored
  // result is read. The comma and quotes in the text force the quoting of CSV.
  const row = sheet.addRow([
    new Date('2024-03-01T12:00:00Z'),
    { richText: [{ text: 'so ' }, { text: 'called, "bold" <b>', font: { bold: true } }] },
    false,
    { formula: 'A1+0.1', result: 0.5 },
  ]);
  row.getCell(1).numFmt = 'dd.mm.yyyy';
  // A row with nothing but a space counts as empty and leaves no line.
  sheet.addRow([' ', null]);
  sheet.addRow([undefined, { text: 'a link', hyperlink: 'https://example.com' }, 1e21]);
  workbook.addWorksheet('Empty');
  workbook.addWorksheet('Beyond the limit');
  const payload = { ...encode(new Uint8Array(await workbook.xlsx.writeBuffer())), maxSheets: 2 };
  const { text } = await operations['document:extractXlsxFromBase64'](payload, context);
  // The empty sheet keeps its heading, with an empty line below, and the third sheet falls to the
  // limit of 2.
  expect(text.split('\n')).toEqual([
    '# Sheet: Bills & more',
    'Date,Note,Paid,Sum',
    '2024-03-01T12:00:00.000Z,"so called, ""bold"" <b>",false,0.5',
    ',a link,1e+21',
    '',
    '# Sheet: Empty',
    '',
  ]);
});
