/*
 * Tells for each template format how it is labelled, written and previewed, and supplies a first
 * text for it. What a format is written in can differ from what it is named after: Word and PDF
 * templates are written in Markdown and Excel ones as CSV. The editor side follows `source`, and
 * the preview follows `preview`.
 */
import type { AppTemplateContent } from '#shared/records/app';

import type { IconName } from '../../../../kit/icon/icons';

/**
 * Derived from the shared record, so a format added there stops `FORMATS` from compiling until it
 * has a profile. `EXAMPLES` is partial and would fall back without a word.
 */
export type TemplateFormat = AppTemplateContent['format'];

export interface FormatProfile {
  readonly label: string;
  readonly icon: IconName;
  /** How such templates are written. Its extension chooses the language of the editor. */
  readonly source: 'md' | 'html' | 'txt' | 'json' | 'csv';
  readonly preview: 'document' | 'html' | 'code' | 'table' | 'slides';
}

export const FORMATS: Readonly<Record<TemplateFormat, FormatProfile>> = {
  markdown: { label: 'Markdown', icon: 'document', source: 'md', preview: 'document' },
  html: { label: 'HTML', icon: 'globe', source: 'html', preview: 'html' },
  text: { label: 'Plain text', icon: 'feather', source: 'txt', preview: 'code' },
  json: { label: 'JSON', icon: 'code-block', source: 'json', preview: 'code' },
  csv: { label: 'CSV', icon: 'grid', source: 'csv', preview: 'table' },
  xlsx: { label: 'Excel', icon: 'grid', source: 'csv', preview: 'table' },
  pdf: { label: 'PDF', icon: 'file-text', source: 'md', preview: 'document' },
  docx: { label: 'Word', icon: 'file-text', source: 'md', preview: 'document' },
  pptx: { label: 'PowerPoint', icon: 'layout', source: 'md', preview: 'slides' },
};

/**
 * Serves both csv and xlsx, so switching between these two leaves an untouched example as it is.
 */
const TABLE = `Field,Value
Document title,{{ input.params.document.title }}
CR number,{{ input.params.cr.number }}
Amount,{{ input.params.amount }}`;

/**
 * The example of the formats without an entry below: markdown, pdf and docx.
 */
const DOCUMENT = `# {{ input.params.document.title }}

## CR Number: {{ input.params.cr.number }}

---

## Summary

Generated document for {{ input.params.customerName }}.`;

/**
 * `OpenTemplate.setFormat` compares the content with these texts character by character. Once a
 * text here changes, a template that holds the former wording counts as written by the user and is
 * kept when the format changes.
 */
const EXAMPLES: Readonly<Partial<Record<TemplateFormat, string>>> = {
  html: `<article class="report">
  <h1>{{ escapeHtml input.params.document.title }}</h1>
  <p><strong>CR:</strong> {{ escapeHtml input.params.cr.number }}</p>
  <p>Total: {{ escapeHtml input.params.amount }}</p>
</article>`,
  json: `{
  "title": "{{ input.params.document.title }}",
  "crNumber": "{{ input.params.cr.number }}",
  "amount": "{{ input.params.amount }}"
}`,
  csv: TABLE,
  xlsx: TABLE,
  text: `Document: {{ input.params.document.title }}
CR: {{ input.params.cr.number }}
Amount: {{ input.params.amount }}`,
  pptx: `# {{ input.params.document.title }}

- CR: {{ input.params.cr.number }}
- Scope: {{ input.params.cr.title }}
- Amount: {{ input.params.amount }}`,
};

/** A small template that shows how this format is written. */
export const formatExampleContent = (format: TemplateFormat): string =>
  EXAMPLES[format] ?? DOCUMENT;
