/*
 * Checks how texts become HTML pages and how a body becomes the text and page of an e-mail. The
 * tests feed the converters short samples and compare the markup, and the last one feeds them very
 * long input and measures the time.
 */
import { expect, test } from 'vitest';

import { markdownToHtml, toHtmlDocument } from '#shared/text/html-document';

import { buildEmailContent } from './email-content';

test('turns Markdown into HTML, line by line', () => {
  // The \r must not reach the heading, seven # are too many for one, and the empty line ends the
  // first list, so that two lists come out.
  const lines = [
    '## A & <b>\r',
    '####### B',
    '#C',
    '1. D',
    '- E',
    '',
    '* **F** *G* `H`',
    '[I](https://j.k/?l=1&m="n)',
  ];
  expect(markdownToHtml(lines.join('\n')).split('\n')).toEqual([
    '<h2>A &amp; &lt;b&gt;</h2>',
    '<p>####### B</p>',
    '<p>#C</p>',
    '<p>1. D</p>',
    '<ul>',
    '<li>E</li>',
    '</ul>',
    '<ul>',
    '<li><strong>F</strong> <em>G</em> <code>H</code></li>',
    '</ul>',
    '<p><a href="https://j.k/?l=1&amp;m=&quot;n">I</a></p>',
  ]);
});

test('shows JSON indented, and what is none as it is', () => {
  const show = (content: string) => toHtmlDocument({ content, sourceFormat: 'json' });
  expect(show('{"a":"<"}')).toContain('<pre>{\n  "a": "&lt;"\n}</pre>');
  expect(show('{a')).toContain('<pre>{a</pre>');
});

test('gives an e-mail a text beside its page', () => {
  const { text, html } = buildEmailContent('# Hi\n\n- A & B', 'markdown');
  expect(text).toBe('Hi\n\n- A & B');
  expect(html).toContain('<li>A &amp; B</li>');
  const page = '<HTML lang="en"><p>Hi</p></HTML>';
  expect(buildEmailContent(page, 'html')).toEqual({ text: 'Hi', html: page });
  expect(buildEmailContent('<p>Hi</p>', 'html').html).toMatch(/^<!doctype html>.*<p>Hi<\/p>/s);
  expect(buildEmailContent('<p>', 'text')).toEqual({ text: '<p>' });
});

test('reads any body in time', () => {
  // This counts microseconds of this thread's processor time, so the limit is three seconds for
  // all twelve calls, whatever else the computer is doing.
  const before = process.threadCpuUsage();
  for (const part of ['[', '<', '[a](', '<style', '*', '# ']) {
    buildEmailContent(part.repeat(300_000), 'markdown');
    buildEmailContent(part.repeat(300_000), 'html');
  }
  expect(process.threadCpuUsage(before).user).toBeLessThan(3_000_000);
});
