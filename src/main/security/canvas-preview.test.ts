/*
 * Publishes documents and requests their addresses back through a fake desktop, checking text,
 * policy, status and address. The fake has to be installed before the protocol is registered,
 * since registering asks for the current desktop. All tests share the one in-memory map of
 * previews, so each works only with ids that it published itself.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';

import { CANVAS_PREVIEW_CSP, CLOSED_PREVIEW_CSP } from '#shared/canvas-preview';

import { installDesktop } from '../../desktop/desktop';
import { createFakeDesktop } from '../../desktop/fake-desktop';
import { publishCanvasPreview, registerCanvasPreviewProtocol } from './canvas-preview';

const fake = createFakeDesktop();
beforeAll(() => {
  installDesktop(fake);
  registerCanvasPreviewProtocol();
});
afterAll(() => installDesktop(undefined));

it('serves a document under its own strict policy', async () => {
  const { url } = publishCanvasPreview('<h1>Plan</h1>');
  const response = await fake.play.request(url);
  expect(await response.text()).toBe('<h1>Plan</h1>');
  expect(response.headers.get('content-security-policy')).toBe(CANVAS_PREVIEW_CSP);
});

it('lets a closed document load nothing from the web', async () => {
  const { url } = publishCanvasPreview(
    '<img src="https://a.test/?what-it-knows">',
    undefined,
    true,
  );
  const policy = (await fake.play.request(url)).headers.get('content-security-policy');
  expect(policy).toBe(CLOSED_PREVIEW_CSP);
  expect(policy).toContain('img-src data: blob:;');
  expect(policy).not.toContain('https:');
});

it('replaces a document under its id, and gives unknown ids a new one', () => {
  const { id, url } = publishCanvasPreview('one');
  expect(url).toBe(`orvane-canvas://preview/${id}?v=1`);
  expect(publishCanvasPreview('two', id).url).toBe(`orvane-canvas://preview/${id}?v=2`);
  // Has the form of a real id, 32 hexadecimal digits, so it is refused for not being in the map
  // and not for its shape.
  const unknown = 'f'.repeat(32);
  expect(publishCanvasPreview('x', unknown).id).not.toBe(unknown);
});

it('keeps the twelve documents published last', async () => {
  // Twelve new documents push out whatever earlier tests left. Publishing the first again moves it
  // to the end, so the thirteenth drops the second. The first still answers at its v=1 address,
  // because the lookup reads only the path.
  const [first, second] = Array.from({ length: 12 }, () => publishCanvasPreview(''));
  publishCanvasPreview('again', first!.id);
  publishCanvasPreview('the thirteenth');
  expect((await fake.play.request(first!.url)).status).toBe(200);
  const gone = await fake.play.request(second!.url);
  expect([gone.status, await gone.text()]).toEqual([404, 'This preview is no longer available.']);
});

it('refuses a document that is too large', () => {
  // The limit itself is still accepted; one character more is refused.
  const most = 'x'.repeat(4_000_000);
  expect(() => publishCanvasPreview(most)).not.toThrow();
  expect(() => publishCanvasPreview(`${most}x`)).toThrow(
    'Preview document is too large (4000001 characters, limit 4000000).',
  );
});
