import { base64Decode, base64UrlEncode } from '#shared/templates/text-tools/encodings';
import { isDiagramObject } from '#shared/templates/values';
import { parseJson, plainText, recordOf } from '#shared/workflow/json-value';

/** Diagrams as Markdown images. A public service draws those that come as Mermaid source. */

const MERMAID_IMAGES = 'https://mermaid.ink/img/';

/** Takes a diagram of a form or Mermaid source. A diagram that the user left out is empty. */
export function diagramToMarkdown(value: unknown): string {
  let source = value;
  if (isDiagramObject(value)) {
    if (value.included === false) return '';
    const markdown = plainText(value.markdown).trim();
    const link = plainText(value.link).trim();
    if (markdown) return markdownToImage(markdown, link);
    if (link) return image(link);
    source = value.source;
  }
  const diagram = plainText(source).trim();
  return !diagram || diagram.startsWith('```') ? diagram : image(mermaidImageUrl(diagram));
}

/** Leaves an image and all other Markdown as it is, unless there is a link in its place. */
export function markdownToImage(markdown: string, fallbackLink = ''): string {
  if (/^!\[[^\]]*\]\([^)]*\)$/.test(markdown)) return markdown;
  if (/^https?:\/\//i.test(markdown)) return image(markdown);
  return fallbackLink ? image(fallbackLink) : markdown;
}

export const mermaidImageUrl = (source: string): string =>
  MERMAID_IMAGES + mermaidImageCode(source);

/** The source as addresses of the image service hold it. */
export const mermaidImageCode = (source: string): string =>
  base64UrlEncode(JSON.stringify({ code: source, mermaid: { theme: 'default' } }));

/** The source of a diagram that the image service would draw. Empty for any other address. */
export function mermaidImageSource(address: string): string {
  if (!address.startsWith(MERMAID_IMAGES)) return '';
  try {
    const code = base64Decode(address.slice(MERMAID_IMAGES.length));
    return plainText(recordOf(parseJson(code))['code']);
  } catch {
    return '';
  }
}

const image = (address: string) => `![Diagram](${address})`;
