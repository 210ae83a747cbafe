/*
 * Assembles the LLD Generator app from its form, its Markdown template and a workflow of three
 * steps. The form values under cr go into an AI prompt, whose answer is kept as draftDescription.
 * The second step renders the template with that answer and the remaining form values into a
 * Markdown file, and the third tells the user. The template is registered with the app under
 * LLD_GENERATOR.templateId, and the render step finds it by the same id, so both have to use that
 * constant.
 */
import { wf } from '../../../workflows/workflow-builder';
import { appStep } from '../../app-step';
import type { BuiltInApp } from '../../built-in-app';
import { LLD_GENERATOR } from '../../built-in-ids';
import { lldGeneratorFormFields, lldGeneratorFormLayout } from './lld-form';
import { LLD_MARKDOWN_TEMPLATE } from './lld-template';

/** Writes the design document of a change, ready for the architecture board. */
export const lldGeneratorApp = (): BuiltInApp => ({
  id: LLD_GENERATOR.id,
  formId: LLD_GENERATOR.formId,
  name: 'LLD Generator',
  description:
    'Generate a complete Low Level Design markdown document from a guided wizard form: CR context, affected systems, an architecture checklist, Mermaid diagrams, a full API catalogue, patterns, test cases and risks.',
  formDescription:
    'Collects CR, document, systems, checklist, diagram, API, pattern, test-case and risk details for a Low Level Design.',
  category: 'Developer Tools',
  previewMode: 'result',
  previewFormat: 'markdown',
  fields: lldGeneratorFormFields(),
  layout: lldGeneratorFormLayout(),
  workflow: lldGeneratorWorkflow(),
  template: {
    id: LLD_GENERATOR.templateId,
    name: 'LLD Markdown Template',
    description: 'The Low-Level-Design Markdown template the LLD Generator app renders into.',
    template: { format: 'markdown', content: LLD_MARKDOWN_TEMPLATE },
  },
});

/**
 * The draft has to come first, since the template prints results.draftDescription and not the
 * description as typed; the outputKey and that path change together. Code fences are stripped
 * because they would turn the paragraph into a code block. A CR number of CR-2026-001 gives the
 * file LLD-CR-2026-001.md, a name the notification repeats. Only the notification may fail without
 * failing the run, as the document is written by then.
 */
const lldGeneratorWorkflow = () =>
  wf(
    LLD_GENERATOR.workflowId,
    'Generate LLD Document',
    'Drafts a polished CR description with an AI step, renders the full Low-Level-Design markdown from the submitted form data, writes LLD-<CR number>.md to the task workspace, and notifies the desktop once it is ready.',
    [
      appStep(1, 'Draft CR description', 'AI_TRANSFORM', {
        retryCount: 1,
        timeoutSeconds: 180,
        inputs: {
          outputKey: 'draftDescription',
          stripCodeFences: 'true',
          prompt: CR_DESCRIPTION_PROMPT,
        },
      }),
      appStep(2, 'Render LLD markdown', 'TEMPLATE_RENDER', {
        retryCount: 1,
        inputs: {
          templateId: LLD_GENERATOR.templateId,
          format: 'markdown',
          outputKey: 'lldMarkdown',
          outputPath: 'LLD-{{ cr.number }}.md',
        },
      }),
      appStep(3, 'Notify LLD ready', 'NOTIFICATION', {
        retryCount: 1,
        continueOnFailure: true,
        inputs: {
          channels: ['desktop'],
          level: 'success',
          title: 'LLD Generator',
          message:
            'LLD document generated for {{ cr.number }}. Open the task workspace to review LLD-{{ cr.number }}.md.',
        },
      }),
    ],
    { maxRetries: 1, timeoutMinutes: 20 },
  );

/**
 * The double braces are plain text to TypeScript and are filled in when the step runs. The answer
 * is placed unedited under the heading of the change request, which is why the prompt forbids
 * headings and a preamble.
 */
const CR_DESCRIPTION_PROMPT = `You are a solution architect writing the "Description" section of a formal
Low-Level Design document. Rewrite the change request below as a clear, complete,
professional paragraph, or two if genuinely needed, suitable for that document.

Rules:
- Keep every fact already given. Invent no requirements, numbers, systems or behaviour
  that the text does not imply.
- When the description is already clear and complete, polish the wording only.
- When it is very sparse, expand it using only what the CR title and description already
  imply. Fabricate no business context.
- Return ONLY the finished description text. No headings, no preamble, and no bullet list
  unless the description as entered was itself a list.

# CR number
{{ cr.number }}

# CR title
{{ cr.title }}

# CR description (as entered)
{{ cr.description }}`;
