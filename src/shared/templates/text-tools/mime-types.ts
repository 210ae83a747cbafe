/**
 * Finds the MIME type for a file extension in a fixed table. Both lookups reduce their text to an
 * extension first; one gives the bare type or undefined, the other a sentence to show. Keys must
 * be lower case and without a dot, because that is the form the text is brought into. Being a Map,
 * the table finds nothing for names such as "constructor", which a plain object would inherit.
 */
const MIME_TABLE = new Map(
  Object.entries({
    html: 'text/html',
    htm: 'text/html',
    css: 'text/css',
    js: 'text/javascript',
    mjs: 'text/javascript',
    txt: 'text/plain',
    csv: 'text/csv',
    md: 'text/markdown',
    json: 'application/json',
    xml: 'application/xml',
    pdf: 'application/pdf',
    doc: 'application/msword',
    docx: 'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
    xls: 'application/vnd.ms-excel',
    xlsx: 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
    ppt: 'application/vnd.ms-powerpoint',
    pptx: 'application/vnd.openxmlformats-officedocument.presentationml.presentation',
    zip: 'application/zip',
    tar: 'application/x-tar',
    gz: 'application/gzip',
    '7z': 'application/x-7z-compressed',
    rar: 'application/vnd.rar',
    wasm: 'application/wasm',
    bin: 'application/octet-stream',
    exe: 'application/x-msdownload',
    apk: 'application/vnd.android.package-archive',
    yaml: 'application/x-yaml',
    yml: 'application/x-yaml',
    sql: 'application/sql',
    sh: 'application/x-sh',
    epub: 'application/epub+zip',
    rtf: 'application/rtf',
    png: 'image/png',
    jpg: 'image/jpeg',
    jpeg: 'image/jpeg',
    gif: 'image/gif',
    svg: 'image/svg+xml',
    webp: 'image/webp',
    ico: 'image/x-icon',
    bmp: 'image/bmp',
    tiff: 'image/tiff',
    avif: 'image/avif',
    mp3: 'audio/mpeg',
    wav: 'audio/wav',
    ogg: 'audio/ogg',
    m4a: 'audio/mp4',
    flac: 'audio/flac',
    mp4: 'video/mp4',
    webm: 'video/webm',
    mov: 'video/quicktime',
    avi: 'video/x-msvideo',
    mkv: 'video/x-matroska',
    ttf: 'font/ttf',
    otf: 'font/otf',
    woff: 'font/woff',
    woff2: 'font/woff2',
  }),
);

/** By an extension or a whole file name. */
export const mimeTypeOf = (name: string): string | undefined => MIME_TABLE.get(extensionOf(name));

/**
 * Takes what follows the last dot: "a.tar.gz" gives "gz" and ".PNG" gives "png". Without a dot the
 * whole text is the extension, and a dot at the end leaves an empty one, which the table does not
 * have.
 */
const extensionOf = (name: string) => name.trim().toLowerCase().split('.').at(-1) ?? '';

/** Takes an extension or a whole file name. */
export function lookupMimeType(text: string): string {
  // Kept apart from the lookup because both answers show it: "Photo.JPG" gives "jpg → image/jpeg".
  const extension = extensionOf(text);
  const type = MIME_TABLE.get(extension);
  return type
    ? `${extension} → ${type}`
    : `Unknown extension "${extension}". No mapping found in this reference table.`;
}
