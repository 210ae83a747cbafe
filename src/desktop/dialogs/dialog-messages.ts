import { z } from 'zod';

import type { FileFilter } from '../desktop';

/** Stands in the page of a dialog as `pageData`, so that the dialog is there at once. */
export interface PageData {
  /** Style properties of the parent window, by name. */
  readonly theme: Readonly<Record<string, string>>;
  readonly setup: DialogSetup;
}

export type DialogSetup = FileDialogSetup | MessageBoxSetup;

export interface FileDialogSetup {
  readonly kind: 'file';
  readonly purpose: 'files' | 'folder' | 'save';
  readonly several: boolean;
  readonly newFolder: boolean;
  readonly button: string;
  /** The name that a save dialog begins with. */
  readonly name: string;
  readonly filters: readonly FileFilter[];
  readonly places: readonly PlaceGroup[];
}

export interface MessageBoxSetup {
  readonly kind: 'message';
  readonly symbol: 'info' | 'question' | 'warning' | 'error';
  readonly message: string;
  readonly detail: string;
  readonly buttons: readonly string[];
  readonly defaultButton: number;
  readonly cancelButton: number;
  readonly checkbox: string;
}

export interface PlaceGroup {
  readonly label: string;
  readonly places: readonly Place[];
}

export interface Place {
  readonly symbol: PlaceSymbol;
  readonly label: string;
  readonly path: string;
}

export type PlaceSymbol =
  'home' | 'desktop' | 'documents' | 'downloads' | 'pictures' | 'folder' | 'disk';

export interface FolderEntry {
  readonly name: string;
  readonly isFolder: boolean;
  readonly bytes: number;
  /** Milliseconds since 1970. */
  readonly modified: number;
}

/** What the main side tells the page of a file dialog. */
export type ToFileDialog =
  /** Another folder is shown. Its entries follow in parts. */
  | { readonly folder: string; readonly trail: readonly Place[]; readonly select?: string }
  | { readonly entries: readonly FolderEntry[]; readonly complete: boolean }
  | { readonly problem: string }
  /** The file to save exists: the user must agree to lose it. */
  | { readonly replace: string };

const fromFileDialog = z.union([
  z.strictObject({ cancel: z.literal(true) }),
  /** A folder, by its full path or seen from the one that is shown. */
  z.strictObject({ show: z.string() }),
  /** What the user wrote as a path: a folder to show or a file to take. */
  z.strictObject({ typed: z.string() }),
  z.strictObject({ createFolder: z.string() }),
  z.strictObject({
    choose: z.array(z.string()),
    /** The position of the filter that is in force. */
    filter: z.number(),
    replace: z.boolean(),
  }),
]);
export type FromFileDialog = z.infer<typeof fromFileDialog>;

const fromMessageBox = z.strictObject({ button: z.number(), checked: z.boolean() });
export type FromMessageBox = z.infer<typeof fromMessageBox>;

export const readFromFileDialog = (message: unknown) => fromFileDialog.safeParse(message).data;
export const readFromMessageBox = (message: unknown) => fromMessageBox.safeParse(message).data;
