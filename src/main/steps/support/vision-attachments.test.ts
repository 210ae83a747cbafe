/*
 * Checks which attachments reach a vision model, and in what form, with the worker that renders
 * PDFs mocked. Both tests share one list of attachments, each standing for a different branch of
 * collectVisionAttachments, and compare images, worker calls and log lines.
 */
import { afterEach, expect, it, vi } from 'vitest';

import { WorkflowCancelledError } from '#shared/workflow/errors';
import type { PreparedAttachment } from '#shared/workflow/step-context';

import { workerPool } from '../../workers/worker-pool';
import { sampleContext } from '../../step-kit/step-context.fixture';
import { collectVisionAttachments } from './vision-attachments';

const file = (name: string, kind: string, extractedText?: string): PreparedAttachment => ({
  name,
  kind,
  mimeType: '',
  size: 1,
  dataBase64: `${name} data`,
  extractedText,
});

/**
 * "gone" has no data and is skipped. "letter" has 80 characters without its spaces, above the
 * limit of 40, so it is not rendered; "scan" has 5. "note" is long enough, but its text is only
 * the notice that there is none.
 */
const attachments = [
  file('photo', 'image'),
  { ...file('gone', 'image'), dataBase64: null },
  file('letter', 'pdf', 'word '.repeat(20)),
  file('scan', 'pdf', 'page 1 '),
  file('note', 'pdf', `[This PDF has no selectable text — ${'x'.repeat(50)}]`),
  file('sheet', 'spreadsheet'),
];

// Puts the real worker call back, so that no mocked answer reaches the next test.
afterEach(() => vi.restoreAllMocks());

it('takes images as they are, and PDFs without text page by page', async () => {
  const call = vi.spyOn(workerPool, 'call').mockResolvedValue({ images: ['one', '/9j/two'] });
  // The single rejection is used up first: "scan" fails, and "note" gets the two pages.
  call.mockRejectedValueOnce(new Error('Broken file'));
  const run = sampleContext({}, { attachments });
  const images = await collectVisionAttachments(run, 4);

  // A failed PDF costs only its own pages. The ending follows the data, as "/9j/" marks a JPEG.
  expect(images.map(({ name, dataBase64 }) => [name, dataBase64])).toEqual([
    ['photo', 'photo data'],
    ['note p1.png', 'one'],
    ['note p2.jpg', '/9j/two'],
  ]);
  expect(call).toHaveBeenLastCalledWith(
    'pdf',
    'pdf:render',
    { dataBase64: 'note data', maxPages: 4, scale: 2 },
    { signal: run.signal },
  );
  expect(run.lines).toEqual([
    'warn: Could not rasterise "scan" for vision: Broken file',
    'info: Rasterised 2 page(s) of "note" for vision reading.',
  ]);
});

it('ends when the step was cancelled', async () => {
  vi.spyOn(workerPool, 'call').mockRejectedValue(new Error('Worker call cancelled'));
  // The signal is aborted from the start, so the worker's ordinary error must come out as a
  // cancellation and not as a warning.
  const run = sampleContext({}, { attachments }, { signal: AbortSignal.abort() });
  await expect(collectVisionAttachments(run, 4)).rejects.toThrow(WorkflowCancelledError);
});
