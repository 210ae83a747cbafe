import { signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';

import { ThemeService } from '../services/theme/theme';
import { RootShellComponent } from './root';
import { windowProviders } from './window-providers';

describe('qx-root', () => {
  const theme = { themeMode: signal('dark'), init: async () => undefined };

  async function open(url: string) {
    TestBed.configureTestingModule({
      providers: [...windowProviders, { provide: ThemeService, useValue: theme }],
    });
    const fixture = TestBed.createComponent(RootShellComponent);
    document.body.replaceChildren(fixture.nativeElement);
    await TestBed.inject(Router).navigateByUrl(url);
    await vi.waitFor(() => expect(document.activeElement?.id).toBe('main-content'));
    await fixture.whenStable();
    return fixture.nativeElement as HTMLElement;
  }

  const press = (key: string, modifiers: KeyboardEventInit) => {
    const event = new KeyboardEvent('keydown', { key, cancelable: true, ...modifiers });
    document.dispatchEvent(event);
    return event.defaultPrevented;
  };

  beforeEach(() => localStorage.clear());

  it('marks where the window is, and moves focus and voice there', async () => {
    const root = await open('/apps/templates/new');
    const current = [...root.querySelectorAll('[aria-current=page]')];
    expect(current.map((link) => link.textContent.trim())).toEqual(['Templates']);
    expect(root.querySelector('[aria-live]')?.textContent).toBe('Create App Template loaded');
  });

  it('collapses the sidebar by its button and by Ctrl+B, and remembers it', async () => {
    const root = await open('/home');
    const sidebar = root.querySelector('qx-sidebar');
    root.querySelector<HTMLElement>('[aria-label="Collapse sidebar"]')?.click();
    await vi.waitFor(() => expect(sidebar?.classList).toContain('collapsed'));
    expect(localStorage.getItem('orvane:sidebar:collapsed')).toBe('true');
    expect(press('b', { ctrlKey: true })).toBe(true);
    await vi.waitFor(() => expect(sidebar?.classList).not.toContain('collapsed'));
    expect(press('b', { ctrlKey: true, altKey: true })).toBe(false);
  });

  it('gives a workspace the whole content area without changing the stored choice', async () => {
    const root = await open('/tasks/T1/workspace');
    expect(root.querySelector('main')?.classList).toContain('filled');
    expect(root.querySelector('qx-sidebar')?.classList).toContain('collapsed');
    expect(localStorage.getItem('orvane:sidebar:collapsed')).toBeNull();
  });
});
