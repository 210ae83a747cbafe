/*
 * Checks in which format a screen picture is handed over and with which message the capture fails.
 * Every test gets a new fake desktop, whose pictures are byte arrays of a chosen length, so that
 * sizes alone decide the outcome. The fake is taken out again after each test.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';

import { installDesktop } from '../../desktop/desktop';
import { createFakeDesktop, type FakeDesktop } from '../../desktop/fake-desktop';
import { capturePrimaryScreen } from './screen-capture';

const LIMIT = 5 * 1024 * 1024;

let fake: FakeDesktop;
beforeEach(() => {
  fake = createFakeDesktop();
  installDesktop(fake);
});
afterEach(() => installDesktop(undefined));

/** How large the screen's picture is in each format. */
function screen(png: number, jpeg = 0): void {
  // The capture itself is as long as the PNG, so a `png` of 0 stands for a screen that gave no
  // picture at all.
  vi.spyOn(fake.system, 'captureScreen').mockResolvedValue(new Uint8Array(png));
  vi.spyOn(fake.system, 'redrawImage').mockImplementation(async (_image, { type }) => ({
    data: new Uint8Array(type === 'image/png' ? png : jpeg),
    width: 1920,
    height: 1080,
  }));
}

// A PNG of exactly 5,242,880 bytes still passes, as the limit is inclusive. One byte more falls
// through to the JPEG of 7 bytes.
it.each([
  { png: LIMIT, jpeg: 0, mimeType: 'image/png', name: /^screen-[\dTZ-]+\.png$/ },
  { png: LIMIT + 1, jpeg: 7, mimeType: 'image/jpeg', name: /^screen-[\dTZ-]+\.jpg$/ },
])('answers $mimeType for a picture of $png bytes', async ({ png, jpeg, mimeType, name }) => {
  screen(png, jpeg);
  const { dataBase64 = '', ...facts } = await capturePrimaryScreen();
  const size = Buffer.from(dataBase64, 'base64').length;
  expect(facts).toEqual({
    name: expect.stringMatching(name),
    mimeType,
    size,
    kind: 'image',
    width: 1920,
    height: 1080,
  });
});

it.each([
  [0, 0, 'No screen image is available. Check the operating-system screen recording permission.'],
  [LIMIT + 1, LIMIT + 1, 'The captured image exceeds the 5 MB attachment limit.'],
])('says why there is no picture: %i, %i', async (png, jpeg, reason) => {
  screen(png, jpeg);
  await expect(capturePrimaryScreen()).rejects.toThrow(reason);
});
