/*
 * Renders the same templates directly in this process and in a worker of a real browser, and
 * compares the results. The browser gets its page and two scripts from intercepted requests, so no
 * server is needed. Page, scripts and run data are set up once and shared by both tests, and each
 * rendering in the page goes from a request to the worker and back as a promise.
 */
import { build } from 'esbuild';
import { type Browser, chromium, type Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';

import { sampleContext } from '../../src/main/step-kit/step-context.fixture';
import { renderTemplate } from '../../src/main/step-kit/templates/render-template';

const ORIGIN = 'http://app.orvane.localhost';

/**
 * The page sends a request to the worker, and the worker posts back its answer. Both use the same
 * shared module, each in its own bundle.
 */
const SCRIPTS = {
  '/page.js': `
    import { renderInWorker } from '#shared/templates/worker-rendering';
    globalThis.render = (request) => renderInWorker(new Worker('/worker.js'), request);`,
  '/worker.js': `
    import { answerRenderRequest } from '#shared/templates/worker-rendering';
    addEventListener('message', ({ data }) => postMessage(answerRenderRequest(data)));`,
};

/**
 * The text is treated as a file in this folder, so that its imports can be resolved. The result
 * stays in memory and is handed to the route.
 */
async function bundle(contents: string): Promise<string> {
  const { outputFiles } = await build({
    stdin: { contents, resolveDir: import.meta.dirname },
    bundle: true,
    write: false,
  });
  return outputFiles[0]?.text ?? '';
}

let browser: Browser;
let page: Page;

// The routes must stand before the page is opened, because its first request already asks for the
// document and the script in it.
beforeAll(async () => {
  browser = await chromium.launch({
    executablePath: process.env['ORVANE_BROWSER'] ?? '/usr/bin/chromium',
    args: ['--no-sandbox'],
  });
  page = await browser.newPage();
  const context = page.context();
  await context.route(`${ORIGIN}/`, (route) =>
    route.fulfill({ contentType: 'text/html', body: '<script src="/page.js"></script>' }),
  );
  for (const [path, contents] of Object.entries(SCRIPTS)) {
    const body = await bundle(contents);
    await context.route(ORIGIN + path, (route) =>
      route.fulfill({ contentType: 'text/javascript', body }),
    );
  }
  await page.goto(ORIGIN);
});

// The browser is undefined when the launch has failed, and closing must not hide that error behind
// another.
afterAll(() => browser?.close());

const secrets = { TOKEN: 's3cret' };
/**
 * The three orders take different paths: 7 has a note, 8 is urgent without one, and 9 has neither.
 * Prices come as text, as a small number and as one so large that JavaScript writes it with an
 * exponent. The last entry makes a pattern try a huge number of ways to split forty letters before
 * it fails at the exclamation mark.
 */
const run = sampleContext(
  {
    orders: [
      { id: 7, price: '12.345', note: 'Größe <b>M</b> & mehr' },
      { id: 8, price: 3, urgent: true },
      { id: 9, price: 1e21 },
    ],
    csv: 'name,size\n"Doe, J.",5',
    sql: "select a from t where b = 'x' and c = 1",
    schedule: '*/15 9-17 * * mon-fri',
    pattern: '(\\w)(\\d)?',
    diagram: { source: 'graph TD; A-->Ü', engine: 'mermaid' },
    issue: {
      type: 'doc',
      content: [{ type: 'paragraph', content: [{ type: 'text', text: 'Hi' }] }],
    },
    evil: { text: `${'a'.repeat(40)}!`, pattern: '(a+)+$' },
  },
  { secretsCache: secrets },
);

/** What a page can be sent: the data of the run, without its functions. */
const request = (template: string) => {
  const { task, workflow, bag, settings } = run;
  return { template, run: { task, workflow, bag, settings }, secrets };
};

/**
 * The request is written as JSON, which is also valid in a script, and evaluate waits for the
 * promise of the rendering.
 */
const renderInPage = (template: string) =>
  page.evaluate(`render(${JSON.stringify(request(template))})`);

it('renders the same bytes in the main process and in a window', async () => {
  const template = `
    {{#each results.orders}}
      {{ @indexPlusOne }}/{{ @length }} {{#if urgent}}!{{else if note}}{{ plainText note }}{{else}}-{{/if}}
      {{ number price 2 }} {{ multiply price 2 }} {{ sha512 note }} {{ md5 note }} {{ base64Encode note }}
      {{ hmac note secrets.TOKEN }} {{ htmlEscape note }} {{ uppercase note }} {{ this }}
    {{/each}}
    {{ secrets.TOKEN }} {{ secrets }} {{ csvToJson results.csv }} {{ formatDocument results.sql }}
    {{ cronValidate results.schedule }} {{ regexMatch results.schedule results.pattern }}
    {{ diagramToMarkdown results.diagram }} {{ results.issue }} {{ jsonFormat task }} {{ today }} {{ day }}`;
  const text = renderTemplate(template, run);
  // Pins one known piece, as two equal results could both be wrong. The first of three orders is
  // not urgent, so its note is shown, without the tags.
  expect(text).toContain('1/3 Größe M & mehr');
  expect(await renderInPage(template)).toBe(text);
});

it('stops a pattern that takes for ever, and the window goes on answering', async () => {
  const template = '{{ regexTest results.evil.text results.evil.pattern }}';
  const message = 'A pattern in this template takes too long on its text. Simplify the pattern.';
  expect(() => renderTemplate(template, run)).toThrow(message);

  // Not awaited yet, so that the sum below is asked for while the pattern is still at work.
  // Awaiting it here would only show that it ends.
  const rendering = expect(renderInPage(template)).rejects.toThrow(message);
  expect(await page.evaluate('1 + 1')).toBe(2);
  await rendering;
});
