import {
  Component,
  DestroyRef,
  ElementRef,
  ViewEncapsulation,
  afterNextRender,
  effect,
  inject,
  input,
} from '@angular/core';
import { FitAddon } from '@xterm/addon-fit';
import { UnicodeGraphemesAddon } from '@xterm/addon-unicode-graphemes';
import { WebLinksAddon } from '@xterm/addon-web-links';
import { type ITheme, Terminal } from '@xterm/xterm';

import { keyOf } from '../../../kit/keyboard/keyboard-scope';
import { copyToClipboard } from '../../../kit/small/clipboard';
import { fontPixels } from '../../../services/theme/fonts';
import { ThemeService } from '../../../services/theme/theme';
import { OutputQueue } from './output-queue';
import { type ScreenTarget, TerminalScreens } from './terminal-screens';
import { TerminalSessions } from './terminal-sessions';

/** Pixels in the default size of the application's font. */
const FONT_SIZE = 13;

/** The screen of a shell, with all its keys and colours. */
@Component({
  selector: 'qx-terminal-screen',
  template: '',
  styleUrl: './terminal-screen.css',
  // The screen's elements are drawn by the terminal.
  encapsulation: ViewEncapsulation.None,
})
export class TerminalScreenComponent implements ScreenTarget {
  readonly tabId = input.required<number>();
  readonly active = input(false);

  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly sessions = inject(TerminalSessions);
  private readonly screens = inject(TerminalScreens);
  private readonly theme = inject(ThemeService);

  /** Addresses that a program writes, plain or behind another text. */
  private readonly links = {
    activate: (_event: MouseEvent, address: string) => {
      // Who selects a part of an address doesn't want to go there.
      if (!this.terminal.hasSelection()) open(address, '_blank', 'noopener');
    },
    hover: (_event: MouseEvent, address: string) => void (this.host.title = address),
    leave: () => this.host.removeAttribute('title'),
  };

  private readonly terminal = new Terminal({
    cursorBlink: true,
    scrollback: 5000,
    fontFamily: '"Cascadia Code", "Fira Code", Consolas, "Courier New", monospace',
    // The colours that programs choose were made for one background.
    minimumContrastRatio: 4.5,
    // Asked for by the addon that knows how wide a character is.
    allowProposedApi: true,
    linkHandler: this.links,
  });
  private readonly fitting = new FitAddon();
  private readonly queue = new OutputQueue((text, done) => this.terminal.write(text, done));

  constructor() {
    const owner = inject(DestroyRef);
    effect(() => {
      this.theme.theme();
      this.theme.themeMode();
      this.terminal.options.theme = themeColors();
      this.terminal.options.fontSize = (FONT_SIZE * fontPixels[this.theme.fontSize()]) / 16;
      this.fit();
    });
    effect(() => {
      if (this.active()) setTimeout(() => this.focus());
    });
    afterNextRender(() => {
      this.open(owner);
      this.screens.attach(this.tabId(), this);
    });
    owner.onDestroy(() => this.terminal.dispose());
  }

  get columns(): number {
    return this.terminal.cols;
  }

  get rows(): number {
    return this.terminal.rows;
  }

  write(data: string): void {
    this.queue.write(data);
  }

  clear(): void {
    this.terminal.clear();
  }

  /** Hidden, it keeps the size that it had. */
  fit(): void {
    if (this.host.clientWidth > 0 && this.host.clientHeight > 0) this.fitting.fit();
  }

  focus(): void {
    this.fit();
    if (this.active()) this.terminal.focus();
  }

  /** Copies and pastes with the usual keys. Without a selection, Ctrl+C interrupts the program. */
  private isForShell(event: KeyboardEvent): boolean {
    const key = keyOf(event);
    if (event.type !== 'keydown' || !event.ctrlKey || event.altKey) return true;
    if (key === 'v') return false;
    if (key !== 'c' || !this.terminal.hasSelection()) return true;
    // The browser copies for the plain key alone, once this is over.
    if (event.shiftKey) void copyToClipboard(this.terminal.getSelection());
    setTimeout(() => this.terminal.clearSelection());
    return false;
  }

  private open(owner: DestroyRef): void {
    this.terminal.loadAddon(this.fitting);
    this.terminal.loadAddon(new UnicodeGraphemesAddon());
    this.terminal.loadAddon(new WebLinksAddon(this.links.activate, this.links));
    this.terminal.open(this.host);
    this.terminal.attachCustomKeyEventHandler((event) => this.isForShell(event));
    this.terminal.onData((text) => this.sessions.type(this.tabId(), text));
    this.terminal.onResize(({ cols, rows }) => this.sessions.resize(this.tabId(), cols, rows));
    this.fit();
    // Tells also of a size that is the same as before: the shell may have another.
    this.sessions.resize(this.tabId(), this.columns, this.rows);

    let frame = 0;
    const observer = new ResizeObserver(() => {
      cancelAnimationFrame(frame);
      frame = requestAnimationFrame(() => this.fit());
    });
    observer.observe(this.host);
    owner.onDestroy(() => {
      observer.disconnect();
      cancelAnimationFrame(frame);
    });
  }
}

function themeColors(): ITheme {
  const style = getComputedStyle(document.body);
  const color = (name: string, fallback: string) =>
    style.getPropertyValue(`--qx-${name}`).trim() || fallback;
  const accent = color('accent', '#14b8a6');
  return {
    background: color('bg-elevated', '#0b0f14'),
    foreground: color('text', '#e6edf3'),
    cursor: accent,
    cursorAccent: color('bg-elevated', '#0b0f14'),
    selectionBackground: `${accent}55`,
  };
}
