import { startOf } from '#shared/text/start-of';

import { readRepository } from './read-repository';

/**
 * The beginning of what a command writes, which may be too long to hold. The command ends when it has
 * written enough.
 */
export async function readStart(
  folder: string,
  maxCharacters: number,
  signal: AbortSignal,
  command: readonly string[],
): Promise<{ readonly text: string; readonly truncated: boolean }> {
  const enough = new AbortController();
  const decoder = new TextDecoder();
  let text = '';
  const git = await readRepository(folder, undefined, {
    signal: AbortSignal.any([signal, enough.signal]),
    env: { GIT_LITERAL_PATHSPECS: '1' },
  });
  git.outputHandler((_program, output) =>
    output.on('data', (chunk: Buffer) => {
      if (text.length <= maxCharacters) text += decoder.decode(chunk, { stream: true });
      if (text.length > maxCharacters) enough.abort();
    }),
  );
  try {
    await git.raw(...command);
  } catch (error) {
    if (!enough.signal.aborted) throw error;
  }
  return { text: startOf(text, maxCharacters), truncated: text.length > maxCharacters };
}
