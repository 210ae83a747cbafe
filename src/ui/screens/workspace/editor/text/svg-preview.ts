/** An SVG text as the address of a picture, and what is wrong with the text. */
export interface SvgPreview {
  readonly url: string;
  readonly error: string;
}

/** As a picture the drawing runs no scripts and loads nothing. */
export function svgPreview(text: string): SvgPreview {
  const url = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(text.toWellFormed())}`;
  return { url, error: findError(text) };
}

function findError(text: string): string {
  try {
    const found = new DOMParser().parseFromString(text, 'image/svg+xml');
    const error = found.querySelector('parsererror');
    if (!error) return '';
    // Around its sentence the browser puts headings for a page.
    const sentence = error.querySelector('div') ?? error;
    const [line = ''] = sentence.textContent.trim().split('\n');
    return line.trim() || 'The SVG source is not valid XML.';
  } catch {
    return 'The SVG source could not be parsed.';
  }
}
