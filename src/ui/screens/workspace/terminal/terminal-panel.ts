/*
 * Shows one tab per shell and joins what the user does in it to TerminalSessions, which holds the
 * tabs, and TerminalScreens, which finds the screen of a tab. Both are provided here, so each
 * panel has its own and they end with it. The first shell starts in ngOnInit. After a render,
 * effects move the focus to the active screen and keep printed lines scrolled to their end, unless
 * the user has scrolled up.
 */
import {
  Component,
  type ElementRef,
  type OnInit,
  afterRenderEffect,
  effect,
  inject,
  input,
  output,
  untracked,
  viewChild,
} from '@angular/core';

import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { TabDirective, TabsDirective } from '../../../kit/tabs/tabs';
import { TerminalScreenComponent } from './terminal-screen';
import { TerminalScreens } from './terminal-screens';
import { TerminalSessions } from './terminal-sessions';
import type { TerminalTab } from './terminal-tab';

/** Lines stay pinned to their end while it is at most this far below the view, in pixels. */
const NEAR_END = 24;

/** Shells in the folder of a workspace, each in its own tab. */
@Component({
  selector: 'qx-ide-terminal-panel',
  imports: [IconButtonComponent, TabDirective, TabsDirective, TerminalScreenComponent],
  providers: [TerminalScreens, TerminalSessions],
  templateUrl: './terminal-panel.html',
  styleUrl: './terminal-panel.css',
})
export class IdeTerminalPanelComponent implements OnInit {
  readonly taskId = input.required<string>();
  readonly disabled = input(false);
  /** Whoever shows the panel types into it next. */
  readonly shown = input(true);

  readonly closePanel = output();
  readonly resizeStart = output<PointerEvent>();

  protected readonly sessions = inject(TerminalSessions);
  private readonly screens = inject(TerminalScreens);
  private readonly lines = viewChild<ElementRef<HTMLElement>>('lines');
  /**
   * A plain field, not a signal: scrolling changes what the next output does, and moves nothing by
   * itself.
   */
  private isPinned = true;

  constructor() {
    effect(() => this.sessions.disabled.set(this.disabled()));
    afterRenderEffect(() => {
      // Read untracked because each change makes a new tab object. Tracked, printing an entry
      // would pull the focus back to the screen.
      const tab = untracked(this.sessions.active);
      if (this.shown() && tab) this.screens.of(tab.id)?.focus();
    });
    afterRenderEffect(() => {
      // Reading the entries makes this run again after new output, once the added lines count in
      // scrollHeight.
      const hasLines = this.sessions.active()?.entries.length;
      const lines = this.lines()?.nativeElement;
      if (lines && hasLines && this.isPinned) lines.scrollTop = lines.scrollHeight;
    });
  }

  /**
   * Required inputs can't be read in the constructor yet, so the start waits until here.
   */
  ngOnInit(): void {
    this.sessions.start(this.taskId());
  }

  /**
   * Pins again, so that the command and its answer come into view even after scrolling up.
   */
  protected run(): void {
    this.isPinned = true;
    void this.sessions.run();
  }

  protected async restart(tab: TerminalTab): Promise<void> {
    await this.sessions.restart(tab.id);
    this.screens.of(tab.id)?.focus();
  }

  protected onScroll({ currentTarget }: Event): void {
    if (!(currentTarget instanceof HTMLElement)) return;
    const { scrollHeight, scrollTop, clientHeight } = currentTarget;
    // With a height of 1000 and a view of 300, scrollTop 680 leaves 20 pixels and stays pinned;
    // 676 leaves 24 and doesn't.
    this.isPinned = scrollHeight - scrollTop - clientHeight < NEAR_END;
  }

  protected onCommandKey(event: KeyboardEvent, tab: TerminalTab): void {
    const { history } = this.sessions;
    const ways: Readonly<Record<string, () => string | undefined>> = {
      ArrowUp: () => history.older(tab.command),
      ArrowDown: () => history.newer(),
      // Ends the browsing and empties the line. The empty string still counts as an answer below,
      // where just undefined leaves the key to the browser.
      Escape: () => (history.leave(), ''),
    };
    const command = ways[event.key]?.();
    if (command === undefined) return;
    event.preventDefault();
    this.sessions.setCommand(tab.id, command);
  }

  protected textOf({ target }: Event): string {
    return target instanceof HTMLInputElement ? target.value : '';
  }
}
