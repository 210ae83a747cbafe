import { NgComponentOutlet } from '@angular/common';
import { Component, type Type, afterNextRender, inject, signal } from '@angular/core';
import { RouterOutlet } from '@angular/router';

import { IconComponent } from '../kit/icon/icon';
import { ThemeService } from '../services/theme/theme';
import { CurrentRoute } from './current-route';
import { DialogAriaFixer } from './dialog-aria-fixer';
import { installShortcuts } from './shortcuts';
import { SidebarComponent } from './sidebar';
import { contentBars, windowPieces } from './slots';

/** The frame of every window. Windows of a single screen go without the sidebar. */
@Component({
  selector: 'qx-root',
  imports: [IconComponent, NgComponentOutlet, RouterOutlet, SidebarComponent],
  templateUrl: './root.html',
  styleUrl: './root.css',
})
export class RootShellComponent {
  protected readonly route = inject(CurrentRoute);
  protected readonly isStandaloneWindow = location.hash.includes('standalone=1');
  protected readonly pieces = signal<Type<unknown>[]>([]);
  protected readonly bars = signal<Type<unknown>[]>([]);

  constructor() {
    inject(DialogAriaFixer).start();
    if (!this.isStandaloneWindow) installShortcuts();
    const theme = inject(ThemeService);
    afterNextRender(async () => {
      void theme.init();
      this.pieces.set(await Promise.all(windowPieces.map((load) => load())));
      this.bars.set(await Promise.all(contentBars.map((load) => load())));
    });
  }
}
