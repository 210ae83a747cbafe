import { normalizeTemplate } from '#shared/forms/drafts/draft-template';
import type { AppTemplateDefinition } from '#shared/records/app';
import { recordOf } from '#shared/workflow/json-value';

import { Id } from '../../core/ids';
import { validateTemplateInput } from '../templates/template-service';

/** A template as an editor holds it. One that is not stored yet has no id. */
export type TemplateInEditor = Partial<AppTemplateDefinition>;

/**
 * The template in what a model answered, ready to be stored. What the model left out stays as
 * `current` has it.
 */
export function readTemplate(answer: unknown, current?: TemplateInEditor): AppTemplateDefinition {
  const { name, description, template } = recordOf(answer);
  if (!name && !template) {
    throw new Error('The AI did not answer with a template. Try again, or say it in other words.');
  }
  const { format, content } = recordOf(template);
  const read = normalizeTemplate(
    {
      name: name || current?.name,
      description: description ?? current?.description,
      template: {
        format: format || current?.template?.format,
        content: content ?? current?.template?.content,
      },
      createdAt: current?.createdAt,
    },
    current?.id || Id.appTemplate(),
  );
  validateTemplateInput(read);
  return read;
}
