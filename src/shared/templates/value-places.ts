import { renderedText } from '#shared/templates/rendered-text';
import { jsonEscape } from '#shared/templates/text-tools/escapes';
import { urlEncode } from '#shared/templates/text-tools/encodings';
import { parseJson } from '#shared/workflow/json-value';

/**
 * Values come from forms, answers and models. In a text that a machine reads, each must stay one
 * value: it may not add a field, a path or a program. How it is written depends on where it stands.
 */
export interface ValuePlace {
  /** Takes note of the template's own text, and gives it back. Called in the order of the output. */
  text(written: string): string;
  /**
   * A value as it can stand here. `helper` names the template helper that made it, and `expression` is
   * all that stands between the braces.
   */
  value(value: unknown, helper?: string, expression?: string): string;
}

/** An expression that came to nothing, and where it stands in the output. */
export interface MissingValue {
  readonly expression: string;
  /** Nothing has this name. What has one may be empty on purpose. */
  readonly isUnknown: boolean;
  readonly start: number;
  readonly end: number;
}

const asItIs: ValuePlace = { text: (written) => written, value: renderedText };

/** The same place, which also notes what comes to nothing. */
export function notingMissing(
  place: ValuePlace = asItIs,
): ValuePlace & { readonly missing: readonly MissingValue[] } {
  const missing: MissingValue[] = [];
  let length = 0;
  const counted = (text: string) => {
    length += text.length;
    return text;
  };
  return {
    missing,
    text: (written) => counted(place.text(written)),
    value(value, helper, expression = '') {
      const start = length;
      const text = counted(place.value(value, helper, expression));
      if (isNothing(value)) {
        missing.push({ expression, isUnknown: value === undefined, start, end: length });
      }
      return text;
    },
  };
}

export const isNothing = (value: unknown): boolean => renderedText(value).trim() === '';

