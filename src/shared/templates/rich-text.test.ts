/*
 * Checks how trees of nodes and HTML become Markdown and plain text. Small builders make the
 * nodes, and each table row goes through both `richTextToMarkdown` and `richTextToPlainText`.
 * Trees have an expected text for each format, whereas values that are no node share one, since
 * both functions treat them alike. The last test limits processor time on broken or deep input.
 */
import { expect, it } from 'vitest';

import {
  htmlToPlainText,
  richTextToMarkdown,
  richTextToPlainText,
} from '#shared/templates/rich-text';

const node = (type: string, content: readonly unknown[] = [], attrs = {}) => ({
  type,
  content,
  attrs,
});
const text = (words: string, ...marks: readonly object[]) => ({ type: 'text', text: words, marks });
const paragraph = (...content: readonly unknown[]) => node('paragraph', content);
const item = (...content: readonly unknown[]) => node('listItem', content);

/**
 * Puts the text under `depth` wrappers. The outermost node is at depth 0, so with 50 the text sits
 * at depth 50 and is still written; with 51 it is dropped and nothing remains.
 */
const nested = (type: string, depth: number): unknown =>
  depth === 0 ? text('deep') : node(type, [nested(type, depth - 1)]);

// Each row holds a name, the tree, its Markdown and its plain text. A list with `order: 3` numbers
// its items 3 and 4, and the blank line between two paragraphs of an item shrinks to one indented
// break. A missing heading level gives 2, and 9 is cut to 6.
it.each([
  [
    'headings',
    node('doc', [node('heading', [text('Plan')], { level: 3 }), paragraph(text('Ship it'))]),
    '### Plan\n\nShip it',
    'Plan\n\nShip it',
  ],
  ['a heading without a level', node('heading', [text('A')]), '## A', 'A'],
  ['a heading beyond the last level', node('heading', [text('A')], { level: 9 }), '###### A', 'A'],
  [
    'numbered lists with two paragraphs in an item',
    node('orderedList', [item(paragraph(text('a')), paragraph(text('b'))), item(text('c'))], {
      order: 3,
    }),
    '3. a\n  b\n4. c',
    '3. a\n  b\n4. c',
  ],
  [
    'marks, from the inside out',
    text('word', { type: 'strong' }, { type: 'em' }),
    '_**word**_',
    'word',
  ],
  [
    'links to the web',
    text('site', { type: 'link', attrs: { href: ' https://example.com ' } }),
    '[site](https://example.com)',
    'site',
  ],
  ['other links', text('site', { type: 'link', attrs: { href: 'ftp://x' } }), 'site', 'site'],
  ['quotes', node('blockquote', [paragraph(text('a\nb'))]), '> a\n> b', 'a\nb'],
  ['code', node('codeBlock', [text('x = 1\n')], { language: 'js' }), '```js\nx = 1\n```', 'x = 1'],
  ['people', node('mention', [], { text: '@ana', id: '7' }), '@ana', '@ana'],
  ['files without a text', node('media', [], { id: '7' }), '[Attachment]', '[Attachment]'],
  [
    'tables',
    node('table', [
      node('tableRow', [node('tableHeader', [text('x')]), node('tableCell', [text('y')])]),
    ]),
    'x\ty',
    'x\ty',
  ],
  ['names that objects inherit', node('constructor', [text('a')]), 'a', 'a'],
  ['50 levels', nested('doc', 50), 'deep', 'deep'],
  ['more than 50 levels', nested('doc', 51), '', ''],
])('writes %s', (_, value, markdown, plain) => {
  expect(richTextToMarkdown(value)).toBe(markdown);
  expect(richTextToPlainText(value)).toBe(plain);
});

// A script goes with its content, but a `style` that is never closed loses just its tag, so `z`
// stays. A `<` without a later `>` is kept as text, and so is a reference beyond the last code
// point, 10FFFF.
it.each([
  ['<p>One</p><p>Two &amp; three</p>', 'One\nTwo & three'],
  ['a &copy; b', 'a &copy; b'],
  ['plain, 2 > 1', 'plain, 2 > 1'],
  ['a&nbsp;b &#x1F600; &#x110000;', 'a b 😀 &#x110000;'],
  ['<ul class="x"><li>a</li><LI>b</LI></ul>', '- a\n- b'],
  ['a<br>b<br />c', 'a\nb\nc'],
  ['x< SCRIPT type="a">if (a < b) {}</ script >y<style>z', 'xyz'],
  ['a <b', 'a <b'],
  ['1 < 2<br>3 < 4', '1 < 2\n3 < 4'],
  ['Waits < 200 ms -> <b>good</b> & 5 > 3', 'Waits < 200 ms -> good & 5 > 3'],
  [42, '42'],
  [true, 'true'],
  [{ text: 'no node' }, ''],
  [null, ''],
])('reads %j', (value, expected) => {
  expect(richTextToPlainText(value)).toBe(expected);
  expect(richTextToMarkdown(value)).toBe(expected);
});

it('keeps the cells of a table apart', () => {
  const row = '<tr><th>No</th> <td>Due</td></tr>';
  // The bar stands only between cells, so the last cell of a row gets none.
  expect(htmlToPlainText(`<table>${row}${row}</table>`)).toBe('No | Due\nNo | Due');
});

it('takes long broken texts and deeply nested lists without delay', () => {
  const before = process.threadCpuUsage();
  for (const part of ['<', '<script>', '<script', ' ', '&#', '\n']) {
    // The leading tag matters: a text without `<` or `&` is returned at once, and the runs of
    // blanks and line breaks would not be tested.
    richTextToPlainText(`<p>${part.repeat(100_000)}x`);
  }
  // With 49 levels the whole tree is within the depth limit and gets written.
  richTextToMarkdown(nested('bulletList', 49));
  expect(process.threadCpuUsage(before).user).toBeLessThan(3_000_000);
});
