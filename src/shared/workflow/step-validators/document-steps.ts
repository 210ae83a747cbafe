/*
 * Maps each document step type to the checks on its inputs, grouped by `rules` under a readable
 * label. A check written here returns the end of a sentence, such as "requires at least one
 * template tab.", or undefined when the input passes. Template rendering uses a generator instead,
 * because one step can hold several tabs with several faults each. Nothing is kept between calls.
 */
import {
  MAX_RENDER_TEMPLATES,
  normalizeRenderTemplateItems,
  RENDER_TEMPLATE_FORMATS,
  renderTemplateOutputKeys,
} from '#shared/steps/template-render-config';
import type { WorkflowStep } from '#shared/workflow/definition';
import { HEX_COLOR, stringInput } from '#shared/workflow/step-inputs';
import {
  fault,
  faults,
  hasDuplicates,
  lines,
  option,
  required,
  rules,
  type StepRule,
  whole,
} from '#shared/workflow/step-validators/rules';

/** Steps that read, compare and make documents. */

function* templateFaults(step: WorkflowStep): Generator<string> {
  const items = normalizeRenderTemplateItems(step.inputs);
  const keys = renderTemplateOutputKeys(step.inputs);
  // Only a list of tabs is tested for empty content further down; inputs without a `templates`
  // list skip that test.
  const hasTabs = Array.isArray(step.inputs.templates);
  const formats: readonly string[] = RENDER_TEMPLATE_FORMATS;
  const taken = new Set<string>();
  if (items.length === 0) yield 'requires at least one template tab.';
  if (items.length > MAX_RENDER_TEMPLATES) {
    yield `supports at most ${MAX_RENDER_TEMPLATES} templates.`;
  }
  for (const [index, { templateId, template, format }] of items.entries()) {
    const tab = `template ${index + 1}`;
    // Keys pair with items by position. A missing key becomes an empty text, which the name
    // pattern below refuses.
    const key = keys[index] ?? '';
    if (hasTabs && !templateId && !template.trim()) {
      yield `${tab} requires a saved template or inline content.`;
    }
    if (format && !formats.includes(format)) yield `${tab} has an unsupported format.`;
    // Dots are allowed inside a key, but not the prefix "results.": "report.v2" passes,
    // "results.report" and "2nd" do not.
    if (!/^(?!results\.)[A-Za-z_][A-Za-z0-9_.-]*$/.test(key)) {
      yield `${tab} has invalid result key "${key}".`;
    }
    // Keys are compared in lower case, so "Report" after "report" is a duplicate.
    if (taken.has(key.toLowerCase())) yield `has duplicate result key "${key}".`;
    taken.add(key.toLowerCase());
  }
}

const hexColor = (key: string): StepRule =>
  fault((step) => {
    // An empty color passes, which keeps both QR colors optional.
    const color = stringInput(step, key);
    return !color || HEX_COLOR.test(color)
      ? undefined
      : `has invalid ${key} "${color}". Use a 3- or 6-digit hex color.`;
  });

export const documentStepValidators = {
  PDF_ANALYSIS: rules('PDF analysis', whole('maxPages', 1, 20), whole('maxChars', 500, 200_000)),
  TEMPLATE_RENDER: rules('Render Template', faults(templateFaults)),
  DOCUMENT_EXPORT: rules(
    'Document export',
    option('sourceFormat', 'markdown', 'html', 'text', 'json'),
    option('exportAs', 'pdf', 'docx', 'xlsx', 'pptx'),
  ),
  DOCUMENT_COMPARE: rules(
    'Document Compare',
    required(['before', 'after'], 'requires before or after content.'),
  ),
  DOCUMENT_CLASSIFY: rules(
    'Document Classifier',
    fault((step) => {
      const categories = lines(stringInput(step, 'categories'));
      if (categories.length === 0) return 'requires categories, one per line.';
      // The key is the text before the first colon: "Bug: broken" and "bug: crash" both give "bug"
      // and clash. A line such as ": note" gives no key, so it does not count towards the two that
      // are needed.
      const keys = categories
        .map((category) => category.replace(/:.*/s, '').trim().toLowerCase())
        .filter(Boolean);
      if (keys.length < 2) return 'should define at least two categories.';
      return hasDuplicates(keys) ? 'has duplicate category keys.' : undefined;
    }),
  ),
  QR_CODE: rules(
    'QR Code',
    required('data', 'requires data or text.'),
    hexColor('darkColor'),
    hexColor('lightColor'),
    option('format', 'png', 'svg'),
    whole('size', 64, 2000),
    whole('margin', 0, 16),
  ),
};
