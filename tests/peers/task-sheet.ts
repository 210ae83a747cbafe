/*
 * Imitates a spreadsheet service over HTTP, with the caller's own rows array as its storage, so
 * edits by requests and by the test are visible to both at once. The handler takes cell positions
 * from the path, answers reads first, and then parses a body to delete, append or overwrite.
 * Written cells pass through entered, which turns input into shown text.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { json } from 'node:stream/consumers';

type Cell = string | number | null;

export interface TaskSheet {
  readonly baseUrl: string;
  /** As people see it, with the headings. Others may work in it meanwhile. */
  readonly rows: string[][];
  stop(): void;
}

/** Its tools, by the names that the Task Tracker calls. */
export const SHEET_ENDPOINTS = [
  endpoint('read-range', 'GET', '/values/{range}', ['majorDimension']),
  endpoint('update-range', 'PUT', '/values/{range}', ['valueInputOption']),
  endpoint('append-row', 'POST', '/values/{range}:append', [
    'valueInputOption',
    'insertDataOption',
  ]),
  endpoint('get-spreadsheet', 'GET', ''),
  endpoint('batch-update', 'POST', ':batchUpdate'),
];

function endpoint(
  id: string,
  method: 'GET' | 'PUT' | 'POST',
  path: string,
  params: readonly string[] = [],
) {
  // The spread of false adds nothing, so GET endpoints carry no bodyTemplate.
  return {
    id,
    name: id,
    method,
    path: `/v4/spreadsheets/{spreadsheetId}${path}`,
    params: params.map((key) => ({ key, value: '' })),
    ...(method !== 'GET' && { bodyTemplate: '{}' }),
  };
}

/** A spreadsheet on the web with a tab "Tasks", which reads what is entered as a formula or a text. */
export async function startTaskSheet(rows: string[][]): Promise<TaskSheet> {
  const server = createServer(async (request, response) => {
    const path = decodeURIComponent(new URL(request.url ?? '', 'http://sheet').pathname);
    const answer = (body: object) => void response.end(JSON.stringify(body));
    // "!A2:C5" gives A2 and C5; a lone "!C3" serves as both ends.
    const [, first = '', last = first] = /!([A-Z]\d*):?([A-Z]\d*)?/.exec(path) ?? [];
    const column = first.charCodeAt(0) - 'A'.charCodeAt(0);
    // Sheet rows count from 1 and the array from 0: C3 becomes column 2, row 2.
    const row = Number(first.slice(1)) - 1;
    if (request.method === 'GET' && !path.includes('/values/')) {
      const titles = ['Notes', 'Tasks'];
      return answer({
        sheets: titles.map((title, index) => ({ properties: { title, sheetId: index * 70 } })),
      });
    }
    if (request.method === 'GET') {
      // The last row number, counted from 1, equals the exclusive end counted from 0: A2:C5 is
      // slice(1, 5). An end without a number, as in A2:C, reads to the last row.
      const values = rows.slice(row, Number(last.slice(1)) || undefined);
      return answer({ range: `Tasks!${first}:${last}`, majorDimension: 'ROWS', values });
    }
    // Reads have returned by now; parsing their empty body as JSON would fail.
    const body = (await json(request)) as {
      values: Cell[][];
      requests: { deleteDimension: { range: Record<string, unknown> } }[];
    };
    if (path.endsWith(':batchUpdate')) {
      for (const { deleteDimension } of body.requests) {
        const { sheetId, startIndex, endIndex } = deleteDimension.range;
        // 70 is the id given above to "Tasks". Deletions run in order, so each one shifts the
        // indexes that later ones see.
        if (sheetId === 70) rows.splice(Number(startIndex), Number(endIndex) - Number(startIndex));
      }
    } else if (path.endsWith(':append')) {
      rows.push(...body.values.map((cells) => cells.map((cell) => entered(cell, ''))));
    } else {
      const cells = rows[row] ?? [];
      body.values[0]?.forEach((cell, index) => {
        // Writes into the stored row itself, starting at the range's column. For C3, a null second
        // value leaves column D alone.
        cells[column + index] = entered(cell, cells[column + index] ?? '');
      });
    }
    answer({});
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');
  const { port } = server.address() as AddressInfo;
  return { baseUrl: `http://127.0.0.1:${port}`, rows, stop: () => void server.close() };
}

/** What a cell shows. Nothing leaves it as it was. */
function entered(cell: Cell, before: string): string {
  if (cell === null) return before;
  const text = String(cell);
  if (text.startsWith("'")) return text.slice(1);
  // A leading sign is fine on a number: "-5" stays, while "+later" and "=A1" show the error.
  return /^[-+=]/.test(text) && Number.isNaN(Number(text)) ? '#ERROR!' : text;
}
