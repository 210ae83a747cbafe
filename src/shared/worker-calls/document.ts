/** A text that becomes a document. */
export interface DocumentSource {
  readonly content: string;
  readonly sourceFormat: 'markdown' | 'html' | 'json' | 'text';
  readonly title?: string;
}

/** A text as a picture that phones can read. */
export interface QrCode {
  readonly data: string;
  readonly format: 'png' | 'svg';
  /** In pixels. */
  readonly width: number;
  /** In squares of the code. */
  readonly margin: number;
  readonly darkColor: string;
  readonly lightColor: string;
}

export interface PdfExtractResult {
  readonly text: string;
  /** The pages of the whole document, however many were read. */
  readonly pages: number;
  readonly info: Readonly<Record<string, unknown>> | null;
  /** Whether the text was read from pictures of the pages. Absent when nobody tried. */
  readonly ocrApplied?: boolean;
  /** How many scanned pages nobody could read, or had the time for. Absent when there are none. */
  readonly unreadScans?: number;
}

interface FromFile {
  readonly filePath: string;
}

interface FromBytes {
  readonly dataBase64: string;
}

interface Text {
  readonly text: string;
}

/** Limits may be left out. */
interface Call<Payload, Result> {
  payload: Payload;
  result: Result;
}

export interface Generate {
  payload: { readonly input: DocumentSource };
  result: FromBytes;
}

/** A text as the page that shows it. */
export interface LayOut {
  payload: { readonly input: DocumentSource };
  result: { readonly html: string };
}

export type ExtractPdf = Call<FromFile & { readonly maxPages?: number }, PdfExtractResult>;
export type ExtractPdfFromBase64 = Call<
  FromBytes & { readonly maxPages?: number },
  PdfExtractResult
>;
/** Each page as an image in Base64: PNG, or JPEG where it holds photographs. */
export type RenderPdf = Call<
  FromBytes & { readonly maxPages?: number; readonly scale?: number },
  { readonly pageCount: number; readonly images: readonly string[] }
>;
export type ExtractDocx = Call<FromFile, Text>;
export type ExtractDocxFromBase64 = Call<FromBytes, Text>;
export type ExtractXlsx = Call<FromFile & { readonly maxSheets?: number }, Text>;
export type ExtractXlsxFromBase64 = Call<FromBytes & { readonly maxSheets?: number }, Text>;
export type ExtractPptx = Call<FromFile & { readonly maxSlides?: number }, Text>;
/** What people read on a page, with its headings as in Markdown. */
export type ReadPage = Call<{ readonly html: string }, Text>;
/** The markup of an SVG, or the data URL of a PNG. */
export type DrawQrCode = Call<QrCode, { readonly picture: string }>;
