/*
 * Checks how results are taken apart, completed and shown. The first half calls the plain
 * functions with tables of input and expected output. The second renders `ResultPreviewComponent`
 * through `show`, with the global `orvane` replaced by a mock whose `invoke` answers for pages as
 * well as pictures. Publishing waits for a timer and pictures arrive later still, so those tests
 * wait for a condition and not for a set time.
 */
import { TestBed } from '@angular/core/testing';

import { extractHtmlDocument } from './html-document';
import { prettyJson } from './pretty-json';
import { buildPreviewDocument } from './preview-document';
import { ResultPreviewComponent } from './result-preview';

// The cases stand for places where the end is easily missed: a `>` inside quotes or a style, a
// nested tag of the same name, a tag that is never closed. In the python case the fence is refused
// and its content found as bare markup, which is why the backticks appear in the surroundings.
it.each([
  [
    'See <div class="a>b"><div>x</div></div> there.',
    { html: '<div class="a>b"><div>x</div></div>', leadingText: 'See', trailingText: 'there.' },
  ],
  ['<div>1</div><div>2</div>', { html: '<div>1</div>', trailingText: '<div>2</div>' }],
  [
    'Here:\n```\n<!doctype html><html><h1>Plan</h1></html>\n```\nDone',
    { title: 'Plan', leadingText: 'Here:', trailingText: 'Done' },
  ],
  ['```python\n<p>a</p>\n```', { html: '<p>a</p>', leadingText: '```python', trailingText: '```' }],
  ['<style>a>b{}</style><p>x</p>', { html: '<style>a>b{}</style>', trailingText: '<p>x</p>' }],
  ['a < 5 <div> open', { html: '<div> open', leadingText: 'a < 5' }],
  ['<head><title>T</title></head> <body>b</body> c', { title: 'T', trailingText: 'c' }],
  ['<p> a', undefined],
  ['no markup at all', undefined],
])('finds the page in %j', (text, found) => {
  const page = extractHtmlDocument(text);
  // Compares only the properties that a case names, so each can keep to what it is about.
  if (found) expect(page).toMatchObject(found);
  else expect(page).toBeUndefined();
});

// The id lies beyond 2^53, where a number no longer holds every integer, so parsing and writing it
// the usual way would change its last digits. This needs a runtime that has `JSON.rawJSON`.
it('shows all digits of a long id', () => {
  expect(prettyJson('{"id":1029384756473829101,"n":1.5}')).toBe(
    '{\n  "id": 1029384756473829101,\n  "n": 1.5\n}',
  );
});

// The cases follow the branches of `wholePage`: nothing, a bare fragment, a body, a page with a
// head and one without. Tags left open in the input stay open.
it.each([
  ['', /^$/],
  [
    '<p>a</p>',
    /^<!doctype html><html lang="en"><head>.*<meta name="viewport".*<body><p>a<\/p><\/body><\/html>$/s,
  ],
  [
    '<!doctype html>\n<body class="x">a',
    /^<!doctype html><html lang="en"><head>.*<\/head><body class="x">a<\/html>$/s,
  ],
  [
    '<!doctype html><html><head><title>a',
    /^<!doctype html><html><head><meta name="viewport"[^>]*><style>.*<\/style><title>a$/,
  ],
  [
    '<html lang="de"><body>a',
    /^<html lang="de"><head><meta name="viewport"[^>]*><style>.*<\/style><\/head><body>a$/,
  ],
])('makes a whole page of %j', (html, page) => {
  // With `header` no policy is put in front, so the patterns can start at the first character of
  // the page.
  expect(buildPreviewDocument(html, { csp: 'header' })).toMatch(page);
});

/**
 * Sets both inputs before it waits, and returns the fixture so that a test can change them later.
 */
async function show(value: string, format: string | null) {
  const fixture = TestBed.createComponent(ResultPreviewComponent);
  fixture.componentRef.setInput('value', value);
  fixture.componentRef.setInput('format', format);
  await fixture.whenStable();
  return fixture;
}

