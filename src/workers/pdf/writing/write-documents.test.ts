/*
 * Takes source texts through toBlocks, toSlides and the generators and checks what comes out.
 * Generated files are opened again with exceljs, the office extractors or JSZip, so the
 * expectations speak of what a reader gets and not of bytes. Blocks and slides are also checked by
 * themselves, before a file format comes into play.
 */
import excel from 'exceljs';
import JSZip from 'jszip';
import { expect, test } from 'vitest';

import type { DocumentSource } from '#shared/worker-calls/document';

import { extractDocx } from '../office/extract-docx';
import { extractPptx } from '../office/extract-pptx';
import { toBlocks } from './blocks';
import { generateDocx } from './generate-docx';
import { generatePptx } from './generate-pptx';
import { generateXlsx } from './generate-xlsx';
import { toSlides } from './slides';

const markdown = (content: string, title?: string): DocumentSource => ({
  content,
  title,
  sourceFormat: 'markdown',
});

/**
 * A double holds about 17 digits, so these 120 decimals come back whole only if the cell stays
 * text.
 */
const THIRD = `0.${'3'.repeat(120)}`;

// An expected string is a block's type and its text. In the JSON case "2" moves ahead of "b",
// because JavaScript lists integer-like keys first once the text is parsed.
test.each<[string, DocumentSource, string[]]>([
  [
    'Markdown',
    markdown('# One\r\n## Two\n#### Four\n\n- a\n 2. b\n#c\n**d** *e* `f` [g](https://h.i)', 'T*'),
    ['h1 T*', 'h1 One', 'h2 Two', 'h3 Four', 'li a', 'li b', 'p #c', 'p d e f g'],
  ],
  [
    'HTML',
    {
      sourceFormat: 'html',
      content: '<style>p{}</style><h2 id="x">A</h2><p>B &amp; C</p><table><tr><td>1</td><td>2</td>',
    },
    ['h2 A', 'p B & C', 'p 1 | 2 |'],
  ],
  [
    'JSON',
    { sourceFormat: 'json', content: '{"b":1,"2":[]}' },
    ['p {', 'p   "2": [],', 'p   "b": 1', 'p }'],
  ],
])('reads the blocks of %s', (_, source, expected) => {
  expect(toBlocks(source).map(({ type, text }) => `${type} ${text}`)).toEqual(expected);
});

test('reads any text in time', () => {
  // CPU time in microseconds leaves out waiting for other processes. The limit is 3 seconds for 20
  // readings, ten parts in two formats.
  const before = process.threadCpuUsage();
  // Repeated openings without an end would make a backtracking pattern search the rest of the text
  // from each start, which takes quadratic time.
  for (const part of ['[', '[a](', '*', '`', '<', '<h1', '<style>', '# ', '\u001b[', '\u001b];a']) {
    const content = part.repeat(300_000);
    toBlocks(markdown(content));
    toBlocks({ content, sourceFormat: 'html' });
  }
  expect(process.threadCpuUsage(before).user).toBeLessThan(3_000_000);
});

