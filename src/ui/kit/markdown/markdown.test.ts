/*
 * Pins down the exact HTML that `renderMarkdown` gives for short sources, then checks two things
 * on a real DOM: which attributes can get into the page, and how the buttons of a code block
 * behave. The DOM tests put the rendered markup into a detached element, so the renderer and the
 * click handler are tried together and must agree on class names.
 */
import { handleCodeBlockClick } from './handle-code-block-click';
import { renderMarkdown } from './render-markdown';

const link = (target: string, text: string) =>
  `<a href="${target}" target="_blank" rel="noopener">${text}</a>`;
const picture = (source: string, alt: string) =>
  `<img src="${source}" alt="${alt}" loading="lazy" referrerpolicy="no-referrer">`;

// Each row is a source and its whole output, compared as strings, so even a changed order of
// attributes fails. Blocks are joined by a line break, which is why many results hold "\n" between
// their tags.
it.each([
  ['', ''],
  ['# Title #\n#Title\n####### x', '<h1>Title #</h1>\n<p>#Title</p>\n<p>####### x</p>'],
  ['a\r\nb\n\n***', '<p>a</p>\n<p>b</p>\n<hr>'],
  ['<b>x</b> & y', '<p>&lt;b&gt;x&lt;/b&gt; &amp; y</p>'],
  ['> a\n > > b\nc', '<blockquote><p>a<br>&gt; b</p></blockquote>\n<p>c</p>'],
  ['- a\n  - b\n- c', '<ul><li>a<ul><li>b</li></ul></li><li>c</li></ul>'],
  ['- a\n1. b', '<ul><li>a</li></ul>\n<ol><li>b</li></ol>'],
  ['1. a\n\n2. b\n3. c', '<ol><li>a</li></ol>\n<ol start="2"><li>b</li><li>c</li></ol>'],
  [
    '- [x] done',
    '<ul class="task-list"><li class="task-list-item"><input type="checkbox" disabled checked aria-label="Completed"> done</li></ul>',
  ],
  [
    'a | b\n–|–\n1 | x\\|y | lost\n\n2',
    '<table><thead><tr><th>a</th><th>b</th></tr></thead><tbody><tr><td>1</td><td>x|y</td></tr></tbody></table>\n<p>2</p>',
  ],
  [
    '***a*** **b** ~~c~~ *d* x_y_z.py _e_',
    '<p><strong><em>a</em></strong> <strong>b</strong> <del>c</del> <em>d</em> x_y_z.py <em>e</em></p>',
  ],
  ['2 * 3 * 4, x ** 2 + y ** 2, *.ts and *.js', '<p>2 * 3 * 4, x ** 2 + y ** 2, *.ts and *.js</p>'],
  ['**a *b* c**', '<p><strong>a <em>b</em> c</strong></p>'],
  ['([M](https://x.test/M_(planet)))', `<p>(${link('https://x.test/M_(planet)', 'M')})</p>`],
  ['`**x**`', '<p><code>**x**</code></p>'],
  ['[a_b_](http://x.test/a_b_c)', `<p>${link('http://x.test/a_b_c', 'a_b_')}</p>`],
  ['<https://x.test/_a_>', `<p>${link('https://x.test/_a_', 'https://x.test/_a_')}</p>`],
  [
    '[x](javascript:alert) ![y](data:image/svg+xml;base64,x)',
    '<p>[x](javascript:alert) ![y](data:image/svg+xml;base64,x)</p>',
  ],
  [
    '[![a](https://x.test/a.png)](https://x.test)',
    `<p>${link('https://x.test', picture('https://x.test/a.png', 'a'))}</p>`,
  ],
  ['```js\nlet a;  ', '<pre><code class="language-js">let a;</code></pre>'],
  [
    '- a\n  ```py\n  if b:\n    c\n  ```',
    '<ul><li>a</li></ul>\n  <pre><code class="language-py">if b:\n  c</code></pre>',
  ],
  ['see ```\n<x>\n```', 'see <pre><code>&lt;x&gt;</code></pre>'],
  ['```\n \n```', ''],
  ['```npm test```', '<p>``<code>npm test</code>``</p>'],
])('renders %j', (source, html) => expect(renderMarkdown(source)).toBe(html));

// The three lines try to end a quoted attribute early: from the address of a picture, from its
// description, and from a label or address with emphasis marks around the quote.
it('lets no address carry anything but an address into the page', () => {
  const page = document.createElement('div');
  page.innerHTML = renderMarkdown(
    [
      '![a](https://x.test/"onerror="alert`1`)',
      '![" onload="x](https://x.test/[b](https://y.test/onerror=1)',
      '[![" onclick=x](https://a.test)](https://b.test/**" onclick="x**)',
    ].join('\n'),
  );
  const names = [...page.querySelectorAll('img, a')].flatMap((element) =>
    element.getAttributeNames(),
  );
  // Sets are compared, so the test fails on an additional name such as onerror, and also when an
  // expected one no longer appears.
  expect(new Set(names)).toEqual(
    new Set(['src', 'alt', 'loading', 'referrerpolicy', 'href', 'target', 'rel']),
  );
});

it('serves the buttons of a code block', async () => {
  const page = document.createElement('div');
  page.innerHTML = renderMarkdown('```sh\nls\n```', { interactive: true });
  const block = page.querySelector('.qx-code-block');
  // Replaces the listener for each click. `dispatchEvent` runs listeners before it returns, so
  // `handled` already has its answer.
  const click = (selector: string) => {
    let handled = false;
    page.onclick = (event) => {
      handled = handleCodeBlockClick(event, { track: (reset) => resets.push(reset), onCopied });
    };
    page
      .querySelector<HTMLElement>(selector)
      ?.dispatchEvent(new MouseEvent('click', { bubbles: true }));
    return handled;
  };
  const resets: (() => void)[] = [];
  const onCopied = vi.fn();
  const copied: string[] = [];
  // `push` returns the new length, which is above 0, so the stub reports success.
  vi.stubGlobal('orvane', { writeClipboard: async (text: string) => copied.push(text) > 0 });

  expect(click('.qx-wrap-text')).toBe(true);
  // The first click takes the class away: an interactive block is rendered wrapped.
  expect(block?.classList.contains('is-wrapped')).toBe(false);
  expect(page.querySelector('.qx-code-block-wrap')?.getAttribute('title')).toBe('Wrap long lines');
  expect(click('code')).toBe(false);

  // The icon lies inside the button, so this also covers the search upward from a child.
  expect(click('.qx-copy-icon')).toBe(true);
  // Copying is asynchronous. `onCopied` comes after the label has changed, so waiting for it makes
  // the checks below dependable.
  await vi.waitFor(() => expect(onCopied).toHaveBeenCalledOnce());
  expect(copied).toEqual(['ls']);
  expect(page.querySelector('.qx-copy-text')?.textContent).toBe('Copied!');
  // Runs the collected reset by hand, with no wait for a timer.
  resets[0]?.();
  expect(page.querySelector('.qx-copy-text')?.textContent).toBe('Copy');
  vi.unstubAllGlobals();
});
