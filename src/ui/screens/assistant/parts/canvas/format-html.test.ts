/*
 * Compares sources with their indented form: nested blocks, inline tags within a sentence,
 * untouched elements, comments, an element that never ends, and blank text.
 */
import { formatHtmlSource } from './format-html';

it.each([
  ['<div><p>Hi</p></div>', '<div>\n  <p>\n    Hi\n  </p>\n</div>'],
  [
    '<ul><li>One<br>line, <b>bo</b>ld<img src="a"></li></ul>',
    '<ul>\n  <li>\n    One<br>line, <b>bo</b>ld<img src="a">\n  </li>\n</ul>',
  ],
  [
    '<table><colgroup><col></colgroup></table>x',
    '<table>\n  <colgroup>\n    <col>\n  </colgroup>\n</table>\nx',
  ],
  [
    '<div><pre>a\n  b</pre><script>\n if (a<b) c()\n</script></div>',
    '<div>\n  <pre>a\n  b</pre>\n  <script>\n if (a<b) c()\n</script>\n</div>',
  ],
  ['<p>a <!-- x\n   y --> b\n\n   c</p>', '<p>\n  a <!-- x\n   y --> b\n  c\n</p>'],
  ['<p>a<pre>never ends <b>', '<p>\n  a<pre>never ends <b>'],
  ['  ', '  '],
])('indents %j, and changes nothing that can be seen', (source, formatted) => {
  expect(formatHtmlSource(source)).toBe(formatted);
  // A second pass must change nothing. Otherwise formatting again would keep altering the code,
  // and formatCode could not tell that it is already formatted.
  expect(formatHtmlSource(formatted)).toBe(formatted);
});
