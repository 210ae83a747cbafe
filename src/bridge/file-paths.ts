import {
  FILE_PLACE_EVENT,
  FILES_IN_QUESTION,
  type FilePlace,
  type Notice,
} from '#shared/bridge-messages';

/**
 * Makes the function that finds out where a file lies. Only the browser knows, and it tells the host
 * alone, of files that the user has dropped or chosen.
 */
export function createPathReader(tell: (notice: Notice) => void) {
  const files = new Map<number, File>();
  const waiting = new Map<number, (path: string) => void>();
  let last = 0;
  Object.defineProperty(window, FILES_IN_QUESTION, { value: files });
  addEventListener(FILE_PLACE_EVENT, (event) => {
    if (!(event instanceof CustomEvent)) return;
    const { file, path }: FilePlace = event.detail;
    waiting.get(file)?.(path);
    waiting.delete(file);
    files.delete(file);
  });
  return (file: File): Promise<string> =>
    new Promise((resolve) => {
      const number = ++last;
      files.set(number, file);
      waiting.set(number, resolve);
      tell({ fileInQuestion: number });
    });
}
