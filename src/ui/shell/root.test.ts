import { Dialog } from '@angular/cdk/dialog';
import { Component, signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';

import { KeyboardScopeService } from '../kit/keyboard/keyboard-scope';
import { TourStore } from '../kit/tour/tour';
import { installFakeBridge } from '../services/window-bridge.fixture';
import { ThemeService } from '../services/theme/theme';
import { emptyScreens } from './empty-screens.fixture';
import { RootShellComponent } from './root';
import { SidebarState } from './sidebar/sidebar-state';
import { windowProviders } from './window-providers';

@Component({ template: 'Delete it?' })
class Question {}

describe('qx-root', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  const theme = { themeMode: signal('dark'), init: async () => undefined };

  async function open(url: string) {
    TestBed.configureTestingModule({
      providers: [...windowProviders, { provide: ThemeService, useValue: theme }],
    });
    TestBed.inject(Router).resetConfig(emptyScreens);
    const fixture = TestBed.createComponent(RootShellComponent);
    // Only elements attached to the document can take the focus. Replacing the children also
    // removes what an earlier case left behind.
    document.body.replaceChildren(fixture.nativeElement);
    await TestBed.inject(Router).navigateByUrl(url);
    // The focus arrives some time after the navigation has resolved, so a case that went on at
    // once could have its own focus taken away.
    await vi.waitFor(() => expect(document.activeElement?.id).toBe('main-content'));
    await fixture.whenStable();
    return fixture.nativeElement as HTMLElement;
  }

  // Returns true if a shortcut took the key, which shows in the prevented default. The event has
  // to be cancelable, or the result would be false in every case.
  const press = (key: string, modifiers: KeyboardEventInit) => {
    const event = new KeyboardEvent('keydown', { key, cancelable: true, ...modifiers });
    document.dispatchEvent(event);
    return event.defaultPrevented;
  };

  beforeEach(() => {
    localStorage.clear();
    sessionStorage.clear();
    bridge = installFakeBridge();
    bridge.answer('app:info', () => ({ version: '1.0.0' }));
  });
  afterEach(() => {
    bridge.remove();
    vi.useRealTimers();
  });

  it('marks where the window is, and moves focus and voice there', async () => {
    const root = await open('/apps/templates/new');
    const current = [...root.querySelectorAll('[aria-current=page]')];
    // The address also lies below /apps, yet exactly one link may be marked: the closest one.
    expect(current.map((link) => link.textContent.trim())).toEqual(['Templates']);
    expect(root.querySelector('[aria-live]')?.textContent).toBe('Create App Template loaded');
  });

  it('leads to the account, and says when that needs the user', async () => {
    bridge.answer('session:status', () => ({ signedIn: true, email: 'ada@example.org' }));
    const root = await open('/tasks');
    const account = () => root.querySelector('a[href$="/account"]');
    await vi.waitFor(() => expect(account()?.getAttribute('title')).toContain('ada@example.org'));
    const sync = { enabled: true, lastSyncedAt: null, lastError: null, pending: [] };
    bridge.tell('event:sync-status-changed', { ...sync, state: 'conflict', conflicts: ['apps'] });
    await vi.waitFor(() => expect(account()?.getAttribute('title')).toContain('your decision'));
  });

  it('leaves the focus in a screen that only changes the query of its address', async () => {
    const root = await open('/tasks');
    const search = document.createElement('input');
    root.querySelector('main')?.append(search);
    search.focus();
    await TestBed.inject(Router).navigateByUrl('/tasks?view=mine');
    // Gives a delayed focus move the chance to happen, so that the check below would notice it.
    await new Promise((resolve) => setTimeout(resolve));
    expect(document.activeElement).toBe(search);
  });

  it('leaves the focus to a user who is in a field of a new screen already', async () => {
    const root = await open('/tasks');
    const field = document.createElement('input');
    root.querySelector('main')?.append(field);
    await TestBed.inject(Router).navigateByUrl('/agents');
    // The user gets to the field after the navigation has resolved but before the new screen is
    // announced, which is the gap this case is about.
    field.focus();
    // The announcement shows that the arrival has been handled; checking the focus earlier would
    // prove nothing.
    await vi.waitFor(() =>
      expect(root.querySelector('[aria-live]')?.textContent).toContain('Agents'),
    );
    expect(document.activeElement).toBe(field);
  });

  it('leaves the focus in a dialog that opened before the screen had loaded', async () => {
    const root = await open('/tasks');
    // Not awaited yet, so that the dialog opens while the navigation is still under way.
    const arrival = TestBed.inject(Router).navigateByUrl('/agents');
    const question = TestBed.inject(Dialog).open(Question);
    await arrival;
    await vi.waitFor(() =>
      expect(root.querySelector('[aria-live]')?.textContent).toContain('Agents'),
    );
    expect(document.activeElement?.textContent).toBe('Delete it?');
    question.close();
  });

  it('collapses the sidebar by its button and by Ctrl+B, and remembers it', async () => {
    const root = await open('/home');
    const sidebar = root.querySelector('qx-sidebar');
    root.querySelector<HTMLElement>('[aria-label="Collapse sidebar"]')?.click();
    await vi.waitFor(() => expect(sidebar?.classList).toContain('collapsed'));
    expect(localStorage.getItem('orvane:sidebar:collapsed')).toBe('true');
    expect(press('b', { ctrlKey: true })).toBe(true);
    await vi.waitFor(() => expect(sidebar?.classList).not.toContain('collapsed'));
    // One more modifier makes it a different combination, which must be left alone.
    expect(press('b', { ctrlKey: true, altKey: true })).toBe(false);
  });

  it('leaves keys to a screen that claims them, and to windows of a single screen', async () => {
    await open('/home');
    // While the claim lasts, the frame's own Ctrl+B stays out of the way; calling the returned
    // function gives the key back.
    const release = TestBed.inject(KeyboardScopeService).claim(['mod+b']);
    expect(press('b', { ctrlKey: true })).toBe(false);
    release();
    expect(press('b', { ctrlKey: true })).toBe(true);

    TestBed.resetTestingModule();
    // The root reads the hash once, while it is constructed, so the hash must be set before open.
    // It is reset right afterwards to keep the following cases from looking like standalone
    // windows.
    location.hash = '#/tasks/T1/workspace?standalone=1';
    const root = await open('/tasks/T1/workspace?standalone=1');
    location.hash = '';
    expect(root.querySelector('qx-sidebar')).toBeNull();
    expect(press('b', { ctrlKey: true })).toBe(false);
  });

  it('leaves a dialog that asks something alone, and welcomes a new user after it', async () => {
    await open('/home');
    const question = TestBed.inject(Dialog).open(Question);
    // An open dialog blocks the shortcut, even one that was opened without the frame's own dialog
    // service.
    expect(press('b', { ctrlKey: true })).toBe(false);
    const tours = TestBed.inject(TourStore);
    // A fixed wait is needed because the point is that something does not happen.
    await new Promise((resolve) => setTimeout(resolve, 1000)); // The welcome comes earlier.
    expect(tours.isWelcomeOpen()).toBe(false);
    question.close();
    await vi.waitFor(() => expect(tours.isWelcomeOpen()).toBe(true));
  });

  it('gives a workspace the whole content area without changing the stored choice', async () => {
    const root = await open('/tasks/T1/workspace');
    expect(root.querySelector('main')?.classList).toContain('filled');
    expect(root.querySelector('qx-sidebar')?.classList).toContain('collapsed');
    // Null means that nothing was written: the workspace collapses the sidebar for itself, not as
    // a choice of the user.
    expect(localStorage.getItem('orvane:sidebar:collapsed')).toBeNull();
    // Whoever had the sidebar open has it back afterwards.
    await TestBed.inject(Router).navigateByUrl('/tasks');
    expect(TestBed.inject(SidebarState).collapsed()).toBe(false);
    await TestBed.inject(Router).navigateByUrl('/tasks/T1/workspace');
    // As after a reload.
    TestBed.resetTestingModule();
    // This is a newly created SidebarState that has seen no navigation of its own, and it must
    // still start collapsed.
    expect(TestBed.inject(SidebarState).collapsed()).toBe(true);
  });

  it('polls the inbox only once everything has loaded or failed', async () => {
    // Stays pending until the case rejects it, which holds back the end of loading.
    const health = Promise.withResolvers<never>();
    bridge.answer('metrics:health', () => health.promise);
    bridge.answer('integrations:list', () => Promise.reject(new Error('Busy.')));
    // Only intervals are faked; setTimeout and promises stay real.
    vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
    await open('/home');
    const refreshes = () => bridge.payloadsOf('integrations:list').length;
    await vi.advanceTimersByTimeAsync(120_000);
    // Two minutes have passed with a single request, the one made while loading, because the
    // health request is still open.
    expect(refreshes()).toBe(1);
    health.reject(new Error('Busy.'));
    // Lets the rejection be handled first, so that the polling interval exists before the clock
    // moves on.
    await vi.advanceTimersByTimeAsync(0);
    await vi.advanceTimersByTimeAsync(60_000);
    // One more minute brings exactly one more request, from 1 to 2. The failed first answer does
    // not keep the polling from starting.
    expect(refreshes()).toBe(2);
  });

  it('lets the user remove a favorite, says so, and keeps the focus in the menu', async () => {
    const favorite = { id: 'a', label: 'Apps', description: '', path: '/apps', icon: 'apps' };
    const stored = JSON.stringify([{ ...favorite, kind: 'navigation' }]);
    localStorage.setItem('orvane:navigation:favorites:v1', stored);
    const root = await open('/apps');
    const links = () => [...root.querySelectorAll('.items a')].map((a) => a.textContent.trim());
    // Apps is both a favorite and an ordinary entry of the menu, but must be listed once.
    expect(links().filter((label) => label === 'Apps')).toHaveLength(1);
    root.querySelector<HTMLElement>('[title="Remove Apps from favorites"]')?.click();
    // The favorite stood first; once it is gone, Home leads the list.
    await vi.waitFor(() => expect(links()[0]).toBe('Home'));
    expect(root.querySelector('qx-sidebar [aria-live]')?.textContent).toBe(
      'Apps removed from favorites',
    );
    // The removed entry takes its button with it, so the focus has to go to a link that still
    // exists.
    expect(document.activeElement?.textContent.trim()).toBe('Home');
  });
});
