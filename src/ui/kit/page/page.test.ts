/*
 * Checks the choice of a list's view state as a plain function, and the notice component by
 * rendering it. The component tests go through draw, which sets the inputs, waits for the view to
 * settle and hands back the fixture, so a test can change inputs later and wait again.
 */
import { TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';

import { PageStateComponent } from './page-state';
import { resolveViewState } from './view-state';

describe('resolveViewState', () => {
  // Records in hand win over loading and failure. Without records, loading wins over an earlier
  // failure, so a retry shows progress rather than the old error.
  it.each([
    [{ loading: true, loadFailed: false, total: 3, filtered: 3 }, 'content'],
    [{ loading: true, loadFailed: false, total: 3, filtered: 0 }, 'filtered-empty'],
    [{ loading: true, loadFailed: true, total: 0, filtered: 0 }, 'loading'],
    [{ loading: false, loadFailed: true, total: 0, filtered: 0 }, 'error'],
    [{ loading: false, loadFailed: true, total: 2, filtered: 2 }, 'content'],
    [{ loading: false, loadFailed: false, total: 0, filtered: 0 }, 'empty'],
  ])('%j shows %s', (facts, state) => {
    expect(resolveViewState(facts)).toBe(state);
  });
});

describe('qx-page-state', () => {
  // The inputs are set before the wait, since kind is required and reading it without a value
  // throws. The router is provided because the component injects it, even where no link is drawn.
  async function draw(inputs: Record<string, unknown>) {
    TestBed.configureTestingModule({ providers: [provideRouter([])] });
    const fixture = TestBed.createComponent(PageStateComponent);
    for (const [name, value] of Object.entries(inputs)) fixture.componentRef.setInput(name, value);
    await fixture.whenStable();
    return { fixture, element: fixture.nativeElement as HTMLElement };
  }

  it('shows the busy label while its action is disabled', async () => {
    const { fixture, element } = await draw({
      kind: 'error',
      actionLabel: 'Retry',
      actionBusyLabel: 'Checking…',
      actionDisabled: true,
    });
    let clicks = 0;
    fixture.componentInstance.action.subscribe(() => clicks++);
    const button = element.querySelector('button');
    expect(button?.textContent.trim()).toBe('Checking…');
    // With aria-disabled the browser still delivers this click, so it is the component that must
    // swallow it. Only the click after enabling counts, which makes one in total.
    button?.click();
    fixture.componentRef.setInput('actionDisabled', false);
    await fixture.whenStable();
    expect(button?.textContent.trim()).toBe('Retry');
    button?.click();
    expect(clicks).toBe(1);
  });

  it('makes a link of an action that leads somewhere, its query included', async () => {
    const { element } = await draw({
      kind: 'empty',
      actionLabel: 'Connect',
      actionLink: '/integrations?kind=database',
    });
    expect(element.querySelector('button')).toBeNull();
    // The question mark must arrive unescaped, or the query would become part of the path.
    expect(element.querySelector('a')?.getAttribute('href')).toBe('/integrations?kind=database');
  });

  it('shows no icon while loading', async () => {
    // An icon is passed on purpose: the loader has to win over it.
    const { element } = await draw({ kind: 'loading', icon: 'search', title: 'Loading' });
    expect(element.querySelector('qx-icon')).toBeNull();
  });
});
