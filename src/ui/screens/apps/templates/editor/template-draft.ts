/*
 * Turns a stored template into the flat draft that the screen edits, and back into the input of
 * the update command. A draft starts from `newDraft` or `draftOf`, `validateDraft` says whether it
 * can be stored, and `inputOf` trims it for the command. In a draft every text is present and an
 * empty one stands for a missing value, so fields need no check for undefined.
 */
import type { InputOf } from '#shared/commands/commands';
import type { AppTemplateContent, AppTemplateDefinition } from '#shared/records/app';

import { makesValidJson } from './preview/sample-values';

/** How pickers offer the template, as it stands in the fields. */
export interface PresentationTexts {
  collection: string;
  category: string;
  /** With commas between them. */
  tags: string;
  thumbnail: string;
  badge: string;
}

/** A template as the screen edits it. */
export interface TemplateDraft {
  name: string;
  description: string;
  enabled: boolean;
  template: AppTemplateContent;
  presentation: PresentationTexts;
  /**
   * Empty as long as the draft comes from no stored record.
   */
  updatedAt: string;
}

export const newDraft = (collection = ''): TemplateDraft => ({
  name: '',
  description: '',
  enabled: true,
  template: { format: 'markdown', content: '' },
  presentation: { collection, category: '', tags: '', thumbnail: '', badge: '' },
  updatedAt: '',
});

export function draftOf(record: AppTemplateDefinition): TemplateDraft {
  const { name, description, enabled, updatedAt, presentation = {} } = record;
  // The presentation and each of its parts can be missing in a record.
  const { collection = '', category = '', tags = [], thumbnail = '', badge = '' } = presentation;
  // Builds a new object, so the draft does not share its template with the record.
  const { format, content } = record.template;
  return {
    name,
    description,
    enabled,
    template: { format, content },
    presentation: { collection, category, tags: tags.join(', '), thumbnail, badge },
    updatedAt,
  };
}

/** What keeps the template from being stored, or nothing. */
export function validateDraft({ name, template }: TemplateDraft): string | undefined {
  if (!name.trim()) return 'Give the template a name before saving.';
  if (!template.content.trim()) return 'Add template content before saving.';
  // Compares with false because undefined is a third answer: loops or unknown bindings leave the
  // result open, and such a template may be stored. `{ "a": {{ input.params.unknown }} }` passes,
  // while `{ "a": 1 "b": 2 }` does not.
  return template.format === 'json' && makesValidJson(template.content) === false
    ? 'JSON templates must render valid JSON with the sample bindings.'
    : undefined;
}

/** What `apps:templates:update` takes, but for the id. What no field shows stays as it is stored. */
export function inputOf(
  draft: TemplateDraft,
  stored?: AppTemplateDefinition,
): Omit<InputOf<'apps:templates:update'>, 'id'> {
  const { name, description, enabled, template } = draft;
  return {
    name: name.trim(),
    description: description.trim(),
    enabled,
    template,
    presentation: presentationForSave(draft.presentation, stored),
  };
}

function presentationForSave(texts: PresentationTexts, stored?: AppTemplateDefinition) {
  // No field shows these two, so without the stored record they would be missing from the input.
  // The checks for undefined below let a value of 0 through.
  const { sortOrder, popularity } = stored?.presentation ?? {};
  const { collection, category, thumbnail, badge } = texts;
  // A field that is blank after trimming is left out rather than sent as an empty text.
  const given = Object.entries({ collection, category, thumbnail, badge })
    .map(([name, text]) => [name, text.trim()])
    .filter(([, text]) => text);
  // Tags are sent even when there are none: "a, ,b " gives a and b, and an empty field gives an
  // empty list.
  return {
    ...(sortOrder !== undefined && { sortOrder }),
    ...(popularity !== undefined && { popularity }),
    ...Object.fromEntries(given),
    tags: texts.tags
      .split(',')
      .map((tag) => tag.trim())
      .filter(Boolean),
  };
}
