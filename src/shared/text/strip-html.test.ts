/*
 * Compares the plain text read from small HTML samples with the exact string expected, blank lines
 * and tabs included.
 */
import { expect, test } from 'vitest';

import { stripHtml } from './strip-html';

// The cell with only a non-breaking space adds no words, yet its tab stays, hence two tabs before
// 10. The tab left by the empty first heading is trimmed from the beginning.
test.each([
  [
    'a mail of a shop',
    `<!--[if mso]><p>96</p><![endif]--><table><tr><td><p>Bestellung von Frau M&uuml;ller</p>
      <p>Danke&nbsp;&ndash; bis bald!</p></td></tr>
      <tr><td><table><tr><td>Summe:</td><td>50 &euro;</td></tr></table></td></tr></table>`,
    'Bestellung von Frau Müller\n\nDanke – bis bald!\n\nSumme:\t50 €',
  ],
  [
    'a table with an empty cell',
    `<table><tr><th></th><th>Discount</th><th>Price</th></tr>
     <tr><td><p>Basic</p></td><td><p>&nbsp;</p></td><td><p>10</p></td></tr></table>End`,
    'Discount\tPrice\nBasic\t\t10\n\nEnd',
  ],
  [
    'a list, and code with its indentation',
    '<ul>\n<li>One <b>big</b> thing</li>\n<li>Two</li></ul><pre>if a:\n  <i>b</i></pre><div>x<br>y</div>',
    'One big thing\nTwo\n\nif a:\n  b\n\nx\ny',
  ],
])('reads %s as people do', (_, html, text) => {
  expect(stripHtml(html)).toBe(text);
});
