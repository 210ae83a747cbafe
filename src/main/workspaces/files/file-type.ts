/*
 * Tells the kind, MIME type and text encoding of a file from a sample of its first bytes and its
 * name. The checks run from the surest to the weakest: a byte order mark, a known signature, bytes
 * that read as text, and last the extension. Among texts, the extension and a search for an SVG
 * tag settle the finer type. The tables are constant and no state is kept, so the answer depends
 * on the two arguments alone.
 */
import { decodeText, detectText, findByteOrderMark, type TextEncoding } from '#node/text-encoding';
import type { WorkspaceFileView } from '#shared/records/workspace';

type Kind = WorkspaceFileView['kind'];

export interface FileType {
  readonly kind: Kind;
  readonly mime: string;
  /** Null unless the file is text. */
  readonly encoding: TextEncoding | null;
}

/** How files of a kind begin. Each character stands for the byte of its code, "?" for any byte. */
type Signature = string | ((sample: Uint8Array) => boolean);

/**
 * The first row with a matching signature wins, and any one signature of a row is enough. WebP,
 * WAVE and AVI all begin with "RIFF", so their patterns skip four bytes and compare the name after
 * them. The MPEG function looks for eleven set bits, 0xFF and then at least 0xE0; its default of 0
 * makes a sample of one byte fail.
 */
const MAGIC_RULES: readonly (readonly [Kind, mime: string, ...Signature[]])[] = [
  ['image', 'image/png', '\x89PNG'],
  ['image', 'image/jpeg', '\xff\xd8\xff'],
  ['image', 'image/gif', 'GIF8'],
  ['image', 'image/webp', 'RIFF????WEBP'],
  ['image', 'image/bmp', 'BM'],
  ['image', 'image/x-icon', '\0\0\x01\0'],
  ['image', 'image/tiff', 'II*\0', 'MM\0*'],
  ['image', 'image/avif', ...brands('avif', 'avis')],
  ['image', 'image/heic', ...brands('heic', 'heix', 'mif1')],
  ['pdf', 'application/pdf', '%PDF'],
  ['audio', 'audio/mpeg', 'ID3', ([first, second = 0]) => first === 0xff && second >= 0xe0],
  ['audio', 'audio/wav', 'RIFF????WAVE'],
  ['audio', 'audio/ogg', 'OggS'],
  ['audio', 'audio/flac', 'fLaC'],
  ['audio', 'audio/mp4', ...brands('M4A ', 'M4B ')],
  ['video', 'video/mp4', ...brands('isom', 'iso2', 'mp41', 'mp42', 'avc1', 'dash', 'M4V ')],
  ['video', 'video/quicktime', ...brands('qt  ')],
  ['video', 'video/webm', '\x1aE\xdf\xa3'],
  ['video', 'video/x-msvideo', 'RIFF????AVI '],
  ['binary', 'application/zip', 'PK\x03\x04', 'PK\x05\x06'],
  ['binary', 'application/gzip', '\x1f\x8b'],
  ['binary', 'application/x-7z-compressed', '7z\xbc\xaf'],
  ['binary', 'application/x-rar-compressed', 'Rar!'],
  ['binary', 'application/x-msdownload', 'MZ'],
  ['binary', 'application/x-elf', '\x7fELF'],
  ['binary', 'application/x-sqlite3', 'SQLite format 3'],
  ['binary', 'application/wasm', '\0asm'],
  ['binary', 'application/java-vm', '\xca\xfe\xba\xbe'],
  ['binary', 'font/woff2', 'wOF2'],
  ['binary', 'font/woff', 'wOFF'],
  ['binary', 'font/ttf', '\0\x01\0\0\0'],
  ['binary', 'font/otf', 'OTTO'],
];

/** Kinds of binary files by their extensions, for those that begin like nothing known. */
const MEDIA_TYPES: readonly (readonly [Kind, mime: string, extensions: string])[] = [
  ['image', 'image/png', 'png'],
  ['image', 'image/jpeg', 'jpg jpeg'],
  ['image', 'image/gif', 'gif'],
  ['image', 'image/webp', 'webp'],
  ['image', 'image/bmp', 'bmp'],
  ['image', 'image/x-icon', 'ico'],
  ['image', 'image/tiff', 'tif tiff'],
  ['image', 'image/avif', 'avif'],
  ['image', 'image/heic', 'heic'],
  ['audio', 'audio/mpeg', 'mp3'],
  ['audio', 'audio/wav', 'wav'],
  ['audio', 'audio/ogg', 'ogg oga opus'],
  ['audio', 'audio/flac', 'flac'],
  ['audio', 'audio/mp4', 'm4a'],
  ['audio', 'audio/aac', 'aac'],
  ['video', 'video/mp4', 'mp4 m4v'],
  ['video', 'video/webm', 'webm'],
  ['video', 'video/quicktime', 'mov'],
  ['video', 'video/x-msvideo', 'avi'],
  ['video', 'video/x-matroska', 'mkv'],
  ['video', 'video/ogg', 'ogv'],
];

/**
 * Being listed here also keeps a text from being taken for a drawing: an "xml" file with an SVG
 * tag stays application/xml.
 */
const TEXT_TYPES: readonly (readonly [mime: string, extensions: string])[] = [
  ['application/json', 'json'],
  ['application/xml', 'xml'],
  ['text/html', 'html htm'],
  ['text/css', 'css'],
  ['text/javascript', 'js mjs'],
  ['text/typescript', 'ts'],
  ['application/yaml', 'yml yaml'],
  ['text/csv', 'csv'],
];

