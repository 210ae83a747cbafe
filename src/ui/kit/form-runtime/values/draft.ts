import { fieldTypeFacts } from '#shared/forms/field-types';
import { replaceSecrets, secretsIn } from '#shared/forms/field-value';
import { type FormValues, mapTexts } from '#shared/forms/form-values';
import type { AppFormField } from '#shared/records/app';
import { redactWith } from '#shared/redaction/known-secrets';
import { recordOf } from '#shared/workflow/json-value';

import { readStored, writeStored } from '../../../services/stored-value';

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
  keep(fields: readonly AppFormField[], values: Readonly<FormValues>): void {
    if (!this.name) return;
    this.write = () => writeStored(this.key, draftOf(fields, values));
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

function draftOf(fields: readonly AppFormField[], values: Readonly<FormValues>): FormValues {
  const kept = fields.filter(({ type }) => {
    const { family, show } = fieldTypeFacts(type);
    return family !== 'files' && show !== 'dots';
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
