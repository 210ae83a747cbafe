import { NonRetryableError } from '#shared/errors';
import { plainText } from '#shared/workflow/json-value';
import type { StepContext } from '#shared/workflow/step-context';

import { lookupTemplateValue } from '../../step-kit/templates/render-template';

const NAME = '([A-Za-z_][\\w-]*)';

/** The ways in which an endpoint's path names a variable, in the order in which they are filled. */
const FORMS = [
  new RegExp(`\\{\\{\\s*input\\.params\\.${NAME}\\s*\\}\\}`, 'g'),
  new RegExp(`\\$\\{${NAME}\\}`, 'g'),
  /(?<!\{)\{([^{}/]+)\}(?!\})/g,
  new RegExp(`(?<=^|/):${NAME}`, 'g'),
];

/** Fills in the variables of a path: from the step's own values, or else from the run's parameters. */
export function applyPathParams(
  path: string,
  pathParams: readonly (readonly [key: string, value: string])[],
  context: StepContext,
): string {
  const own = new Map(pathParams);
  const fill = (_match: string, written: string) => {
    const name = written.trim();
    const value = plainText(
      own.get(name) ??
        lookupTemplateValue(`input.params.${name}`, context) ??
        lookupTemplateValue(name, context),
    );
    if (!value)
      throw new NonRetryableError(`HTTP integration path variable "${name}" is required.`);
    // They would lead to another endpoint.
    if (value === '.' || value === '..') {
      throw new NonRetryableError(
        `HTTP integration path variable "${name}" may not be "${value}".`,
      );
    }
    return encodeURIComponent(value);
  };
  return FORMS.reduce((filled, form) => filled.replace(form, fill), path);
}
