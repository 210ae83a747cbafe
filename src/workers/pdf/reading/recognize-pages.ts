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

/** A page as it looks. */
export interface PagePicture {
  readonly number: number;
  readonly picture: Buffer;
}

/**
 * Reads the text in pictures of pages, offline, into `texts` by the numbers of the pages. Those that
 * cannot be read are left out.
 */
export async function recognizePages(
  pictures: AsyncIterable<PagePicture>,
  count: number,
  texts: Map<number, string>,
  context: CallContext,
): Promise<void> {
  const before = lastRecognition;
  const { promise: over, resolve: finish } = Promise.withResolvers<void>();
  lastRecognition = before.then(() => over);
  const note = () => context.progress('Waiting for another scan to be read');
  const waiting = setInterval(note, WAITING_NOTE_MS);
  try {
    await before;
    clearInterval(waiting);
    await recognizeInTurn(pictures, count, texts, context);
  } finally {
    clearInterval(waiting);
    finish();
  }
}

async function recognizeInTurn(
  pictures: AsyncIterable<PagePicture>,
  count: number,
  texts: Map<number, string>,
  { signal, progress }: CallContext,
): Promise<void> {
  let engine: Engine | undefined;
  let tried = 0;
  try {
    for await (const { number, picture } of pictures) {
      signal.throwIfAborted();
      progress(`Reading the scanned page ${tried + 1} of ${count}`, (tried / count) * 100);
      tried++;
      const reader = (engine ??= await startEngine());
      try {
        const { data } = await withinTime(
          { ms: PAGE_RECOGNIZE_TIMEOUT_MS, timeoutMessage: 'It took too long.', signal },
          () => reader.recognize(picture),
        );
        texts.set(number, data.text.trim());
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
