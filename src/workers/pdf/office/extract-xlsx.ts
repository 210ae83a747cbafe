/*
 * Turns the bytes of a workbook into one text, a section for each worksheet. The workbook part and
 * its relationships lead to everything else: first to the shared texts and styles, which the cells
 * of all sheets point into and which must therefore be read before any sheet, then to the sheets
 * in the order in which the workbook lists them. Rows are streamed from the XML of a sheet
 * straight into lines of CSV.
 */
import { type OfficeFile, openOfficeFile } from './office-file';
import { attribute, parseRelationships, relationshipsOf } from './relationships';
import { readRows, readSharedTexts, readStyles, type SharedByCells } from './sheet-cells';
import { tagsOf } from './xml-text';

const WORKBOOK = 'xl/workbook.xml';

/** Each sheet of a workbook as a heading with its rows below, as lines of CSV. */
export async function extractXlsx(bytes: Buffer, maxSheets = Infinity): Promise<string> {
  const file = await openOfficeFile(bytes);
  const workbook = await file.read(WORKBOOK);
  if (workbook === undefined) throw new Error('This file holds no workbook.');
  const relationships = (await file.read(relationshipsOf(WORKBOOK))) ?? '';
  const targets = parseRelationships(relationships, WORKBOOK);
  const readFirst = async (type: string) => {
    // Only the end of the type is compared, whatever namespace stands before it. A workbook
    // without such a part gets an empty text, and so no shared texts or styles.
    const found = targets.values().find((target) => target.type.endsWith(type));
    return (found && (await file.read(found.path))) ?? '';
  };
  const shared: SharedByCells = {
    texts: readSharedTexts(await readFirst('/sharedStrings')),
    styles: readStyles(await readFirst('/styles')),
    startsIn1904: /\sdate1904\s*=\s*["'](?:1|true)/.test(workbook),
  };

  const sheets = [...tagsOf(workbook, 'sheet')].flatMap(({ attributes }) => {
    // The name is used as a pattern, so any prefix before ":id" will do, while "sheetId" does not
    // match.
    const target = targets.get(attribute(attributes, '\\w+:id') ?? '');
    // All others show a chart.
    if (!target?.type.endsWith('/worksheet')) return [];
    return [{ name: attribute(attributes, 'name') ?? '', path: target.path }];
  });
  const sections: string[] = [];
  // Charts are gone by now, so they do not count towards the limit.
  for (const { name, path } of sheets.slice(0, maxSheets)) {
    sections.push(`# Sheet: ${name}\n${rowsToCsv(readRows(await readSheet(file, path), shared))}`);
  }
  return sections.join('\n\n');
}

async function readSheet(file: OfficeFile, path: string): Promise<string> {
  const xml = await file.read(path);
  // Failing is deliberate here: an empty section would look like a sheet without data.
  if (xml === undefined) throw new Error('This workbook is damaged: one of its sheets is missing.');
  return xml;
}

/** Rows without any text are left out. */
function rowsToCsv(rows: Iterable<readonly string[]>): string {
  const lines: string[] = [];
  for (const row of rows) {
    // Holes arrive in csvCell as undefined and become empty cells. A row ends at its last filled
    // cell, so it gets no trailing commas.
    if (row.some((cell) => cell.trim())) lines.push(Array.from(row, csvCell).join(','));
  }
  return lines.join('\n');
}

const csvCell = (cell = '') => (/[",\r\n]/.test(cell) ? `"${cell.replaceAll('"', '""')}"` : cell);
