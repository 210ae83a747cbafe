import { messageOf } from '#shared/errors';

/** Files are read by workers, too, whose errors have lost all but their message. */
const SENTENCES: readonly (readonly [pattern: RegExp, sentence: string])[] = [
  [
    /\bENOENT: no such file/,
    'There is no such file or folder any more. It may have been moved, renamed or deleted.',
  ],
  [
    /\b(?:EACCES: permission denied|EPERM: operation not permitted)/,
    'You have no permission to read it. Change its permissions, then try again.',
  ],
];

/** Why a file could not be taken in, in words for the user. */
export function fileFailure(error: unknown): string {
  const message = messageOf(error);
  return SENTENCES.find(([pattern]) => pattern.test(message))?.[1] ?? message;
}
