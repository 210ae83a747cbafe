/*
 * Lets the user tick the capabilities of one model and closes with them. The selection starts from
 * the present use, or from the suggestion if there is none, and each change to it passes through a
 * filter that drops disabled capabilities. Saving by button or by Enter needs at least one choice;
 * cancelling gives null.
 */
import { DIALOG_DATA, DialogRef } from '@angular/cdk/dialog';
import { Component, computed, inject, signal } from '@angular/core';

import { MODEL_CAPABILITY_SHORT_LABELS } from '#shared/ai/model-capabilities';
import { MODEL_CAPABILITIES, type ModelCapability } from '#shared/records/provider';

import { IconComponent } from '../../../kit/icon/icon';
import { IconButtonComponent } from '../../../kit/icon/icon-button';

/**
 * The optional fields belong together: one names what is ruled out, the other tells the user why.
 */
export interface ModelClassificationDialogData {
  readonly model: string;
  readonly agentLabel: string;
  readonly suggested: readonly ModelCapability[];
  /** What the model is used for now. */
  readonly current: readonly ModelCapability[];
  /** Whether the suggestion comes from running the model, and not from its name. */
  readonly measured: boolean;
  readonly disabledCapabilities?: readonly ModelCapability[];
  /** Why those cannot be chosen. */
  readonly disabledNote?: string;
}

/**
 * The record type demands a text for each capability, so adding one to ModelCapability fails to
 * compile until it is described here.
 */
const MODEL_CAPABILITY_HELP: Readonly<Record<ModelCapability, string>> = {
  general: 'Chat, the Assistant, and generating Workflows and Apps.',
  coding: 'Building projects — writing and repairing real files.',
  reasoning: 'Multi-step planning where the answer needs working out.',
  vision: 'Reading images and screenshots.',
  embedding: 'Indexing documents for Knowledge search. Embedding models do only this.',
};

/** Asks what a model is for. It closes with the chosen capabilities, or with null. */
@Component({
  selector: 'qx-model-classification-dialog',
  imports: [IconButtonComponent, IconComponent],
  host: {
    class: 'qx-dialog',
    role: 'dialog',
    'aria-labelledby': 'classification-title',
    'aria-describedby': 'classification-instruction',
  },
  templateUrl: './model-classification-dialog.html',
  styleUrl: './model-classification-dialog.css',
})
export class ModelClassificationDialogComponent {
  /**
   * Must stay above the selection, whose initial value already reads it through the filter while
   * the fields are being set up.
   */
  protected readonly data = inject<ModelClassificationDialogData>(DIALOG_DATA);
  private readonly dialog = inject<DialogRef<readonly ModelCapability[] | null>>(DialogRef);

  protected readonly capabilities = MODEL_CAPABILITIES;
  protected readonly labels = MODEL_CAPABILITY_SHORT_LABELS;
  protected readonly help = MODEL_CAPABILITY_HELP;

  /** What cannot be chosen cannot be unticked either, so it never is among them. */
  protected readonly selected = signal<ReadonlySet<ModelCapability>>(
    this.allowed(this.data.current.length > 0 ? this.data.current : this.data.suggested),
  );
  protected readonly chosenCount = computed(() => this.selected().size);

  constructor() {
    this.dialog.keydownEvents.subscribe((event) => this.onKey(event));
  }

  protected isDisabled(capability: ModelCapability): boolean {
    // Without a list of disabled capabilities, everything can be chosen.
    return this.data.disabledCapabilities?.includes(capability) ?? false;
  }

  protected toggle(capability: ModelCapability): void {
    const selected = this.selected();
    // Builds a new set each time, since a signal compares by identity and would not notice a
    // change inside the old one. Toggling a disabled capability adds it to the array, and the
    // filter takes it out again.
    this.selected.set(
      this.allowed(
        selected.has(capability)
          ? [...selected].filter((each) => each !== capability)
          : [...selected, capability],
      ),
    );
  }

  protected useSuggestion(): void {
    // Replaces the selection instead of adding to it, so ticks made by hand are lost unless they
    // are suggested too.
    this.selected.set(this.allowed(this.data.suggested));
  }

  /** Enter does the likely thing, unless it presses a button. */
  private onKey(event: KeyboardEvent): void {
    // A focused button handles Enter by itself. Without this check, Enter on a cancel button would
    // save.
    if (event.key !== 'Enter' || event.target instanceof HTMLButtonElement) return;
    event.preventDefault();
    this.save();
  }

  protected save(): void {
    // Needed for the way through Enter, which does not depend on the state of any button.
    if (this.chosenCount() === 0) return;
    // Filters the full list instead of spreading the set, so the result has a fixed order: ticking
    // Vision and then Chat still gives general before vision.
    this.dialog.close(MODEL_CAPABILITIES.filter((each) => this.selected().has(each)));
  }

  protected cancel(): void {
    // The service that asks the question treats null, a missing value and an empty list alike.
    this.dialog.close(null);
  }

  private allowed(capabilities: readonly ModelCapability[]): ReadonlySet<ModelCapability> {
    return new Set(capabilities.filter((each) => !this.isDisabled(each)));
  }
}
