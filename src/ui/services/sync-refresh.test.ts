/*
 * Checks with a fake bridge that a sync event reloads a screen only for its own collections, and
 * no longer once the screen's injector is destroyed.
 */
import { DestroyRef, createEnvironmentInjector, EnvironmentInjector } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import { SyncRefreshService } from './sync-refresh';
import { installFakeBridge } from './window-bridge.fixture';

it('reloads a screen when its data arrives from another computer, as long as it is there', () => {
  const bridge = installFakeBridge();
  // An injector of its own stands for the screen: its DestroyRef fires on destroy() without
  // tearing down the service.
  const screen = createEnvironmentInjector([], TestBed.inject(EnvironmentInjector));
  const reload = vi.fn();
  TestBed.inject(SyncRefreshService).whenApplied(['apps'], reload, screen.get(DestroyRef));

  bridge.tell('event:sync-applied', { collection: 'projects', rows: 1 });
  expect(reload).not.toHaveBeenCalled();
  bridge.tell('event:sync-applied', { collection: 'apps', rows: 1 });
  expect(reload).toHaveBeenCalledTimes(1);
  screen.destroy();
  bridge.tell('event:sync-applied', { collection: 'apps', rows: 1 });
  expect(reload).toHaveBeenCalledTimes(1);
  bridge.remove();
});
