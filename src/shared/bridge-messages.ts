/**
 * What passes between the main process and the script that it places in every page. Commands,
 * answers and events go through a socket that only this script knows; the rest goes through the
 * browser's DevTools protocol.
 */

/** The script finds this record as `pageSetup`. */
export interface PageSetup {
  readonly title: string;
  readonly look: PageLook;
  /** Only pages of this origin get an object that reaches the main process. */
  readonly origin: string;
  /** The address of the window's socket, for the `orvane` object. */
  readonly socket?: string;
  /** Gives the page the `panel` object. */
  readonly panel?: true;
}

export interface PageLook {
  /** In place of the title that the window began with. */
  readonly title?: string;
  /** The picture of the window, as a data URL; without one the page's own stays. */
  readonly icon?: string;
  readonly titleBarColor?: string;
}

export interface Command {
  readonly id: number;
  readonly channel: string;
  readonly payload?: unknown;
}

/** The page no longer waits for the answer to a command. */
export interface GivenUp {
  readonly givenUp: number;
}

export type ToMain = Command | GivenUp;

/** A message to the main process travels in one or more pieces. Each begins with the sign that tells whether it is the last. */
export const MORE_FOLLOWS = '+';
export const LAST_PIECE = '.';

/** The main process asks with it whether the page still answers; the page sends it back. */
export const HEARTBEAT = '?';

export type FromMain =
  | { readonly id: number; readonly value?: unknown }
  | { readonly id: number; readonly failure: string }
  | { readonly event: string; readonly value?: unknown };

/** The function that the browser gives the script, and that the script hides from the page. */
export const NOTICE_FUNCTION = 'tellOrvane';

/** Events of the page that bring a new look, or a message for the panel, as their `detail`. */
export const LOOK_EVENT = 'orvane-look';
export const PANEL_EVENT = 'orvane-panel';

/** A page keeps files under this name while the host finds out where they lie, which pages can't. */
export const FILES_IN_QUESTION = 'orvaneFiles';
/** Brings the answer, a `FilePlace`. */
export const FILE_PLACE_EVENT = 'orvane-file-place';

export interface FilePlace {
  /** The number of the file among those in question. */
  readonly file: number;
  /** Empty for a file that lies nowhere, such as a copied picture. */
  readonly path: string;
}

export interface Notice {
  /** An address that is not for this window. */
  readonly externalLink?: string;
  readonly state?: PageState;
  /** What a panel sends. */
  readonly message?: unknown;
  /** What the user chose in the menu of a text field. */
  readonly edit?: TextEdit;
  /** The number of a file whose path the page asks for. */
  readonly fileInQuestion?: number;
}

export type TextEdit = 'cut' | 'copy' | 'paste' | 'selectAll';

export interface PageState {
  readonly focused: boolean;
  readonly prefersDark: boolean;
  readonly workArea: WorkArea;
}

/** The part of the display that windows may cover. */
export interface WorkArea {
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
}
