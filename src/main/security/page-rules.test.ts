/*
 * Applies the security policies once to a fake desktop, then plays navigations and responses
 * against the rules that were set. Navigation is judged by origin, response headers by the scheme
 * of the address.
 */
import { afterAll, afterEach, beforeAll, expect, it, vi } from 'vitest';

import { installDesktop } from '../../desktop/desktop';
import { createFakeDesktop } from '../../desktop/fake-desktop';
import { applySecurityPolicies } from './page-rules';

const fake = createFakeDesktop();
beforeAll(() => {
  installDesktop(fake);
  applySecurityPolicies();
});
afterEach(() => void vi.unstubAllEnvs());
afterAll(() => installDesktop(undefined));

it.each([
  ['http://app.orvane.localhost/?theme=x#/tasks', true],
  ['http://orvane-canvas.orvane.localhost/', false],
  ['http://app.orvane.localhost.example.com/', false],
  ['http://localhost:4200/tasks', false],
  ['file:///etc/passwd', false],
  ['nonsense', false],
])('lets a page go to %s: %s', (url, allowed) => {
  expect(fake.play.navigate(url)).toBe(allowed);
});

it('lets a page go to the development server while there is one', () => {
  // The variable is read at each navigation, so it can be set after the policies were applied. The
  // port is part of the origin, which is why 4201 is refused.
  vi.stubEnv('ORVANE_DEV_SERVER', 'http://localhost:4200/');
  expect(fake.play.navigate('http://localhost:4200/tasks')).toBe(true);
  expect(fake.play.navigate('http://localhost:4201/tasks')).toBe(false);
});

it.each([
  ['http://app.orvane.localhost/', /^default-src 'self'; script-src 'self'; /],
  ['orvane-canvas://preview/1', /^own$/],
  ['orvane-workspace-file://files/TK1/page.html', /^null$/],
])('gives %s its policy', (url, policy) => {
  // Starting with a policy shows the three outcomes apart: replaced for a page, kept for a
  // preview, removed for a workspace file, where the missing header reads as "null".
  const headers = fake.play.responseHeaders(url, new Headers({ 'content-security-policy': 'own' }));
  expect(String(headers.get('content-security-policy'))).toMatch(policy);
  expect(headers.get('x-content-type-options')).toBe('nosniff');
});
