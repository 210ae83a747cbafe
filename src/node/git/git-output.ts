import { redactSensitiveData } from '#shared/redaction/sensitive-text';

const PROGRESS =
  /^(remote: )?((Enumerating|Counting|Compressing|Receiving|Resolving|Writing|Unpacking|Updating) .*(%|done)|Delta compression|Total \d)/;

const NOT_INSTALLED =
  'Orvane needs Git for this and does not find it. Install Git, then start Orvane again.';

/** Git's own words about a failure, without its progress and without passwords in addresses. */
export function readFailure(message: string): string {
  if (message.includes('spawn git ENOENT')) return NOT_INSTALLED;
  const lines = message
    .split('\n')
    .map((line) => line.replace(/\s+$/, '').replace(/^.*\r/, ''))
    .filter((line) => !PROGRESS.test(line));
  return redactSensitiveData(lines.join('\n').trim());
}

/** What git said last, where it writes one line of progress over the other. */
export const lastLine = (output: string): string =>
  output
    .split(/[\r\n]+/)
    .map((line) => line.trim())
    .findLast(Boolean) ?? '';
