import { NonRetryableError } from '#shared/errors';
import { parseExactJson } from '#shared/workflow/json-value';

export interface CappedText {
  readonly text: string;
  /** The bytes that were kept. */
  readonly bytes: number;
  readonly truncated: boolean;
}

interface CapOptions {
  readonly onOverflow: 'throw' | 'truncate';
  /** Says to the user that an answer of at least so many bytes was refused. */
  readonly overflowMessage?: ((bytes: number) => string) | undefined;
}

const MEGABYTE = 1024 * 1024;

/** Reads an answer as text and never holds more of it than the cap. */
export async function readResponseTextCapped(
  response: Response,
  maxBytes: number,
  options: CapOptions,
): Promise<CappedText> {
  const { content, truncated } = await readCapped(response, maxBytes, options);
  return { text: decoderOf(response).decode(content), bytes: content.length, truncated };
}

/** By the encoding that the answer names, if there is such a one. */
function decoderOf({ headers }: Response) {
  const [, encoding] =
    /;\s*charset\s*=\s*["']?([^\s"';]+)/i.exec(headers.get('content-type') ?? '') ?? [];
  try {
    return new TextDecoder(encoding);
  } catch {
    return new TextDecoder();
  }
}

/** Reads an answer that is no text. Fails when it is larger than the cap. */
export async function readResponseBytesCapped(
  response: Response,
  maxBytes: number,
  overflowMessage?: CapOptions['overflowMessage'],
): Promise<Buffer> {
  const { content } = await readCapped(response, maxBytes, {
    onOverflow: 'throw',
    overflowMessage,
  });
  return content;
}

async function readCapped(
  response: Response,
  maxBytes: number,
  { onOverflow, overflowMessage = tooLarge(maxBytes) }: CapOptions,
): Promise<{ readonly content: Buffer; readonly truncated: boolean }> {
  const { body, headers } = response;
  const refuse = (bytes: number) => new NonRetryableError(overflowMessage(bytes));
  const declared = Number(headers.get('content-length'));
  if (onOverflow === 'throw' && declared > maxBytes) {
    await body?.cancel().catch(() => {});
    throw refuse(declared);
  }
  const chunks: Uint8Array[] = [];
  let bytes = 0;
  // Leaving the loop cancels the rest of the stream.
  for await (const chunk of wholeBody(body)) {
    if (bytes + chunk.length > maxBytes) {
      if (onOverflow === 'throw') throw refuse(bytes + chunk.length);
      chunks.push(chunk.subarray(0, maxBytes - bytes));
      return { content: Buffer.concat(chunks), truncated: true };
    }
    chunks.push(chunk);
    bytes += chunk.length;
  }
  return { content: Buffer.concat(chunks), truncated: false };
}

/** The platform only says "terminated" when the other side ends an answer too early. */
async function* wholeBody(body: Response['body']): AsyncGenerator<Uint8Array> {
  try {
    yield* body ?? [];
  } catch (error) {
    if (!(error instanceof TypeError && error.message === 'terminated')) throw error;
    throw new Error('The server broke off its answer before the end.', { cause: error });
  }
}

const tooLarge = (maxBytes: number) => (bytes: number) =>
  `The answer is too large (at least ${megabytes(bytes)} MB); the limit is ${megabytes(maxBytes)} MB.`;

/** What an answer says: the value of its JSON, or else its text; null when it is empty. */
export function answerValue(text: string): unknown {
  const value = text.trim() ? parseExactJson(text) : null;
  return value === undefined ? text : value;
}

/** Whole megabytes for people, and never none. */
export const megabytes = (bytes: number): number => Math.max(1, Math.round(bytes / MEGABYTE));
