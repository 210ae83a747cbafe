import { fillPathParameters } from '#shared/connectors/path-parameters';
import { NonRetryableError } from '#shared/errors';
import { plainText } from '#shared/workflow/json-value';
import type { StepContext } from '#shared/workflow/step-context';

import { lookupTemplateValue } from '../../step-kit/templates/render-template';

/** Fills in the variables of a path: from the step's own values, or else from the run's parameters. */
export function applyPathParams(
  path: string,
  pathParams: readonly (readonly [key: string, value: string])[],
  context: StepContext,
): string {
  const own = new Map(pathParams);
  return fillPathParameters(path, (name) => {
    const value = plainText(
      own.get(name) ??
        lookupTemplateValue(`input.params.${name}`, context) ??
        lookupTemplateValue(`input.${name}`, context) ??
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
  });
}
