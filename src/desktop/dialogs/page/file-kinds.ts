/*
 * Turns the data of a folder entry into what its row shows: a symbol found by the ending of its
 * name, a short size and a date. The table of endings and the date formats are built once, when
 * the module loads.
 */
import {
  File,
  FileArchive,
  FileCode,
  FileImage,
  FileMusic,
  FileText,
  FileVideoCamera,
  Folder,
} from 'lucide-static';

import type { FolderEntry } from '../dialog-messages';

/**
 * Endings are in lower case, without a dot and parted by single spaces, as the lookup below
 * expects.
 */
const KINDS: readonly { symbol: string; endings: string }[] = [
  { symbol: FileImage, endings: 'png jpg jpeg gif webp svg bmp ico heic avif tif tiff' },
  { symbol: FileVideoCamera, endings: 'mp4 mov webm mkv avi m4v' },
  { symbol: FileMusic, endings: 'mp3 wav flac ogg m4a aac opus' },
  { symbol: FileArchive, endings: 'zip tar gz tgz bz2 xz 7z rar zst' },
  { symbol: FileText, endings: 'txt md markdown pdf doc docx odt rtf log' },
  {
    symbol: FileCode,
    endings:
      'js mjs ts tsx jsx json html css scss xml yml yaml toml py rb go rs java c h cpp sh sql',
  },
];

const symbols = new Map(
  KINDS.flatMap(({ symbol, endings }) => endings.split(' ').map((ending) => [ending, symbol])),
);

export function symbolOf({ name, isFolder }: FolderEntry): string {
  if (isFolder) return Folder;
  // "a.tar.GZ" is looked up as "gz". Without a dot, lastIndexOf gives -1 and the whole name is
  // looked up.
  return symbols.get(name.slice(name.lastIndexOf('.') + 1).toLowerCase()) ?? File;
}

const UNITS = ['bytes', 'kB', 'MB', 'GB', 'TB'];

export function sizeText(bytes: number): string {
  let unit = 0;
  let amount = bytes;
  // 1234567 is divided twice and shows as 1.2 MB; amounts beyond the last unit stay in TB.
  for (; amount >= 1000 && unit < UNITS.length - 1; unit++) amount /= 1000;
  return `${amount.toLocaleString(undefined, { maximumFractionDigits: amount < 10 && unit > 0 ? 1 : 0 })} ${UNITS[unit]}`;
}

const time = new Intl.DateTimeFormat(undefined, { timeStyle: 'short' });
const date = new Intl.DateTimeFormat(undefined, { dateStyle: 'medium' });

export function dateText(milliseconds: number): string {
  const day = new Date(milliseconds);
  const today = new Date();
  // Compares calendar days in local time, so late yesterday evening is not "Today".
  return day.toDateString() === today.toDateString()
    ? `Today, ${time.format(day)}`
    : date.format(day);
}
