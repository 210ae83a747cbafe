import type { CommandChannel } from '#shared/channels';

/**
 * Everything that the main process asks of the desktop. One host fills it for the whole process;
 * tests install a fake. A member marked optional is a facility that some systems lack: callers go
 * on without it.
 */
export interface Desktop {
  readonly app: DesktopApp;
  readonly windows: DesktopWindows;
  readonly commands: CommandPort;
  readonly pages: PageRules;
  readonly dialogs: Dialogs;
  readonly system: DesktopSystem;
  readonly secureStorage: SecureStorage;
  readonly network: DesktopNetwork;
  readonly menuBar?: MenuBar;
  readonly applicationMenu?: ApplicationMenu;
  readonly globalShortcuts?: GlobalShortcuts;
}

/** Subscribes a listener and returns the function that removes it again. */
export type Subscribe<Event = void> = (listener: (event: Event) => void) => () => void;

/** Something that is about to happen and that a listener may refuse. */
export interface Refusable {
  refuse(): void;
}

/** Somebody has started the application again. */
export interface SecondLaunch extends Refusable {
  readonly args: readonly string[];
  readonly folder: string;
}

export interface DesktopApp {
  /** True when the built application runs, false when its sources do, as in a test. */
  readonly packaged: boolean;
  /** The application's own program file. Not every system can start it by itself. */
  readonly executable: string;
  /** The folder of the application's own files. */
  readonly folder: string;
  readonly folders: AppFolders;
  setIdentity(name: string, id: string): void;
  /** Moves the folder of all user data; works only before anything has read it. */
  setUserDataFolder(path: string): void;

  /** Resolves when windows can be opened; rejects with a sentence for the user when they never can. */
  ready(): Promise<void>;
  /**
   * Resolves when the window that was just shown comes up by itself, so that this process can be busy
   * with other things.
   */
  windowUnderWay(): Promise<void>;
  /**
   * Takes the single-instance lock. A later launch answers false and hands its arguments and
   * folder to the instance that holds the lock. If that refuses, because it is ending, the launch
   * waits for the lock.
   */
  requestSingleInstance(): Promise<boolean>;
  readonly onSecondInstance: Subscribe<SecondLaunch>;
  /** The system asks to open an address of the application's own scheme, or a file or folder. */
  readonly onOpenAddress: Subscribe<string>;
  readonly onOpenPath: Subscribe<string>;
  readonly onActivate: Subscribe;
  readonly onAllWindowsClosed: Subscribe;
  /** The system shuts down or the user logs off. */
  readonly onPowerOff: Subscribe;

  /** Asks to end: `onBeforeQuit` may refuse, otherwise all windows close and the process ends. */
  quit(): void;
  readonly onBeforeQuit: Subscribe<Refusable>;
  readonly onWillQuit: Subscribe;
  /** Ends at once, without asking anyone. */
  exit(code: number): void;
  /** Starts the application again once this process has ended. */
  relaunch(): void;
  /** Brings the application to the front where the system has such a notion. */
  bringToFront(): void;
}

export interface AppFolders {
  readonly userData: string;
  readonly home: string;
  readonly documents: string;
  readonly temporary: string;
  readonly resources: string;
}

export interface DesktopWindows {
  /** Creates a hidden window. It opens its page at `load`. */
  create(options: WindowOptions): DesktopWindow;
  /** All windows that have not closed. */
  all(): readonly DesktopWindow[];
  focused(): DesktopWindow | undefined;
  /** The usable size of the display that the user is at, when it is known. */
  workArea(): { width: number; height: number } | undefined;
  /** The user has come to a window of the application. */
  readonly onFocus: Subscribe;
}

export interface WindowOptions {
  readonly width: number;
  readonly height: number;
  readonly minWidth?: number;
  readonly minHeight?: number;
  readonly title: string;
  /** Shown until the page has drawn, and as the colour of the title bar where that can be set. */
  readonly background: string;
  readonly icon?: string;
  /** Gives the page the `orvane` object, and with it the command channel. */
  readonly bridge: boolean;
  /** The card that stands where the main window will come. The first window opens with it. */
  readonly splash?: boolean;
}

export interface DesktopWindow {
  /** Unique for the life of the process. */
  readonly id: number;
  readonly closed: boolean;
  readonly visible: boolean;
  readonly minimized: boolean;
  readonly maximized: boolean;
  /** Of the page that is open, or was last. */
  readonly address: string;

