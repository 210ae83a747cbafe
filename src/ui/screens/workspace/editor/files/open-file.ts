import type { WorkspaceFileView } from '#shared/records/workspace';

export type ViewMode = 'code' | 'split' | 'preview';

/** A file in a tab. */
export interface OpenFileRecord extends WorkspaceFileView {
  /** The text as it was last read or saved. The editor's own is `content`. */
  readonly original: string;
  readonly viewMode: ViewMode;
  /** The next file that is only looked at takes the place of this one. */
  readonly preview: boolean;
  /** The user chose the encoding. Otherwise the file tells it. */
  readonly chosenEncoding?: string;
}

export const TEXT_ENCODINGS = ['utf-8', 'utf-16le', 'utf-16be', 'latin1'];

export function toRecord(view: WorkspaceFileView): OpenFileRecord {
  // Saving gives each line the ending back that it has on disk.
  const content = view.content.replaceAll(/\r\n?/g, '\n');
  const viewMode = view.kind === 'svg' ? 'preview' : 'code';
  return { ...view, content, original: content, viewMode, preview: false };
}

export const isModified = ({ content, original }: OpenFileRecord): boolean => content !== original;

export const isTextLike = ({ kind }: OpenFileRecord): boolean =>
  ['text', 'markdown', 'svg'].includes(kind);

export const hasPreviewModes = ({ kind }: OpenFileRecord): boolean =>
  kind === 'markdown' || kind === 'svg';