/** Further extensions of texts. A drawing in them is a part of the text. */
const SOURCES =
  'txt tsx jsx cjs mts cts vue svelte astro mdx scss sass less py rb php go rs java kt cs swift c h cpp hpp sh sql toml ini erb ejs hbs twig njk liquid pug cshtml razor jsp';

const MARKDOWN = { kind: 'markdown', mime: 'text/markdown' } as const;
/**
 * Names in such lists are lower case with one space between them, as `holds` splits at each space
 * and compares exactly.
 */
const MARKDOWN_NAMES = 'md markdown mdown mkd';
const SVG = { kind: 'svg', mime: 'image/svg+xml' } as const;
/**
 * A tag that starts after these bytes is not found, and the file then counts as plain text. In
 * UTF-16 they make 512 characters at most.
 */
const SVG_SAMPLE_BYTES = 1024;

/**
 * What a file is, by its first bytes. The name's extension decides only what they leave open, so a
 * picture named "notes.txt" is a picture.
 */
export function detectFileType(relPath: string, sample: Uint8Array): FileType {
  // Takes what follows the last dot, so "a.b/song.MP3" gives "mp3". A name without a dot gives an
  // empty string, which is in none of the lists.
  const extension = /\.([^.]*)$/.exec(relPath)?.[1]?.toLowerCase() ?? '';
  const isMarkdown = holds(MARKDOWN_NAMES, extension);

  // The mark has to be looked for before the signatures: that of little-endian UTF-16, FF FE,
  // would also pass as the start of MPEG audio.
  const marked = findByteOrderMark(sample)?.encoding;
  if (marked) {
    if (isMarkdown) return { ...MARKDOWN, encoding: marked };
    return { ...textType(extension, sample, marked), encoding: marked };
  }

  // Signatures that are short words count only if the sample does not read as text.
  // "BMW;320d;2019" matches "BM" but is text, so no rule applies and it goes on to the text types.
  const rule = MAGIC_RULES.find(([, , ...signatures]) =>
    signatures.some(
      (signature) => matches(signature, sample) && !(isWord(signature) && detectText(sample)),
    ),
  );
  if (rule) return { kind: rule[0], mime: rule[1], encoding: null };

  // An empty sample counts as UTF-8 text, so an empty "notes.png" is text/plain and never gets to
  // the media types.
  const encoding = detectText(sample)?.encoding;
  if (encoding) {
    const type = textType(extension, sample, encoding);
    return { ...(isMarkdown && type.kind === 'text' ? MARKDOWN : type), encoding };
  }

  // Only bytes that are neither a known format nor text get here, so a wrong extension cannot turn
  // readable text into a picture.
  const [kind, mime] = MEDIA_TYPES.find(([, , extensions]) => holds(extensions, extension)) ?? [
    'binary',
    'application/octet-stream',
  ];
  return { kind, mime, encoding: null };
}

export function workspaceFileMime(relPath: string, sample: Uint8Array): string {
  return detectFileType(relPath, sample).mime;
}

function textType(extension: string, sample: Uint8Array, encoding: TextEncoding) {
  // The name is enough here, so an empty "logo.svg" is a drawing too.
  if (extension === 'svg') return SVG;
  const known = TEXT_TYPES.find(([, extensions]) => holds(extensions, extension));
  const isText = known ?? holds(`${MARKDOWN_NAMES} ${SOURCES}`, extension);
  // Only texts of unlisted extensions are searched, such as a file named "logo". Decoding comes
  // first because in UTF-16 a zero byte follows or precedes each letter of the tag.
  if (!isText && looksLikeSvg(decodeText(sample.subarray(0, SVG_SAMPLE_BYTES), encoding))) {
    return SVG;
  }
  return { kind: 'text', mime: known?.[0] ?? 'text/plain' } as const;
}

/** A page may hold drawings: it is no drawing itself. */
function looksLikeSvg(text: string): boolean {
  // The character after "svg" must be a space, a line break or ">", so longer tag names that begin
  // alike do not count.
  return /<svg[\s>]/i.test(text) && !/<(?:html|!doctype\s+html)[\s>]/i.test(text);
}

/** A table can begin with "BMW", and a text with "ID3". */
const isWord = (signature: Signature): boolean =>
  typeof signature === 'string' && /^[A-Z0-9]{2,3}$/.test(signature);

function matches(signature: Signature, sample: Uint8Array): boolean {
  if (typeof signature === 'function') return signature(sample);
  // A sample shorter than the signature never matches. Signatures hold no character above 0xFF, so
  // the index of a character is also that of its byte.
  return (
    signature.length <= sample.length &&
    [...signature].every((byte, index) => byte === '?' || byte.charCodeAt(0) === sample[index])
  );
}

/** How media containers of these brands begin. */
function brands(...names: string[]): string[] {
  // The four skipped bytes are the size of the container's first box. The brand fills bytes 8 to
  // 11, which is why shorter ones such as "qt  " are padded with spaces.
  return names.map((name) => `????ftyp${name}`);
}

function holds(extensions: string, extension: string): boolean {
  // Compares whole names: searching the string itself would find "c" within "cts".
  return extensions.split(' ').includes(extension);
}