/** Whether a value is a whole part of an address's path: without it, the address names all of a list. */
export function isPathSegment(address: string, { start, end }: MissingValue): boolean {
  const before = address.slice(0, start);
  return before.endsWith('/') && !/[?#]/.test(before) && /^(?:[/?#\s]|$)/.test(address.slice(end));
}

/** Whether a value is all that a parameter of an address's query has. */
export function isQueryValue(address: string, { start, end }: MissingValue): boolean {
  return /\?[^#]*=$/.test(address.slice(0, start)) && /^(?:[&#\s]|$)/.test(address.slice(end));
}

/** Fills the `{{ … }}` of a text in. `valueOf` finds the value of what stands between the braces. */
export function fillValues(
  template: string,
  place: ValuePlace,
  valueOf: (expression: string) => unknown,
): string {
  let filled = '';
  let cursor = 0;
  for (const { 0: written, 1: expression = '', index } of template.matchAll(REFERENCE)) {
    if (index > cursor) filled += place.text(template.slice(cursor, index));
    filled += place.value(valueOf(expression.trim()), undefined, expression.trim());
    cursor = index + written.length;
  }
  return filled + place.text(template.slice(cursor));
}

const REFERENCE = /\{\{([^{}]+)\}\}/g;

/** JSON: escaped within a text, and a whole JSON value elsewhere. */
export function inJson(): ValuePlace {
  let inText = false;
  let escaped = false;
  return {
    text(written) {
      for (const character of written) {
        if (escaped) escaped = false;
        else if (inText && character === '\\') escaped = true;
        else if (character === '"') inText = !inText;
      }
      return written;
    },
    value(value, helper) {
      if (inText) {
        const text = renderedText(value);
        return helper === 'jsonEscape' ? text : jsonEscape(text);
      }
      if (typeof value !== 'string') return JSON.stringify(value) ?? 'null';
      // Forms give numbers as texts, and helpers give JSON.
      const isJson = parseJson(value) !== undefined;
      const isList = helper === 'join' && parseJson(`[${value}]`) !== undefined;
      return isJson || isList ? value : JSON.stringify(value);
    },
  };
}

/** Whether a template is written as an object or a list, and does not only begin with a value. */
export const looksLikeJson = (template: string): boolean => /^\s*(?:\[|\{(?!\{))/.test(template);

/** Templates within the texts of valid JSON have their own quotes escaped. */
export function jsonTemplate(written: string): string {
  if (!written.includes('\\') || parseJson(written) === undefined) return written;
  return written.replace(/\{\{[^{}]*\}\}/g, (tag) => {
    const text = parseJson(`"${tag}"`);
    return typeof text === 'string' ? text : tag;
  });
}

const ENCODING_HELPERS: ReadonlySet<string | undefined> = new Set([
  'encodeURIComponent',
  'urlEncode',
]);
const encoded = (value: unknown, helper: string | undefined) => {
  const text = renderedText(value);
  return ENCODING_HELPERS.has(helper) ? text : urlEncode(text);
};

/** An address: encoded. What an address begins with may be an address itself. */
export function inAddress(): ValuePlace {
  let address = '';
  let hasOwnText = false;
  return {
    text(written) {
      address += written;
      hasOwnText ||= written.trim() !== '';
      return written;
    },
    value(value, helper) {
      let text = renderedText(value);
      if (hasOwnText) {
        const isHost = /^\s*[^/?#]*:\/\/[^/?#]*$/.test(address);
        const isPath = !isHost && !/[?#]/.test(address);
        // They lead to another address, encoded or not.
        if (isPath && /^\.\.?$/.test(text)) {
          throw new Error(`A value in the path of an address may not be "${text}".`);
        }
        text = encoded(value, helper);
        if (isHost) text = text.replace(/%3A/g, ':').replace(/%5B/g, '[').replace(/%5D/g, ']');
      }
      address += text;
      return text;
    },
  };
}

/** Slack reads these as the beginning of a link or of a call to everybody. */
export const slackEscape = (text: string): string =>
  text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');

/** A message to Slack: its author may write such marks, and no value can. */
export const inSlack: ValuePlace = {
  text: (written) => written,
  value: (value) => slackEscape(renderedText(value)),
};

/** The fields of a form, as in "a=1&b=2". A value that comes first may be all of them. */
export function inFormFields(): ValuePlace {
  let hasOwnText = false;
  return {
    text(written) {
      hasOwnText ||= written.trim() !== '';
      return written;
    },
    value: (value, helper) => (hasOwnText ? encoded(value, helper) : renderedText(value)),
  };
}

/** Has the variables that hold the values. */
export interface CommandPlace extends ValuePlace {
  readonly variables: Readonly<Record<string, string>>;
}

/** A command: the shell reads each value from a variable, and never as a part of the command. */
export function inCommand(name: string): CommandPlace {
  const variables: Record<string, string> = {};
  let quote = '';
  let escaped = false;
  return {
    variables,
    text(written) {
      for (const character of written) {
        if (escaped) escaped = false;
        else if (character === '\\' && quote !== "'") escaped = true;
        else if (quote) quote = character === quote ? '' : quote;
        else if (character === '"' || character === "'") quote = character;
      }
      return written;
    },
    value(value) {
      const text = renderedText(value).replaceAll('\0', '');
      if (!text) return '';
      const variable = `ORVANE_${name}_${Object.keys(variables).length + 1}`;
      variables[variable] = text;
      if (quote === '"') return `\${${variable}}`;
      return quote ? `'"\${${variable}}"'` : `"\${${variable}}"`;
    },
  };
}

/** The same for Windows, whose shell reads variables as parts of the command. */
export function inWindowsCommand(): ValuePlace {
  return {
    text: (written) => written,
    value(value) {
      const text = renderedText(value);
      if (!/["%!^&|<>()\r\n\0]/.test(text)) return text;
      throw new Error(
        'A value in this command holds characters that Windows would run as a part of it, such as & or a quote. Hand it over in a file, or in a variable of the step.',
      );
    },
  };
}
