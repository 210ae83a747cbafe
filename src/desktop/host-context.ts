import type { DesktopWindow, Subscribe } from './desktop';

/** What the host lends to the dialogs and system services that it draws or runs in its browser. */
export interface HostContext {
  /** Opens a window with a page of the host's own, in front of its parent. */
  openPanel(options: PanelOptions): Promise<Panel>;
  /**
   * Runs a script in a page that nobody sees, as if the user had just clicked there, and returns
   * its JSON value. The page has a secure origin of its own, so web interfaces work in it.
   */
  runHidden<Result>(script: string): Promise<Result>;
  /** Prints a document that may not run scripts to PDF. */
  print(html: string, options?: { landscape?: boolean }): Promise<Uint8Array>;
  /** Whether the system prefers dark colours. */
  readonly prefersDark: boolean;
  readonly onThemeChange: Subscribe;
}

export interface PanelOptions {
  readonly title: string;
  readonly width: number;
  readonly height: number;
  /** A whole document. Its inline scripts and styles run; it can load nothing from outside. */
  readonly html: string;
  /** The panel stays in front of this window and closes with it. */
  readonly parent?: DesktopWindow;
}

/**
 * A window that the host draws itself. Its page finds one global object, `panel`:
 * `panel.send(message)` reaches `onMessage` here, and `panel.onMessage = (message) => …` receives
 * what `send` passes. Messages are JSON values, and those sent early wait for their receiver.
 */
export interface Panel {
  send(message: unknown): void;
  readonly onMessage: Subscribe<unknown>;
  readonly onClosed: Subscribe;
  focus(): void;
  close(): void;
}
