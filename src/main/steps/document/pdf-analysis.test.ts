/*
 * Runs the PDF step on empty files with a worker that echoes the path, so the extracted text tells
 * which file was chosen. One context serves all runs, and the calls go from no file at all to
 * named files, limits and failures.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { expect, test } from 'vitest';

import { sampleStep } from '#shared/workflow/samples';

import { useTemporaryDatabase } from '../../database/database.fixture';
import { useWorkerPrograms } from '../../workers/worker-programs.fixture';
import { sampleContext } from '../../step-kit/step-context.fixture';
import { handler } from './pdf-analysis';

const folder = useTemporaryDatabase();
// A worker that gives back the path as the text of the document.
useWorkerPrograms(folder, { pdf: '../main/workers/test-worker.fixture.ts' });

test('reads the named PDF, else the first that came with the prompt', async () => {
  const context = sampleContext({}, {}, { workspaceDir: folder });
  const run = async (inputs: object = {}) => {
    await handler.execute(sampleStep('step', 'PDF_ANALYSIS', { ...inputs }), context);
    return context.bag;
  };
  // Without a path or attachments the step succeeds and publishes null.
  expect((await run()).results).toEqual({ pdfText: null });
  mkdirSync(join(folder, 'attachments'));
  // The text file comes first in the folder and must be passed over; the PDF has its extension in
  // capitals.
  for (const name of ['attachments/a.txt', 'attachments/b.PDF', 'c.pdf', '[May] c.pdf']) {
    writeFileSync(join(folder, name), '');
  }
  const path = join(folder, 'attachments/b.PDF');
  // The limit cuts the published result to four characters, while the bag keeps the full text.
  expect(await run({ maxChars: '4' })).toMatchObject({
    pdfText: path,
    results: { pdfText: path.slice(0, 4) },
  });
  // From a list in JSON the first PDF is taken, not the first file.
  expect((await run({ pdfPath: '["attachments/a.txt","attachments/b.PDF"]' })).pdfText).toBe(path);
  // A name that starts with a bracket but is not JSON is used as a plain file name.
  expect((await run({ pdfPath: '[May] c.pdf' })).pdfText).toBe(join(folder, '[May] c.pdf'));
  expect((await run({ pdfPath: 'c.pdf', maxChars: 'all' })).pdfText).toBe(join(folder, 'c.pdf'));
  expect(context.lines.at(-1)).toMatch(
    /^info: Extracted \d+ characters from PDF \(\d+ page\(s\)\)\.$/,
  );
  // A request for 1000 pages is lowered to 500.
  await run({ pdfPath: 'c.pdf', maxPages: '1000' });
  expect(context.lines).toContain('info: Extracting text from c.pdf (first 500 page(s))…');
  await expect(run({ pdfPath: '../c.pdf' })).rejects.toThrow('escapes');
  await expect(run({ pdfPath: 'd.pdf' })).rejects.toThrow('There is no file "d.pdf"');
});
