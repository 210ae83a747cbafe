import { fieldTypeFacts } from '#shared/forms/field-types';
import { replaceSecrets, secretsIn } from '#shared/forms/field-value';
import { type FormValues, comparableValue, mapTexts } from '#shared/forms/form-values';
import { redactWith } from '#shared/redaction/known-secrets';
import { recordOf } from '#shared/workflow/json-value';

import { readStored, writeStored } from '../../../services/stored-value';
import { type FormSetup, firstValues } from './first-values';

/** Long texts are not written at every key press. */
const PAUSE_MS = 400;

/** An entry that nobody has finished, kept from one showing of its form to the next. */
export class FormDraft {
  private write: (() => void) | undefined;
  private timer: ReturnType<typeof setTimeout> | undefined;

  /** Without a name there is no draft. */
  constructor(private readonly name: string) {}

  read(): FormValues {
    return this.name ? recordOf(readStored(this.key)) : {};
  }

  /** Passwords, PINs and files are never kept. */
  keep(setup: FormSetup, values: Readonly<FormValues>): void {
    if (!this.name) return;
    this.write = () => writeStored(this.key, draftOf(setup, values));
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.flush(), PAUSE_MS);
  }

  flush(): void {
    clearTimeout(this.timer);
    this.write?.();
    this.write = undefined;
  }

  remove(): void {
    clearTimeout(this.timer);
    this.write = undefined;
    if (this.name) writeStored(this.key, null);
  }

  private get key(): string {
    return `orvane:form-draft:${this.name}`;
  }
}

/** What was entered. The other values come from the form, which may say something else tomorrow. */
function draftOf(setup: FormSetup, values: Readonly<FormValues>): FormValues {
  const { fields } = setup;
  const first = firstValues(setup, {}, {});
  const kept = fields.filter(({ key, type }) => {
    const { family, show } = fieldTypeFacts(type);
    const isEntered = comparableValue(values[key]) !== comparableValue(first[key]);
    return isEntered && family !== 'files' && show !== 'dots';
  });
  const chosen = kept.map(({ key }): [string, unknown] => [key, values[key]]);
  const redact = redactWith(secretsIn(fields, values));
  return recordOf(
    mapTexts(
      replaceSecrets(kept, Object.fromEntries(chosen), () => ''),
      (text) => (redact(text) === text ? text : ''),
    ),
  );
}
