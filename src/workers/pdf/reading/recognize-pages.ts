import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';

import type { Worker as Engine } from 'tesseract.js';

import { withinTime } from '#node/within-time';
import { messageOf } from '#shared/errors';

import type { CallContext } from '../../runtime/run-worker';

const WORKER_CREATE_TIMEOUT_MS = 30_000;
const PAGE_RECOGNIZE_TIMEOUT_MS = 60_000;
/** Callers give up on a call that says nothing for minutes. */
const WAITING_NOTE_MS = 60_000;

/** An engine takes 230 MB, so there is one at a time. */
let lastRecognition: Promise<unknown> = Promise.resolve();

/**
 * Reads the text in pictures of pages, offline. Pages without any, and those that cannot be read,
 * are left out; the others keep their numbers.
 */
export async function recognizePages(
  pictures: AsyncIterable<Buffer>,
  count: number,
  context: CallContext,
): Promise<string> {
  const before = lastRecognition;
  const { promise: over, resolve: finish } = Promise.withResolvers<void>();
  lastRecognition = before.then(() => over);
  const note = () => context.progress('Waiting for another scan to be read');
  const waiting = setInterval(note, WAITING_NOTE_MS);
  try {
    await before;
    clearInterval(waiting);
    return await recognizeInTurn(pictures, count, context);
  } finally {
    clearInterval(waiting);
    finish();
  }
}

async function recognizeInTurn(
  pictures: AsyncIterable<Buffer>,
  count: number,
  { signal, progress }: CallContext,
): Promise<string> {
  const sections: string[] = [];
  let engine: Engine | undefined;
  let number = 0;
  try {
    for await (const picture of pictures) {
      signal.throwIfAborted();
      number++;
      progress(`Reading the scanned page ${number} of ${count}`, ((number - 1) / count) * 100);
      const reader = (engine ??= await startEngine());
      try {
        const { data } = await withinTime(
          { ms: PAGE_RECOGNIZE_TIMEOUT_MS, timeoutMessage: 'It took too long.', signal },
          () => reader.recognize(picture),
        );
        const text = data.text.trim();
        if (text) sections.push(`[Page ${number}]\n${text}`);
      } catch (error) {
        signal.throwIfAborted();
        process.stderr.write(
          `[worker:pdf] Page ${number} could not be read: ${messageOf(error)}\n`,
        );
        // It may still be busy with this page, and the next would wait for it in vain.
        await engine.terminate();
        engine = undefined;
      }
    }
  } finally {
    await engine?.terminate();
  }
  return sections.join('\n\n');
}

async function startEngine(): Promise<Engine> {
  const { createWorker, OEM } = await import('tesseract.js');
  const language = createRequire(import.meta.url).resolve('@tesseract.js-data/eng/package.json');
  const starting = createWorker('eng', OEM.LSTM_ONLY, {
    langPath: join(dirname(language), '4.0.0'),
    cacheMethod: 'none',
    // Without it, a picture that cannot be read ends this process.
    errorHandler: () => {},
  });
  try {
    return await withinTime(
      {
        ms: WORKER_CREATE_TIMEOUT_MS,
        timeoutMessage: 'OCR engine did not start within the expected time.',
      },
      () => starting,
    );
  } catch (error) {
    void starting.then(
      (late) => late.terminate(),
      () => {},
    );
    throw error;
  }
}