// The zip 22.50 looks like a price, yet stays text beside 01.50: a column is judged as a whole.
// The id lies above 2 to the power of 53 and would be rounded as a number.
test.each<[string, DocumentSource, unknown[][]]>([
  [
    'a list of records',
    {
      sourceFormat: 'json',
      content: '[{"name":"Ada","age":36},{"name":"\\u001b[31mGrace\\u001b[0m","constructor":true}]',
    },
    [
      ['name', 'age', 'constructor'],
      ['Ada', 36],
      ['Grace', undefined, true],
    ],
  ],
  [
    'a record',
    {
      sourceFormat: 'json',
      content: '{"a":null,"b":{"c":1},"id":1234567890123456789,"card":4111111111111111}',
    },
    [
      ['Key', 'Value'],
      ['a'],
      ['b', '{"c":1}'],
      ['id', '1234567890123456789'],
      ['card', '4111111111111111'],
    ],
  ],
  [
    'a table in a text',
    markdown('| Name | Age |\n|---|:-:|\n| Ada | 36 |\n=1+1'),
    [['Name', 'Age'], ['Ada', '36'], ['=1+1']],
  ],
  [
    'amounts of a database, to be added up,',
    {
      sourceFormat: 'json',
      content: JSON.stringify([
        { price: '12.50', gross: '1.250', version: '1.10', zip: '01.50' },
        { price: '7.00', gross: '3.400', version: '1.9', zip: '22.50' },
        { price: '1.00', gross: '1.000', version: '2.0', zip: THIRD },
      ]),
    },
    [
      ['price', 'gross', 'version', 'zip'],
      [12.5, '1.250', '1.10', '01.50'],
      [7, '3.400', '1.9', '22.50'],
      [1, '1.000', '2.0', THIRD],
    ],
  ],
  [
    'a text longer than a cell',
    markdown('x'.repeat(40_000)),
    [['x'.repeat(32_767)], ['x'.repeat(7233)]],
  ],
])('writes %s into a sheet', async (_, source, expected) => {
  const workbook = new excel.Workbook();
  const bytes = await generateXlsx({
    ...source,
    title: " 'Bills: [1/2] of a year with a very long name",
  });
  // The fresh Uint8Array keeps a view into a larger pool from bringing foreign bytes along.
  await workbook.xlsx.load(new Uint8Array(bytes).buffer);
  const [sheet] = workbook.worksheets;
  // Excel allows 31 letters in a sheet name and none of : [ ] / in it, nor an apostrophe at its
  // start.
  expect(sheet?.name).toBe('Bills   1 2  of a year with a v');
  const rows: unknown[][] = [];
  // Columns count from 1 in exceljs, so place 0 of the values is empty and is cut off.
  sheet?.eachRow((row) => rows.push(Array.isArray(row.values) ? row.values.slice(1) : []));
  expect(rows).toEqual(expected);
});

test('goes on with the next slide where one is full', () => {
  const bullets = Array.from({ length: 20 }, (_, at) => `- ${at}`).join('\n');
  // These 2499 letters exceed the 1800 of a slide: the cut falls at the space at 1799 and leaves
  // 699, which need a slide of their own after 18 full lines.
  const long = 'word '.repeat(500).trim();
  const slides = toSlides(markdown(`Intro\n# A\n${bullets}\n### ${long}`, 'Title'));
  expect(slides.map(({ title, bullets: { length } }) => [title, length])).toEqual([
    ['Title', 1],
    ['A', 18],
    ['A', 2],
    ['A', 1],
    ['A', 1],
  ]);
  const words = slides.slice(3).flatMap((slide) => slide.bullets);
  // The cut drops the space it falls on, so joining with one restores the text.
  expect(words.join(' ')).toBe(long);
  expect(toSlides(markdown(' '))).toEqual([{ title: 'Slide', bullets: [' '] }]);
});

test('writes documents that an office opens, with all of the text', async () => {
  const source = markdown('# A & B\n- \u001b[31m<red>\u001b[0m\u0007 "x"', 'Report <1>');
  expect(await extractDocx(await generateDocx(source))).toBe(
    'Report <1>\n\nA & B\n\n<red> "x"\n\n',
  );
  expect(await extractDocx(await generateDocx(markdown('')))).toBe('\n\n');

  const presentation = await generatePptx(source);
  expect(await extractPptx(presentation)).toBe(
    '# Slide 1\nReport <1>\n\n# Slide 2\nA & B <red> "x"',
  );
  const archive = await JSZip.loadAsync(presentation);
  const read = async (path: string) => (await archive.file(path)?.async('string')) ?? '';
  // The space before id keeps r:id out. Slide ids start at 256, those of masters and layouts at 2
  // to the power of 31, and the last two must differ from each other across both parts.
  const ids = [await read('ppt/presentation.xml'), await read('ppt/slideMasters/slideMaster1.xml')]
    .join('')
    .match(/(?<= id=")\d{3,}/g);
  expect(ids).toEqual(['2147483648', '256', '257', '2147483649']);
});
