import { expect, it } from 'vitest';

import { wholeText } from './text-pieces';

it('shows what passages repeat of each other once', () => {
  const [first, second] = ['One rule. ', 'Another. '].map((text) => text.repeat(60).trim());
  const place = (chunk: number) => `[source: rules.md, chunk: ${chunk}]\n`;
  const tail = first!.slice(-180).trimStart();
  const passages = [first, `${tail}\n\n${second}`, 'Short.', 'Short.\n\n  The end.'];
  const content = passages.map((text, at) => place(at + 1) + text).join('\n\n');
  expect(wholeText(content)).toBe([first, second, 'Short.', '  The end.'].join('\n\n'));
  expect(wholeText('Written here.\n\nWritten here.')).toBe('Written here.\n\nWritten here.');
});
