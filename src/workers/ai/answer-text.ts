import { describeProviderNetworkFailure } from '#shared/ai/provider-failure';
import { linesOf } from '#shared/text/lines-of';

// The text of an answer as it comes in, never more of it than the memory can hold.

/** No list of vectors is longer. */
const MAX_LENGTH = 64_000_000;

/** No model writes more at once. The main process has to read all of it. */
export const LONGEST_ANSWER = 8_000_000;

/** The whole text. */
export async function readText(response: Response): Promise<string> {
  let text = '';
  for await (const piece of readPieces(response)) text = withinLimit(text + piece);
  return text;
}

/** As much of it as tells what went wrong; the empty text when it cannot be read. */
export async function readStart(response: Response, length: number): Promise<string> {
  let text = '';
  try {
    for await (const piece of readPieces(response)) {
      text += piece;
      if (text.length >= length) break;
    }
  } catch {
    // The status of the answer says enough.
  }
  return text.slice(0, length);
}

export const readLines = (response: Response): AsyncGenerator<string> =>
  linesOf(readPieces(response), withinLimit);

/** Whoever stops listening closes the connection. */
async function* readPieces(response: Response): AsyncGenerator<string> {
  const decoder = new TextDecoder();
  try {
    for await (const bytes of response.body ?? []) yield decoder.decode(bytes, { stream: true });
  } catch (error) {
    throw new Error(describeProviderNetworkFailure(response.url, error));
  }
  yield decoder.decode();
}

export function withinLimit(text: string, limit = MAX_LENGTH): string {
  if (text.length <= limit) return text;
  throw new Error(
    'The provider sent far more than an answer can hold. Check the base URL of this Agent.',
  );
}
