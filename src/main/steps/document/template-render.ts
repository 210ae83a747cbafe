/*
 * Renders one or more templates in order, each into its own result and, where a path is given,
 * into a workspace file. The number of templates and their result keys are checked before the
 * first is rendered; source, format and key are checked per template as its turn comes. A failure
 * in a later one therefore leaves earlier results and files in place. The source is a saved
 * template, the tab's own text or, for the first tab, the template of the app that the run belongs
 * to. Files with an export extension are converted from the rendered text, others hold that text
 * itself.
 */
import { parse } from 'node:path';

import { messageOf, NonRetryableError } from '#shared/errors';
import {
  MAX_RENDER_TEMPLATES,
  normalizeRenderTemplateItems,
  RENDER_TEMPLATE_FORMATS,
  type RenderTemplateItem,
  renderTemplateOutputKeys,
} from '#shared/steps/document/template-render-config';
import { renderAs } from '#shared/templates/render-as';
import { csvToJson } from '#shared/templates/text-tools/csv';
import { recordOf } from '#shared/workflow/json-value';
import { cleanResultKey } from '#shared/workflow/result-key';
import type { StepContext } from '#shared/workflow/step-context';

import { appRepo } from '../../database/repos/app-repo';
import { appTemplateRepo } from '../../database/repos/app-template-repo';
import {
  EXPORT_EXTENSION,
  exportDocument,
  type ExportTarget,
} from '../../documents/export-document';
import type { StepHandler } from '../../step-kit/step-handler';
import { StepInputs } from '../../step-kit/step-inputs';
import { writeToWorkspace } from '../support/workspace-output';

const FORMATS: ReadonlySet<string> = new Set(RENDER_TEMPLATE_FORMATS);

/** Renders each template into its own result, and into a file where the step names one. */
export const handler: StepHandler = {
  type: 'TEMPLATE_RENDER',
  async execute(step, context) {
    const items = normalizeRenderTemplateItems(step.inputs);
    if (items.length === 0)
      throw new NonRetryableError('Render Template requires at least one template.');
    if (items.length > MAX_RENDER_TEMPLATES) {
      throw new NonRetryableError(
        `Render Template supports at most ${MAX_RENDER_TEMPLATES} templates per step.`,
      );
    }
    // Read by index beside `items`, so both lists have to keep the same order.
    const keys = renderTemplateOutputKeys(step.inputs);
    // Compared without regard to case: `Report` and `report` make a set of one for two keys, which
    // is refused.
    if (new Set(keys.map((key) => key.toLowerCase())).size < keys.length) {
      throw new NonRetryableError('Render Template result keys must be unique.');
    }

    const { bag, log } = context;
    const inputs = new StepInputs(step.inputs, context);
    // With a list of tabs a blank source is an error. A step without the list may be blank and
    // then renders to an empty text.
    const hasTabs = Array.isArray(step.inputs.templates);
    for (const [index, item] of items.entries()) {
      const number = index + 1;
      const { content, format: savedFormat } = templateOf(item, number);
      // The app's template stands in only for the first tab, and only if that names no saved
      // template. A later blank tab must not repeat it.
      const source = content || (index === 0 && !item.templateId ? templateOfApp(context) : '');
      if (hasTabs && !source.trim()) {
        throw new NonRetryableError(`Template ${number} has no saved template or inline content.`);
      }
      // The tab's own format comes first, then that of the saved template. An app's template
      // brings only its content, so it is Markdown unless the tab says otherwise. `||` is needed
      // because a missing format can be an empty text.
      const format = (item.format || savedFormat || 'markdown').toLowerCase();
      if (!FORMATS.has(format)) {
        throw new NonRetryableError(`Template ${number} has unsupported format "${format}".`);
      }
      const key = cleanResultKey(keys[index] ?? '');
      if (!key) throw new NonRetryableError(`Template ${number} requires a valid result key.`);

      const text = renderAs(format, source, (part, place) => inputs.render(part, place));
      // Set before any file is made, so the text is in the results even if the export or the
      // writing fails.
      bag.results[key] = text;
      const path = inputs.render(item.outputPath).trim();
      if (!path) {
        log.info(`Template ${number} rendered as ${format} into results.${key}.`);
        continue;
      }
      try {
        // The conversion runs inside the `try` as well, so its failures also name the template and
        // the path.
        await writeToWorkspace(context, path, await fileOf(text, format, path, context.signal));
      } catch (error) {
        // The original error stays reachable as the cause.
        throw new Error(`Failed to write template ${number} to "${path}": ${messageOf(error)}`, {
          cause: error,
        });
      }
      log.info(`Template ${number} rendered to ${path} and results.${key}.`);
    }
  },
  summary: (settings) => ({
    template: settings.shown('template'),
    outputPath: settings.shown('outputPath', 'results only'),
    outputKey: settings.stored('outputKey', 'renderedTemplate'),
  }),
};

/** All others are written as Markdown. */
const SOURCE_FORMATS = new Map(
  (['html', 'json', 'text'] as const).map((format): [string, typeof format] => [format, format]),
);

/** Whoever names a PDF or a document for an office wants one that opens. */
async function fileOf(
  text: string,
  format: string,
  path: string,
  signal: AbortSignal,
): Promise<string | Uint8Array> {
  // `out/Report.PDF` gives the title `Report` and the extension `.pdf`, which is then looked up
  // among the export targets. The path decides on the conversion, not the format of the template.
  const { name: title, ext } = parse(path);
  const extension = ext.toLowerCase();
  const target = (Object.keys(EXPORT_EXTENSION) as ExportTarget[]).find(
    (each) => EXPORT_EXTENSION[each] === extension,
  );
  // A blank text is written as it is, even under an export extension.
  if (!target || !text.trim()) return text;
  // Both table formats render to CSV text. It is parsed into JSON first, so that the export gets
  // rows and cells and not lines with commas.
  const isTable = format === 'csv' || format === 'xlsx';
  const source = isTable
    ? ({ content: csvToJson(text), sourceFormat: 'json' } as const)
    : { content: text, sourceFormat: SOURCE_FORMATS.get(format) ?? ('markdown' as const) };
  return exportDocument({ ...source, title }, target, { signal });
}

/** The saved template that a tab names, else its own text. */
function templateOf({ templateId, template }: RenderTemplateItem, number: number) {
  // A text of spaces becomes empty here, so that the caller's `||` moves on to the app's template.
  if (!templateId) return { content: template.trim() ? template : '', format: '' };
  const saved = appTemplateRepo.get(templateId);
  if (!saved) {
    throw new NonRetryableError(
      `Template not found (tab ${number}): ${templateId}. Choose an existing template or remove the reference.`,
    );
  }
  if (!saved.enabled) {
    throw new NonRetryableError(
      `Template is disabled (tab ${number}): ${saved.name}. Enable it or choose another one.`,
    );
  }
  return saved.template;
}

/**
 * The template of the app whose run this is, as it is saved. One among the parameters could come from
 * anybody, and read the secrets.
 */
function templateOfApp({ task }: StepContext): string {
  // Only the id is taken from the input; the content comes from the database. An id that is no
  // text, an unknown app and an empty template all end as an empty text.
  const { appId } = recordOf(task.input);
  return (typeof appId === 'string' && appRepo.get(appId)?.template.content) || '';
}
