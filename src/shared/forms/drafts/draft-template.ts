/*
 * Fills the gaps of a drafted template, so that a draft of any shape gives a complete, enabled
 * one.
 */
import { textOrNothing, wordsOf } from '#shared/forms/drafts/draft-values';
import { oneOf } from '#shared/one-of';
import type { AppTemplateDefinition } from '#shared/records/app';
import { RENDER_TEMPLATE_FORMATS } from '#shared/steps/document/template-render-config';
import { plainText, recordOf } from '#shared/workflow/json-value';

/**
 * Space around the word and letter case don't matter. A format that isn't in the list, such as
 * "odt", becomes 'markdown'.
 */
export const normalizeTemplateFormat = (value: unknown) =>
  oneOf(plainText(value).trim().toLowerCase(), RENDER_TEMPLATE_FORMATS, 'markdown');

/** Makes a template of whatever a model wrote. `newId` is for one that has no id. */
export function normalizeTemplate(draft: unknown, newId: string): AppTemplateDefinition {
  const { id, name, description, template, createdAt, updatedAt } = recordOf(draft);
  // Unlike the name, the content is not trimmed, because space at its ends belongs to the
  // template.
  const { format, content } = recordOf(template);
  // Read once, so both times are equal when the draft has neither.
  const now = new Date().toISOString();
  return {
    id: textOrNothing(id) || newId,
    name: wordsOf(name, 'Generated Template'),
    description: wordsOf(description),
    enabled: true,
    template: { format: normalizeTemplateFormat(format), content: plainText(content || '') },
    createdAt: textOrNothing(createdAt) || now,
    updatedAt: textOrNothing(updatedAt) || now,
  };
}
