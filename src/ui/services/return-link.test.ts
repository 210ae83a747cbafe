/*
 * Checks which addresses may serve as a link back, and how the link is labelled, against a small
 * route table with a redirect and a wildcard.
 */
import { TestBed } from '@angular/core/testing';
import { Router, provideRouter } from '@angular/router';

import { backLinkLabel, safeReturnUrl } from './return-link';

describe('links back', () => {
  let router: Router;

  beforeEach(() => {
    const screen = (path: string, title?: string) => ({ path, title, children: [] });
    const routes = [
      { path: 'old', redirectTo: 'workflows' },
      screen('workflows', 'Workflows'),
      screen('workflows/:id/edit', 'Edit Workflow'),
      screen('plain'),
      { path: '**', redirectTo: 'workflows' },
    ];
    TestBed.configureTestingModule({ providers: [provideRouter(routes)] });
    router = TestBed.inject(Router);
  });

  it.each(['/workflows?x=1', '/workflows/W-1.a/edit#steps', ' /plain '])('lead to %s', (url) => {
    expect(safeReturnUrl(router, url)).toBe(url.trim());
  });

  // The long address has 11 + 490 = 501 characters, one over the limit. The encoded dots fail
  // because a parameter piece takes no percent sign. The last two match only redirects, which do
  // not count as screens.
  it.each([
    null,
    '',
    'workflows',
    '//host/path',
    '/workflows\\x',
    '/work\tflows',
    `/workflows?${'x'.repeat(490)}`,
    '/workflows/../plain',
    '/workflows/%2e%2e/edit',
    '/old',
    '/nowhere',
  ])('never lead to %o', (url) => {
    expect(safeReturnUrl(router, url)).toBeNull();
  });

  // A title such as "Edit Workflow" gives its rest in lower case, and a screen without a title
  // just "Back".
  it.each([
    [null, 'Back to Apps'],
    ['/workflows?x=1', 'Back to Workflows'],
    ['/workflows/W1/edit', 'Back to workflow'],
    ['/plain', 'Back'],
    ['/nowhere', 'Back'],
  ])('to %o say %o', (url, label) => {
    expect(backLinkLabel(router, url, 'Back to Apps')).toBe(label);
  });
});
