/*
 * Builds the frame around the routed screen and starts the services that work for the whole
 * window. The constructor starts quit prompts, requested dialogs and tooltips at once, while the
 * optional pieces are loaded after the first render and reach the template through three signals.
 * A hash with standalone=1 marks a window of a single screen, which gets no shortcuts and tells
 * loadWindow that it is not the main window.
 */
import { NgComponentOutlet } from '@angular/common';
import { Component, type Type, afterNextRender, inject, signal } from '@angular/core';
import { RouterOutlet } from '@angular/router';

import { showTooltips } from '../kit/tooltip/tooltips';
import { TourStore } from '../kit/tour/tour';
import { IpcClient } from '../services/ipc-client';
import { CurrentRoute } from './current-route';
import { DialogAriaFixer } from './dialog-aria-fixer';
import { hideLinkAddresses } from './link-addresses';
import { ConnectivityService } from './network/connectivity';
import { QuitPromptService } from './quit/quit-prompt';
import { openRequestedDialogs } from './requested-dialogs';
import { installShortcuts } from './shortcuts';
import { SidebarComponent } from './sidebar/sidebar';
import { contentBars, contentTrays, windowPieces } from './slots';
import { loadWindow } from './start-up';

/**
 * What every window shows around its screen, below the title bar that the system draws. Windows of a
 * single screen go without the sidebar.
 */
@Component({
  selector: 'qx-root',
  imports: [NgComponentOutlet, RouterOutlet, SidebarComponent],
  templateUrl: './root.html',
  styleUrl: './root.css',
  host: { '(document:dragover)': 'refuseFiles($event)' },
})
export class RootShellComponent {
  protected readonly route = inject(CurrentRoute);
  protected readonly connectivity = inject(ConnectivityService);
  /** Nothing behind a tour takes the focus. */
  protected readonly tours = inject(TourStore);
  protected readonly isBrowser = inject(IpcClient).isBrowserMode;
  /**
   * Read once at construction; later changes of the address do not turn one kind of window into
   * the other.
   */
  protected readonly isStandaloneWindow = location.hash.includes('standalone=1');
  protected readonly pieces = signal<Type<unknown>[]>([]);
  protected readonly bars = signal<Type<unknown>[]>([]);
  protected readonly trays = signal<Type<unknown>[]>([]);

  constructor() {
    inject(DialogAriaFixer).start();
    inject(QuitPromptService).start();
    openRequestedDialogs();
    hideLinkAddresses();
    showTooltips();
    if (!this.isStandaloneWindow) installShortcuts();
    loadWindow({ isMainWindow: !this.isStandaloneWindow });
    // The groups load one after another, and each appears as a whole once all of its pieces are
    // there, so the first screen waits for none of them.
    afterNextRender(async () => {
      this.pieces.set(await Promise.all(windowPieces.map((load) => load())));
      this.bars.set(await Promise.all(contentBars.map((load) => load())));
      this.trays.set(await Promise.all(contentTrays.map((load) => load())));
    });
  }

  /** A file that misses its field would open in a browser window. */
  protected refuseFiles(event: DragEvent): void {
    // A field that accepts the drag has prevented the default before the event bubbles up to the
    // document. Drags without files, such as selected text, pass through too.
    if (event.defaultPrevented || !event.dataTransfer?.types.includes('Files')) return;
    // Preventing the default is what makes the drop effect count; with none, the file cannot be
    // dropped here.
    event.preventDefault();
    event.dataTransfer.dropEffect = 'none';
  }
}
