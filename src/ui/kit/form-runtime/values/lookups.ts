import { signal } from '@angular/core';

import type { FormOptions } from '#shared/forms/form-options';
import type { FormValues } from '#shared/forms/form-values';
import { fieldsById, fieldValueById, valueText } from '#shared/forms/form-values';
import type { AppFormField } from '#shared/records/app';

interface Lookup extends FormOptions {
  readonly argument: string;
  readonly isLoading: boolean;
}

const NONE: Lookup = { argument: '', isLoading: false, options: [] };

/** The choices that are looked up by what another field holds. */
export class OptionLookups {
  /** By the ids of the fields. */
  private readonly lookups = signal<ReadonlyMap<string, Lookup>>(new Map());

  constructor(private readonly ask: (provider: string, argument: string) => Promise<FormOptions>) {}

  of(fieldId: string): Lookup {
    return this.lookups().get(fieldId) ?? NONE;
  }

  /** Looks up again wherever the source holds something else than the last time. */
  sync(fields: readonly AppFormField[], values: Readonly<FormValues>): void {
    for (const { id, optionSource } of fields) {
      const { type, provider, source } = optionSource ?? {};
      if (type !== 'runtime' || !provider) continue;
      const given = source && fieldValueById(fieldsById(fields), values, source);
      const argument = valueText(given).trim();
      if (argument !== this.of(id).argument) void this.look(id, provider, argument);
    }
  }

  private async look(id: string, provider: string, argument: string): Promise<void> {
    this.put(id, { ...NONE, argument, isLoading: argument !== '' });
    if (!argument) return;
    const found = await this.ask(provider, argument).catch(() => ({
      options: [],
      error: 'That list could not be loaded. Type the value instead.',
    }));
    // The source may hold something else by now.
    if (this.of(id).argument === argument) this.put(id, { ...found, argument, isLoading: false });
  }

  private put(id: string, lookup: Lookup): void {
    this.lookups.update((lookups) => new Map(lookups).set(id, lookup));
  }
}
