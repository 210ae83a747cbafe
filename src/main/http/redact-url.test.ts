import { expect, it } from 'vitest';

import { redactUrlForLog } from './redact-url';

it.each([
  [
    'https://ada:pw@x.test/api/token/abcdef?api_key=1&q=2',
    'https://%5Bredacted%5D:%5Bredacted%5D@x.test/api/token/[redacted]?api_key=%5Bredacted%5D&q=2',
  ],
  ['https://x.test/a?own=1', 'https://x.test/a?own=%5Bredacted%5D'],
  ['no address', 'no address'],
])('shows %s as %s', (url, shown) => expect(redactUrlForLog(url, ['own'])).toBe(shown));
