import { htmlToPlainText } from '#shared/templates/rich-text';
import { toHtmlDocument } from '#shared/text/html-document';

export interface EmailContent {
  readonly text: string;
  readonly html?: string;
}

/** The parts of an e-mail: every reader can show the text, most show the page instead. */
export function buildEmailContent(body: string, format: string): EmailContent {
  if (format === 'markdown') {
    const html = toHtmlDocument({ content: body, sourceFormat: 'markdown' });
    return { text: htmlToPlainText(html), html };
  }
  if (format === 'html') {
    const isPage = /<html[\s>]/i.test(body);
    const html = isPage ? body : toHtmlDocument({ content: body, sourceFormat: 'html' });
    return { text: htmlToPlainText(body), html };
  }
  return { text: body };
}
