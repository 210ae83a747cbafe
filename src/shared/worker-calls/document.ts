/** A text that becomes a document. */
export interface DocumentSource {
  readonly content: string;
  readonly sourceFormat: 'markdown' | 'html' | 'json' | 'text';
  readonly title?: string;
}

export interface PdfExtractResult {
  readonly text: string;
  /** The pages of the whole document, however many were read. */
  readonly pages: number;
  readonly info: Readonly<Record<string, unknown>> | null;
  /** Whether the text was read from pictures of the pages. Absent when nobody tried. */
  readonly ocrApplied?: boolean;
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

interface Generate {
  payload: { readonly input: DocumentSource };
  result: FromBytes;
}

/** The operations of the document worker, in two areas. */
export const PDF_OPS = {
  extract: 'pdf:extract',
  extractFromBase64: 'pdf:extractFromBase64',
  render: 'pdf:render',
} as const;
export const DOCUMENT_OPS = {
  extractDocx: 'document:extractDocx',
  extractDocxFromBase64: 'document:extractDocxFromBase64',
  extractXlsx: 'document:extractXlsx',
  extractXlsxFromBase64: 'document:extractXlsxFromBase64',
  extractPptx: 'document:extractPptx',
  generateDocx: 'document:generateDocx',
  generateXlsx: 'document:generateXlsx',
  generatePptx: 'document:generatePptx',
} as const;

/** What each operation of the document worker takes and gives. Limits may be left out. */
export interface DocumentCalls {
  'pdf:extract': { payload: FromFile & { readonly maxPages?: number }; result: PdfExtractResult };
  'pdf:extractFromBase64': {
    payload: FromBytes & { readonly maxPages?: number };
    result: PdfExtractResult;
  };
  /** Each page as a PNG image in Base64. */
  'pdf:render': {
    payload: FromBytes & { readonly maxPages?: number; readonly scale?: number };
    result: { readonly pageCount: number; readonly images: readonly string[] };
  };
  'document:extractDocx': { payload: FromFile; result: Text };
  'document:extractDocxFromBase64': { payload: FromBytes; result: Text };
  'document:extractXlsx': { payload: FromFile & { readonly maxSheets?: number }; result: Text };
  'document:extractXlsxFromBase64': {
    payload: FromBytes & { readonly maxSheets?: number };
    result: Text;
  };
  'document:extractPptx': { payload: FromFile & { readonly maxSlides?: number }; result: Text };
  'document:generateDocx': Generate;
  'document:generateXlsx': Generate;
  'document:generatePptx': Generate;
}
