/*
 * Turns the value of an expression into the text a template writes, trying special kinds first and
 * falling back to JSON.
 */
import { isAtlassianDocument, richTextToMarkdown } from '#shared/templates/rich-text';
import { SECRETS_TEXT, SecretsView } from '#shared/templates/secrets-view';
import { isDiagramObject } from '#shared/templates/values';
import { plainText } from '#shared/workflow/json-value';

/** How a template writes the value of an expression. */
export function renderedText(value: unknown): string {
  if (typeof value === 'string') return value;
  if (value == null) return '';
  if (typeof value === 'number') return Number.isFinite(value) ? String(value) : 'null';
  // Comes before the diagram check, because a secret may be called `source` and be read like a
  // diagram's field.
  if (value instanceof SecretsView) return SECRETS_TEXT;
  if (isDiagramObject(value)) {
    return value.included === false ? '' : plainText(value.source ?? value.link ?? value.markdown);
  }
  return isAtlassianDocument(value) ? richTextToMarkdown(value) : JSON.stringify(value);
}
