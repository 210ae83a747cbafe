/*
 * Supplies the values and the ready-made Markdown that can be put into a template, and writes the
 * tokens for them. A pill holds only a path; `variableToken` puts the braces around it, and
 * `expressionInHtml` can then add escaping to that token. Blocks are complete texts with their own
 * line breaks.
 */
import type { IconName } from '../../../../../kit/icon/icons';

export interface VariablePill {
  readonly label: string;
  readonly path: string;
}

/**
 * The key may have dots: `cr.number` becomes `input.params.cr.number`.
 */
const pill = (label: string, key: string): VariablePill => ({
  label,
  path: `input.params.${key}`,
});

/**
 * The sample values have an entry for each of these paths with every sample persona, so a pill
 * shows a value in the preview. The insert panel tracks pills by path, so a path may appear only
 * once.
 */
export const variablePills: readonly VariablePill[] = [
  pill('Customer Name', 'customerName'),
  pill('Company Name', 'companyName'),
  pill('Invoice Date', 'invoiceDate'),
  pill('Invoice #', 'invoiceNumber'),
  pill('Total Amount', 'totalAmount'),
  pill('Doc Title', 'document.title'),
  pill('CR Number', 'cr.number'),
];

/**
 * The single space on each side is part of the contract with `expressionInHtml`, whose pattern
 * matches no other spacing. `{{ input.params.amount }}` becomes `{{ escapeHtml input.params.amount
 * }}` there, while `{{ today }}` stays.
 */
export const variableToken = (path: string): string => `{{ ${path} }}`;

/** In HTML, what somebody types into a form stays text. Other expressions stand as they are. */
export const expressionInHtml = (expression: string): string =>
  expression.replace(/^\{\{ (input\.params\.\S+|prompt) \}\}$/, '{{ escapeHtml $1 }}');

export interface DocumentBlock {
  readonly label: string;
  readonly icon: IconName;
  readonly text: string;
}

/**
 * The line breaks around the text keep it apart from what stands before and after it, as Markdown
 * headings and tables must start on a line of their own.
 */
const block = (label: string, icon: IconName, ...lines: readonly string[]): DocumentBlock => ({
  label,
  icon,
  text: `\n${lines.join('\n')}\n`,
});

/**
 * Two spaces at the end of a line are a hard break in Markdown. Without them, the lines of the
 * address and of the signature would run together. Labels must differ, as the insert panel tracks
 * blocks by them.
 */
export const documentBlocks: readonly DocumentBlock[] = [
  block('Heading 1', 'heading-1', '# Title Heading'),
  block('Heading 2', 'heading-2', '## Section Heading'),
  block('Paragraph', 'feather', 'Enter paragraph text here with details and description.'),
  block(
    'Invoice Table',
    'table',
    '| Item Description | Qty | Unit Price (SAR) | Total (SAR) |',
    '|---|---|---|---|',
    '| Enterprise Cloud License | 1 | 10,000.00 | 10,000.00 |',
    '| Professional Support Pack | 1 | 4,500.00 | 4,500.00 |',
  ),
  block(
    'Pricing Grid',
    'dollar-sign',
    '| Plan | Features | Price |',
    '|---|---|---|',
    '| Starter | Core Access | 99 SAR/mo |',
    '| Enterprise | Unlimited Access | 499 SAR/mo |',
  ),
  block(
    'Address Block',
    'home',
    '**Company Name**  ',
    '100 Technology Boulevard, Suite 400  ',
    'Riyadh, Saudi Arabia  ',
    '*Contact: {{ input.params.customerName }}*',
  ),
  block(
    'Callout Box',
    'quote',
    '> \u{1F4A1} **Important Note:** Please review all deliverables before signing.',
  ),
  block('Divider Line', 'minus', '---'),
  block(
    '2 Columns',
    'columns',
    '| Left Column | Right Column |',
    '|---|---|',
    '| Details A | Details B |',
  ),
  block(
    'Signature',
    'edit',
    '---',
    `**Authorized Signature:** ${'_'.repeat(22)}  `,
    '**Date:** {{ today }}',
  ),
  block('QR Code', 'grid', '[ QR Code: {{ input.params.cr.number }} ]'),
];
