import { renderAs } from '#shared/templates/render-as';
import { calendarDay } from '#shared/dashboards/date-value';
import { type ValuePlace, fillValues } from '#shared/templates/value-places';
import { parseJson } from '#shared/workflow/json-value';

import { escapeHtml } from '../../../../../kit/markdown/held-markup';
import type { TemplateFormat } from '../formats';
import { type SamplePersona, personaOf } from './samples';

/** An expression without a sample value. It stays as it is. */
class Unfilled {
  constructor(readonly expression: string) {}
}

/**
 * The template with the values of a persona in place of its bindings. Helpers and blocks stay: nothing
 * is guessed here. In JSON and in tables, a value is written as a run writes it there.
 */
export function fillSampleBindings(
  content: string,
  persona: SamplePersona,
  format: TemplateFormat = 'markdown',
): string {
  const values = sampleValues(persona);
  const valueOf = (expression: string) => {
    const [, escaped = ''] = /^escapeHtml\s+(\S+)$/.exec(expression) ?? [];
    const value = values.get(escaped);
    return value === undefined
      ? (values.get(expression) ?? new Unfilled(expression))
      : escapeHtml(value);
  };
  return renderAs(format, content, (template, place = AS_WRITTEN) =>
    fillValues(
      template,
      {
        text: (written) => place.text(written),
        value: (value) =>
          value instanceof Unfilled ? place.text(`{{ ${value.expression} }}`) : place.value(value),
      },
      valueOf,
    ),
  );
}

const AS_WRITTEN: ValuePlace = { text: (written) => written, value: String };

/**
 * Whether a JSON template makes valid JSON. Undefined when it has loops, conditions or values that no
 * sample knows: then only a run can tell.
 */
export function makesValidJson(content: string): boolean | undefined {
  const filled = fillSampleBindings(content, personaOf('persona-1'), 'json');
  if (parseJson(filled) !== undefined) return true;
  return /\{\{[^{}]+\}\}/.test(filled) ? undefined : false;
}

const FALLBACKS = {
  'input.params.document.title': 'Document Title',
  'input.params.cr.number': 'CR-2026-001',
  'input.params.cr.title': 'Document Reference',
  'input.params.amount': '10,000.00 SAR',
  'input.params.totalAmount': '10,000.00 SAR',
};

export function sampleValues({ name, company, data }: SamplePersona): ReadonlyMap<string, string> {
  const now = new Date();
  return new Map(
    Object.entries({
      ...FALLBACKS,
      ...data,
      'input.params.customerName': name,
      'input.params.clientName': name,
      'input.params.companyName': company,
      'input.params.files': 'contract.pdf, invoice.xlsx',
      now: now.toISOString(),
      today: calendarDay(now),
      year: String(now.getFullYear()),
    }),
  );
}