describe('qx-result-preview', () => {
  const invoke = vi.fn();
  beforeEach(() => vi.stubGlobal('orvane', { invoke, on: () => () => undefined }));
  afterEach(() => {
    vi.unstubAllGlobals();
    // The mock is shared: without the reset, calls and answers of one test would reach the next.
    invoke.mockReset();
  });

  it('shows data and texts as they read best, without publishing them', async () => {
    expect((await show('{"a":1}', 'json')).nativeElement.textContent).toBe('{\n  "a": 1\n}');
    // Broken JSON comes back unchanged and doesn't throw.
    expect((await show('{"a":', 'json')).nativeElement.textContent).toBe('{"a":');
    expect((await show('<b>', null)).nativeElement.textContent).toBe('<b>');
    expect(invoke).not.toHaveBeenCalled();
  });

  it('shows a page at an address of its own, in a frame that may do nothing', async () => {
    const url = 'orvane-canvas://preview/1?v=1';
    invoke.mockResolvedValue({ ok: true, data: { id: '1', url } });
    const fixture = await show('# Plan', 'markdown');
    const frame = await vi.waitUntil(() => fixture.nativeElement.querySelector('iframe'));
    // `pageAddress` has moved the scheme and the host of the answer into one host name, while path
    // and query stay.
    expect(frame.getAttribute('src')).toBe('http://preview.orvane-canvas.orvane.localhost/1?v=1');
    expect(frame.getAttribute('sandbox')).toBe('');
    expect(invoke.mock.calls[0]?.[1].html).toContain('<h1>Plan</h1>');
  });

  it('loads nothing from the web but what the user gave, until the user says so', async () => {
    // The ampersand is there on purpose: the address has to be found in the page in whichever way
    // it is written there.
    const own = 'https://me.example/a.png?x=1&y=2';
    invoke.mockImplementation(async (channel) => ({
      ok: true,
      data:
        channel === 'apps:catalog:image'
          ? { dataUrl: 'data:image/png;base64,YWJj' }
          : { id: '1', url: 'orvane-canvas://preview/1?v=1' },
    }));
    // What was last published, leaving out the requests for pictures, which go through the same
    // `invoke`. Undefined before the first time.
    const published = () => {
      const calls = invoke.mock.calls.filter(([channel]) => channel !== 'apps:catalog:image');
      return calls.at(-1)?.[1];
    };
    const text = `![mine](${own}) ![chart](https://elsewhere.example/?salary=98000)`;
    const fixture = await show(text, 'markdown');
    fixture.componentRef.setInput('ownPictures', [own]);
    await vi.waitUntil(() => published()?.html.includes('src="data:image/png;base64,YWJj"'));
    // The user's own picture is in the page as data by now, and that took no permission.
    expect(published()).toMatchObject({ isClosed: true });
    fixture.nativeElement.querySelector('qx-outside-notice button').click();
    // The press sets `loadsOutside`, and the effect publishes the page again with the new
    // `isClosed`.
    await vi.waitUntil(() => published()?.isClosed === false);
    // One more outside picture changes the list of outside parts, so the permission just given no
    // longer holds.
    fixture.componentRef.setInput('value', `${text} ![](https://elsewhere.example/?more)`);
    await vi.waitUntil(() => published()?.isClosed === true);
  });

  it('shows the page itself, with its policy, when it gets no address', async () => {
    // A refusal makes `publish` return undefined, whereupon the preview gives up its address and
    // builds the page with the policy inside.
    invoke.mockResolvedValue({ ok: false, error: { code: 'HANDLER_ERROR', message: 'no' } });
    const fixture = await show('<h1>Plan</h1>', 'html');
    const frame = await vi.waitUntil(() => fixture.nativeElement.querySelector('iframe'));
    expect(frame.getAttribute('srcdoc')).toMatch(/Content-Security-Policy.*<h1>Plan/s);
  });
});
