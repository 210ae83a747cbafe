import {
  Directive,
  ElementRef,
  Injector,
  afterNextRender,
  computed,
  inject,
  linkedSignal,
  signal,
} from '@angular/core';

import type { JsonRecord } from '#shared/workflow/json-value';

import { failureText } from '../../../../services/failure-text';
import { ManifestEditing } from '../manifest-editing';

/** A part of the manifest that can be read, and changed in a form that takes its place. */
@Directive()
export abstract class ManifestBlock<Form extends object> {
  protected readonly manifest = inject(ManifestEditing);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly injector = inject(Injector);
  private opener = '';

  /** What was typed. It goes with the manifest that it is about. */
  protected readonly form = linkedSignal<number, Form | null>({
    source: this.manifest.visit,
    computation: () => null,
  });
  protected readonly error = signal('');
  readonly isEditing = computed(() => this.form() !== null);

  /** `opener` finds the button that gets the focus back. */
  protected open(fill: (manifest: JsonRecord) => Form, opener = '.opener'): void {
    const manifest = this.manifest.parsedManifest();
    if (!manifest) return;
    this.error.set('');
    this.form.set(fill(manifest));
    this.opener = opener;
    this.focus('form :is(input, textarea)');
  }

  protected set(changes: Partial<Form>): void {
    this.form.update((form) => form && { ...form, ...changes });
  }

  protected cancel(): void {
    this.form.set(null);
    this.focus(this.opener);
  }

  /** A form that is refused stays, with the reason. */
  protected apply(edit: (manifestText: string, form: Form) => string): void {
    const form = this.form();
    if (!form) return;
    try {
      this.manifest.edit((manifestText) => edit(manifestText, form));
      this.cancel();
    } catch (error) {
      this.error.set(failureText(error, 'This could not be saved.'));
    }
  }

  private focus(selector: string): void {
    const focus = () => {
      this.element.querySelector('form')?.scrollIntoView({ block: 'nearest' });
      this.element.querySelector<HTMLElement>(selector)?.focus();
    };
    afterNextRender(focus, { injector: this.injector });
  }
}
