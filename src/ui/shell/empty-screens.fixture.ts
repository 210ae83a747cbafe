import { Component } from '@angular/core';
import type { Routes } from '@angular/router';

import { routes } from './routes';

@Component({ template: '' })
class EmptyScreenComponent {}

/** Every address with nothing behind it, for tests of what stands around the screens. */
export const emptyScreens: Routes = routes.map((route) =>
  route.loadComponent ? { ...route, loadComponent: async () => EmptyScreenComponent } : route,
);
