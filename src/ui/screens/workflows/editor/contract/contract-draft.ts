/*
 * Keeps two layers for each side of the contract: the value stored in the workflow, and whatever
 * was typed on top of it. Form edits and JSON text both end in one schema check; a pass writes to
 * the workflow, a failure only leaves a note with the input and its message. The public signals
 * prefer the note and fall back to the stored value, so a screen shows refused input without the
 * workflow holding it. A change in the load counter drops the notes.
 */
import { type Signal, Injectable, computed, inject, linkedSignal } from '@angular/core';

import {
  type WorkflowContract,
  type WorkflowContractField,
  workflowContractSchema,
} from '#shared/workflow/definition';

import { failureText } from '../../../../services/failure-text';
import { freeName } from '../../editing/free-name';
import { OpenWorkflow } from '../open-workflow';

export type ContractSide = keyof WorkflowContract;
type Fields = readonly WorkflowContractField[];

/** What was typed on one side and cannot be kept: the fields of the form, or the text. */
interface Refused {
  readonly fields?: Fields;
  readonly text?: string;
  readonly message?: string;
}

const UNTOUCHED: Readonly<Record<ContractSide, Refused>> = { inputs: {}, outputs: {} };

/**
 * Edits what the open workflow takes and gives when another one calls it, by form or as text. What
 * the rules refuse stays as it was typed, and the workflow stays as it is.
 */
@Injectable()
export class ContractDraft {
  private readonly open = inject(OpenWorkflow);
  private readonly stored = computed(
    () => this.open.model()?.contract ?? { inputs: [], outputs: [] },
  );
  /**
   * A new load count discards what was typed, so refused input for one loaded workflow does not
   * cover the contract of the next.
   */
  private readonly typed = linkedSignal<number, typeof UNTOUCHED>({
    source: this.open.loads,
    computation: () => UNTOUCHED,
  });

  readonly inputs = this.fieldsOf('inputs');
  readonly outputs = this.fieldsOf('outputs');
  readonly contractInputsJson = this.jsonOf('inputs');
  readonly contractOutputsJson = this.jsonOf('outputs');
  readonly fieldCount = computed(() => this.inputs().length + this.outputs().length);
  /** While there is one, the workflow cannot be saved. */
  readonly contractError = computed(
    () => this.typed().inputs.message ?? this.typed().outputs.message ?? null,
  );

  /**
   * Both parts are needed: accepted text is kept without a message, and a refused form edit has a
   * message without text.
   */
  isTextWrong(side: ContractSide): boolean {
    const { text, message } = this.typed()[side];
    return text !== undefined && message !== undefined;
  }

  addContractField(side: ContractSide): void {
    const fields = this[side]();
    // Names are checked against the shown fields, refused ones included, so a new key does not
    // repeat one that is still only typed.
    const key = freeName(side === 'inputs' ? 'input' : 'output', (name) =>
      fields.some((field) => field.key === name),
    );
    const field = { key, type: 'any' as const, required: false, description: '' };
    this.commitContract(side, [...fields, field]);
  }

  patchContractField<Name extends keyof WorkflowContractField>(
    side: ContractSide,
    index: number,
    name: Name,
    value: WorkflowContractField[Name],
  ): void {
    // Starts from the shown fields, so a correction builds on refused input instead of on the
    // stored contract.
    this.commitContract(
      side,
      this[side]().map((field, at) => (at === index ? { ...field, [name]: value } : field)),
    );
  }

  removeContractField(side: ContractSide, index: number): void {
    this.commitContract(
      side,
      this[side]().filter((_, at) => at !== index),
    );
  }

  updateContract(side: ContractSide, text: string): void {
    try {
      const fields: unknown = JSON.parse(text);
      if (!Array.isArray(fields)) throw new Error('Contract must be a JSON array.');
      this.store(side, fields, 'Invalid contract.');
      // The accepted text is kept as typed; without it, the text area would switch to the
      // reformatted JSON of the stored fields.
      this.note(side, { text });
    } catch (error) {
      this.note(side, { text, message: failureText(error, 'Invalid contract.') });
    }
  }

  private commitContract(side: ContractSide, fields: Fields): void {
    try {
      this.store(side, fields, 'Invalid workflow contract.');
      // An empty note clears earlier text and message, so both views of this side read the stored
      // contract again.
      this.note(side, {});
    } catch (error) {
      const message = failureText(error, 'Invalid workflow contract.');
      this.note(side, { fields, message });
    }
  }

  private store(side: ContractSide, fields: unknown, fallback: string): void {
    // The schema judges the whole contract, taking the other side as stored. Refused input over
    // there therefore neither blocks this side nor gets written with it.
    const { data, error } = workflowContractSchema.safeParse({ ...this.stored(), [side]: fields });
    if (!data) throw new Error(error?.issues[0]?.message ?? fallback);
    this.open.edit((workflow) => {
      workflow.contract = data;
    });
  }

  private note(side: ContractSide, refused: Refused): void {
    this.typed.update((typed) => ({ ...typed, [side]: refused }));
  }

  private fieldsOf(side: ContractSide): Signal<Fields> {
    return computed(() => this.typed()[side].fields ?? this.stored()[side]);
  }

  private jsonOf(side: ContractSide): Signal<string> {
    return computed(() => this.typed()[side].text ?? JSON.stringify(this.stored()[side], null, 2));
  }
}
