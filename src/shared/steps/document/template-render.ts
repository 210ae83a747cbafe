/*
 * Declares the facts of a step that fills results into one or more templates. Both the validation
 * and the published keys read the inputs through the same normalising helpers, so a step with a
 * list of tabs and one with a single template in its inputs take the same path. `templateFaults`
 * then checks each template in order and compares its key with those before it.
 */
import {
  MAX_RENDER_TEMPLATES,
  normalizeRenderTemplateItems,
  RENDER_TEMPLATE_FORMATS,
  renderTemplateOutputKeys,
} from '#shared/steps/document/template-render-config';
import { faults, rules } from '#shared/steps/input-rules';
import type { StepPreset } from '#shared/steps/step-editor';
import type { StepFacts } from '#shared/steps/step-facts';
import type { WorkflowStep } from '#shared/workflow/definition';
import { cleanResultKey } from '#shared/workflow/result-key';

/**
 * Yields a message for each problem and carries on, so one pass can report several tabs. Messages
 * begin with the verb or the tab's number because they complete a sentence.
 */
function* templateFaults(step: WorkflowStep): Generator<string> {
  const items = normalizeRenderTemplateItems(step.inputs);
  // Both lists are made from the same inputs in the same order, so `keys[index]` belongs to
  // `items[index]`.
  const keys = renderTemplateOutputKeys(step.inputs);
  const hasTabs = Array.isArray(step.inputs.templates);
  const formats: readonly string[] = RENDER_TEMPLATE_FORMATS;
  const taken = new Set<string>();
  // Happens just for an empty `templates` list; without a list, the inputs themselves count as one
  // template.
  if (items.length === 0) yield 'requires at least one template tab.';
  if (items.length > MAX_RENDER_TEMPLATES) {
    yield `supports at most ${MAX_RENDER_TEMPLATES} templates.`;
  }
  for (const [index, { templateId, template, format }] of items.entries()) {
    const tab = `template ${index + 1}`;
    const key = keys[index] ?? '';
    // Content is demanded of tabs alone. A single template described by the inputs may be empty
    // without a fault.
    if (hasTabs && !templateId && !template.trim()) {
      yield `${tab} requires a saved template or inline content.`;
    }
    // An empty format means not set and passes. Formats are in lower case by now, so " PDF "
    // passes as "pdf".
    if (format && !formats.includes(format)) yield `${tab} has an unsupported format.`;
    // A key starts with a letter or underscore and must not begin with "results.": "report.text"
    // passes, "results.report" and "2nd" do not.
    if (!/^(?!results\.)[A-Za-z_][A-Za-z0-9_.-]*$/.test(key)) {
      yield `${tab} has invalid result key "${key}".`;
    }
    // Upper and lower case count as the same, and default keys take part: a first tab named
    // "renderedTemplate2" clashes with an unnamed second one.
    if (taken.has(key.toLowerCase())) yield `has duplicate result key "${key}".`;
    taken.add(key.toLowerCase());
  }
}

const documentFile = (
  id: string,
  label: string,
  description: string,
  template: string,
): StepPreset => ({
  id,
  label,
  description,
  descriptionTemplate: description,
  inputs: { template, format: 'markdown', outputKey: 'renderedTemplate' },
});

export const facts: StepFacts = {
  contract: {
    type: 'TEMPLATE_RENDER',
    title: 'Template Render',
    category: 'data',
    description: 'Renders Markdown or HTML template with variables.',
    inputs: {
      template: 'Report for {{ task.name }}:\n{{ results.aiResult }}',
      outputKey: 'renderedTemplate',
    },
    requiredInputs: [],
    outputs: [
      { key: 'renderedTemplate', type: 'string', description: 'Rendered Markdown or HTML text' },
    ],
  },
  destructive: false,
  taskStatus: 'EXECUTING',
  capability: 'write rendered files to the workspace',
  safeToTry: true,
  draftName: 'Render Template',
  spellings: ['RENDERTEMPLATE', 'TEMPLATE'],
  // Keys that are empty after cleaning are dropped, so the step does not declare a result without
  // a name.
  resultKeys: (step) => renderTemplateOutputKeys(step.inputs).map(cleanResultKey).filter(Boolean),
  validate: rules('Render Template', faults(templateFaults)),
  minimumSeconds: 60,
  defaultInputs: { format: 'markdown', outputKey: 'renderedTemplate' },
  forModels: {
    does: 'render HTML, Markdown or text',
    inputs: {
      format: 'markdown|html|text',
      outputKey: 'renderedTemplate',
      outputPath: 'reports/output.md',
      template: '# Report\n{{ results.aiResult }}',
    },
  },
  editor: {
    group: 'data',
    description: 'Fills the results of the run into a text, a page or a table.',
    icon: 'layout',
    alsoFoundAs: 'report, letter, html, markdown, text',
    presets: [
      documentFile(
        'report',
        'Report',
        'A page with a title and the request that it answers.',
        '# {{ task.name }}\n\n{{ input.message }}\n',
      ),
      documentFile(
        'letter',
        'Letter or e-mail',
        'A greeting, the text and a closing line.',
        'Hello,\n\n{{ input.message }}\n\nKind regards\n',
      ),
    ],
    ownForm: 'settings and result key',
  },
};