  /** Goes to an address: a page of the application ("/?theme=…#/tasks"), or a development server's. */
  load(address: string): void;
  reload(options?: { ignoreCache?: boolean }): void;
  show(options?: { focus?: boolean }): void;
  hide(): void;
  focus(): void;
  minimize(): void;
  maximize(): void;
  /** Back from minimised or maximised. */
  restore(): void;
  /** Asks to close: `onClosing` may refuse. */
  close(): void;
  setTitle(title: string): void;
  setIcon(dataUrl: string): void;
  setTitleBarColor(color: string): void;

  /** Sends one message to the page. Throws when the window has closed. */
  send(channel: string, message: unknown): void;
  /** How many characters of messages the page has not taken yet. */
  readonly backlog: number;
  /** Runs a script in the page and returns its JSON value. */
  run<Result>(script: string): Promise<Result>;
  /** A picture of the whole page as PNG. */
  capture(): Promise<Uint8Array>;
  /**
   * Pictures of parts of the page as PNG, drawn as if the window had that size: the page must not be
   * larger. What follows the size of the window keeps still between them.
   */
  captureParts(
    size: { readonly width: number; readonly height: number },
    parts: readonly PagePart[],
  ): Promise<Uint8Array[]>;

  /** The first page has loaded and can be shown without a flash. */
  readonly onReadyToShow: Subscribe;
  readonly onLoaded: Subscribe;
  readonly onLoadFailed: Subscribe<{ code: number; description: string; url: string }>;
  readonly onClosing: Subscribe<Refusable>;
  readonly onClosed: Subscribe;
  readonly onCrashed: Subscribe<{ reason: string }>;
  readonly onUnresponsive: Subscribe;
  readonly onResponsive: Subscribe;
  readonly onConsole: Subscribe<ConsoleLine>;
}

/** In CSS pixels, from the top left corner of the page. */
export interface PagePart {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
  /** How much larger than on the screen it is drawn. */
  readonly scale: number;
}

export interface ConsoleLine {
  readonly level: 'debug' | 'info' | 'warning' | 'error';
  readonly message: string;
  readonly source: string;
  readonly line: number;
}

/** Who sent a command: known from the window's own connection, never from what a message says. */
export interface CommandSender {
  readonly window: DesktopWindow;
  /** The address of the page that sent it, or undefined once the page has gone. */
  readonly url: string | undefined;
  /** Fires when the page no longer waits for the answer: it gave the command up, or has gone. */
  readonly signal: AbortSignal;
}

/** Carries commands from windows to the main process and their answers back. */
export interface CommandPort {
  handle(
    channel: CommandChannel,
    handler: (payload: unknown, sender: CommandSender) => Promise<unknown>,
  ): void;
  remove(channel: CommandChannel): void;
}

/** What pages may load, open and use. */
export interface PageRules {
  /** The origin that every page of the application lives at, the same at every start. */
  readonly origin: string;
  /** Rewrites the headers of each response that a window receives from this process. */
  setResponseHeaders(rewrite: (url: string, headers: Headers) => void): void;
  /** The only devices that pages of the application may use. Everything else is refused. */
  allow(devices: readonly 'microphone'[]): void;
  /** Decides whether a page may go to an address. Refused addresses go to `onExternalLink`. */
  setNavigationRule(allowed: (url: string) => boolean): void;
  /** A page wanted to open, or go to, an address outside the application. */
  readonly onExternalLink: Subscribe<string>;
  /**
   * Answers all requests for one of the application's internal schemes, such as
   * "orvane-canvas://…". Each scheme has an origin of its own.
   */
  serveScheme(scheme: string, respond: (request: SchemeRequest) => Promise<Response>): () => void;
}

export interface SchemeRequest {
  /** The address in its own scheme, as callers write it. */
  readonly url: string;
  readonly headers: Headers;
  readonly signal: AbortSignal;
}

export interface FileFilter {
  readonly name: string;
  /** Endings without a dot; "*" stands for every file. */
  readonly extensions: readonly string[];
}

export interface OpenDialogOptions {
  readonly title?: string;
  readonly buttonLabel?: string;
  readonly startFolder?: string;
  readonly filters?: readonly FileFilter[];
  readonly choose: 'files' | 'folder';
  readonly several?: boolean;
  readonly newFolder?: boolean;
}

export interface SaveDialogOptions {
  readonly title?: string;
  readonly buttonLabel?: string;
  /** Folder and name to begin with. */
  readonly proposedPath?: string;
  readonly filters?: readonly FileFilter[];
}

