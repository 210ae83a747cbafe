/*
 * Builds the texts that have a model ask about, write or change an output template. Each builder
 * is a pure function from the request, and from the open template or known details, to one string;
 * sending it and reading the answer happen elsewhere. The wording that templates share with other
 * records comes from the prompt parts, while the rules for templates stand here. Writing and
 * changing use the same syntax lines and the same HTML rule, so a change to either reaches both
 * prompts.
 */
import { RENDER_TEMPLATE_FORMATS } from '#shared/steps/document/template-render-config';

import {
  bullets,
  clarifyPrompt,
  json,
  numbered,
  prompt,
  refinePrompt,
  section,
  TEMPLATE_SYNTAX,
} from './prompt-parts';

const HTML_RULE =
  'In the "html" format, form values stand as `{{ escapeHtml input.params.key }}`, so that what users type stays text.';

/**
 * Printed as JSON into the prompt for a new template. The names match what `readTemplate` takes
 * from the answer, so they have to change together. The formats follow the shared list, but those
 * in the clarifying prompt are written out by hand.
 */
const TEMPLATE = {
  name: 'Template name',
  description: 'What the document is for',
  template: {
    format: RENDER_TEMPLATE_FORMATS.join('|'),
    content: 'The document, with bindings such as {{ input.params.customerName }}',
  },
};

export const TEMPLATE_CLARIFY_PROMPT = (request: string): string =>
  clarifyPrompt(
    {
      wanted: 'an output template (HTML, Markdown or plain text) for an Orvane app',
      topics: [
        'the preferred format (html, markdown, text, json, csv)',
        'the metadata fields or the structure of the sections',
        'branding styles',
      ],
      mayBeComplete: true,
      example: {
        id: 'format',
        label: 'Which format do you prefer?',
        kind: 'select',
        required: false,
        options: ['markdown', 'html', 'text', 'json', 'csv'],
      },
    },
    request,
  );

/**
 * Without `details` the section comes out empty and `prompt` drops it, so no bare heading is left.
 */
export const TEMPLATE_GEN_PROMPT = (request: string, details = ''): string =>
  prompt(
    'You design reusable output templates for Orvane apps. They render the data that users submit into documents, e-mails or reports, with double-curly bindings such as `{{ input.params.key }}`.',
    section(
      'App Template Schema Shape',
      `Return only a JSON object of exactly this shape:\n${json(TEMPLATE)}`,
    ),
    section(
      'Rules & Guidelines:',
      numbered([
        'Output only valid JSON.',
        'The content contains real double-curly variables for the likely inputs. An invoice, for example, has {{ input.params.amount }} and {{ input.params.invoiceDate }}.',
        HTML_RULE,
        'Choose the format that fits best: "markdown" for pull-request templates or documentation, "html" for formatted e-mails or letters, "text" for log files or simple outputs.',
        'The result is modern, clean and of very high quality.',
      ]),
    ),
    section('Template syntax', bullets(TEMPLATE_SYNTAX)),
    section('Known details:', details),
    section('User request', request),
  );

/**
 * Asks for the full template because `readTemplate` fills gaps per property only: content that is
 * returned replaces the old content whole, so a fragment would lose the rest.
 */
export const TEMPLATE_REFINE_PROMPT = (current: unknown, request: string): string =>
  refinePrompt(
    {
      noun: 'template',
      rules: [
        'Return the full updated template, not a patch.',
        'Keep the template id and the format, unless the user asks to change the format.',
        'Keep useful bindings, and add new ones in the `{{ input.params.someKey }}` style.',
        HTML_RULE,
        'The content is polished and ready for production in its format.',
        ...TEMPLATE_SYNTAX,
      ],
    },
    current,
    request,
  );
