import type { AttachmentKind } from '#shared/records/attachment';

interface NamedFile {
  readonly name: string;
  /** Its MIME type, or the empty text. */
  readonly type: string;
}

const TEXT_NAME = /\.(txt|md|json|csv|xml|html|css|scss|ts|tsx|js|jsx|py|yml|yaml|log|env)$/i;

/** The first rule that applies gives the kind. */
const KIND_RULES: readonly [AttachmentKind, (file: NamedFile) => boolean][] = [
  ['image', ({ type }) => type.startsWith('image/')],
  ['pdf', ({ name, type }) => type === 'application/pdf' || /\.pdf$/i.test(name)],
  // The old spreadsheet format can't be read as a spreadsheet.
  ['file', ({ name }) => /\.xls$/i.test(name)],
  ['text', ({ name, type }) => type === 'text/csv' || /\.csv$/i.test(name)],
  ['spreadsheet', ({ name, type }) => /spreadsheet|excel|csv/i.test(type) || /\.xlsx$/i.test(name)],
  ['document', ({ name, type }) => /word|document/i.test(type) || /\.(docx?|rtf)$/i.test(name)],
  ['text', isTextLikeFile],
];

const FALLBACK_TYPES: readonly [ending: string, mimeType: string][] = [
  ['.pdf', 'application/pdf'],
  ['.csv', 'text/csv'],
  ['.xlsx', 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet'],
  ['.docx', 'application/vnd.openxmlformats-officedocument.wordprocessingml.document'],
];

export function attachmentKindOf(file: NamedFile): AttachmentKind {
  return KIND_RULES.find(([, applies]) => applies(file))?.[0] ?? 'file';
}

/** Whether the file's content goes along as text. */
export function isTextLikeFile({ name, type }: NamedFile): boolean {
  return type.startsWith('text/') || TEXT_NAME.test(name);
}

/** For a file that brings no type. */
export function fallbackMimeType(name: string): string {
  const known = FALLBACK_TYPES.find(([ending]) => name.toLowerCase().endsWith(ending));
  return known?.[1] ?? 'application/octet-stream';
}
