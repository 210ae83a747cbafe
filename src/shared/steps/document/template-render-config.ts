import { isRecord, type JsonRecord, plainText } from '#shared/workflow/json-value';

/** The template tabs of a step that renders templates. */

export const MAX_RENDER_TEMPLATES = 20;

export const RENDER_TEMPLATE_FORMATS = [
  'markdown',
  'html',
  'text',
  'json',
  'csv',
  'xlsx',
  'pdf',
  'docx',
  'pptx',
] as const;

/** Every field but the id may be the empty text, which means that it is not set. */
export interface RenderTemplateItem {
  readonly id: string;
  /** The saved template, in place of `template`. */
  readonly templateId: string;
  readonly template: string;
  readonly format: string;
  readonly outputKey: string;
  readonly outputPath: string;
}

/** The tabs of the list `templates`, or the one template that the inputs themselves describe. */
export function normalizeRenderTemplateItems(inputs: JsonRecord): RenderTemplateItem[] {
  if (Array.isArray(inputs.templates)) return withUniqueIds(inputs.templates.map(normalizeItem));
  const { templateId, template, format, outputKey, outputPath } = inputs;
  return [normalizeItem({ templateId, template, format, outputKey, outputPath }, 0)];
}

export function normalizeItem(value: unknown, index: number): RenderTemplateItem {
  const item = isRecord(value) ? value : {};
  const id = plainText(item.id)
    .trim()
    .replace(/[^A-Za-z0-9_-]+/g, '-');
  return {
    id: id || `template-${index + 1}`,
    templateId: plainText(item.templateId).trim(),
    template: plainText(item.template),
    format: plainText(item.format).trim().toLowerCase(),
    outputKey: plainText(item.outputKey).trim(),
    outputPath: plainText(item.outputPath).trim(),
  };
}

/** The result key of each item, in item order. */
export function renderTemplateOutputKeys(inputs: JsonRecord): string[] {
  return normalizeRenderTemplateItems(inputs).map(
    ({ outputKey }, index) => outputKey || `renderedTemplate${index > 0 ? index + 1 : ''}`,
  );
}

function withUniqueIds(items: readonly RenderTemplateItem[]): RenderTemplateItem[] {
  const taken = new Set<string>();
  const nextNumber = new Map<string, number>();
  return items.map((item) => {
    let id = item.id;
    for (let number = nextNumber.get(item.id) ?? 2; taken.has(id); number++) {
      id = `${item.id}-${number}`;
      nextNumber.set(item.id, number + 1);
    }
    taken.add(id);
    return { ...item, id };
  });
}