export interface MessageBoxOptions {
  readonly kind?: 'info' | 'question' | 'warning' | 'error';
  readonly title: string;
  readonly message: string;
  readonly detail?: string;
  readonly buttons: readonly string[];
  /** Positions in `buttons`: what Enter and Escape answer. */
  readonly defaultButton?: number;
  readonly cancelButton?: number;
  readonly checkbox?: string;
}

export interface Dialogs {
  /** The chosen paths; empty when the user cancelled. */
  open(options: OpenDialogOptions, parent?: DesktopWindow): Promise<string[]>;
  save(options: SaveDialogOptions, parent?: DesktopWindow): Promise<string | undefined>;
  message(
    options: MessageBoxOptions,
    parent?: DesktopWindow,
  ): Promise<{ button: number; checked: boolean }>;
  /**
   * Tells the user of a failure, also when no window can open: then the message comes from the system
   * and stays when this process ends. Otherwise resolves when the user has closed it.
   */
  alert(message: string, detail: string): Promise<void>;
}

export interface ImageFormat {
  readonly type: 'image/png' | 'image/jpeg';
  /** Of a JPEG, from 0 to 1. */
  readonly quality?: number;
  /** In pixels. */
  readonly maxWidth: number;
  readonly maxHeight: number;
}

export interface DrawnImage {
  readonly data: Uint8Array;
  /** In pixels. */
  readonly width: number;
  readonly height: number;
}

export interface DesktopNotification {
  readonly title: string;
  readonly body: string;
  /** A PNG image as data URL. */
  readonly icon?: string;
}

export interface DesktopSystem {
  /** Each opens in the program that the system has for it, and rejects when there is none. */
  openAddress(url: string): Promise<void>;
  openPath(path: string): Promise<void>;
  revealFile(path: string): Promise<void>;
  moveToTrash(path: string): Promise<void>;
  /** Programs that show a look take the HTML, and all others the text. */
  writeClipboard(text: string, html?: string): Promise<void>;
  /** Resolves when the notification is shown, and rejects where the system shows none. */
  notify(notification: DesktopNotification): Promise<void>;
  /** Whether the system prefers dark colours. */
  readonly prefersDark: boolean;
  readonly onThemeChange: Subscribe;
  /** A picture of the primary screen as PNG. */
  captureScreen(): Promise<Uint8Array>;
  /** Writes an image in another format, scaled down where it is larger than that allows. */
  redrawImage(image: Uint8Array, format: ImageFormat): Promise<DrawnImage>;
  /** Prints a document, given as HTML that may not run scripts, to PDF. */
  printToPdf(html: string, options?: { landscape?: boolean }): Promise<Uint8Array>;
}

/** Encrypts with a random key that the system's keyring holds. */
export interface SecureStorage {
  /** Resolves when the keyring has answered, for which the user may have to type a password. */
  ready(): Promise<void>;
  available(): boolean;
  encrypt(text: string): Uint8Array;
  decrypt(data: Uint8Array): string;
}

export interface DesktopNetwork {
  /** The proxy for an address, or undefined for a direct connection. Answers within 3 s. */
  proxyFor(url: string): Promise<string | undefined>;
}

export interface MenuItem {
  readonly label?: string;
  readonly separator?: boolean;
  readonly disabled?: boolean;
  readonly accelerator?: string;
  /** A standard entry or menu of the system, in place of a label and an action. */
  readonly role?:
    'application' | 'file' | 'edit' | 'window' | 'toggleDeveloperTools' | 'toggleFullScreen';
  readonly items?: readonly MenuItem[];
  readonly run?: () => void;
}

/** The application's item in the system's menu bar. */
export interface MenuBar {
  install(options: {
    /** A monochrome picture that the system tints; none gives an empty item. */
    icon: string | undefined;
    tooltip: string;
    items: readonly MenuItem[];
    onClick: () => void;
  }): void;
  remove(): void;
}

export interface ApplicationMenu {
  /** Installs the menu, or removes it when there are no entries. */
  set(items: readonly MenuItem[]): void;
}

export interface GlobalShortcuts {
  /** Resolves to false when another program holds the keys. */
  register(keys: string, run: () => void): Promise<boolean>;
  unregisterAll(): void;
}

let installed: Desktop | undefined;

/** Makes a host the desktop of this process. The entry file does it once; tests install a fake. */
export function installDesktop(host: Desktop | undefined): void {
  installed = host;
}

/** The desktop of this process, or undefined outside the application (a script, a worker). */
export function desktopIfAny(): Desktop | undefined {
  return installed;
}

export function desktop(): Desktop {
  if (!installed) throw new Error('This process runs without a desktop.');
  return installed;
}
