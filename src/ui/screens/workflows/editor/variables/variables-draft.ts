/*
 * Turns edits from the form or the JSON text into a new set of variables, checks it against the
 * schema and only then writes it into the open workflow. Form edits go through attempt, which
 * keeps a refused text with its reason beside the field; the JSON text has its own typed text and
 * error. What the form shows is the model's variables with the refused texts laid over them.
 * Loading another definition clears all of this.
 */
import { Injectable, computed, inject, linkedSignal } from '@angular/core';

import { type JsonRecord, isRecord, readExactJson } from '#shared/workflow/json-value';
import { workflowVariablesSchema } from '#shared/workflow/variables';

import { failureText } from '../../../../services/failure-text';
import { freeName } from '../../editing/free-name';
import { OpenWorkflow } from '../open-workflow';
import {
  type VariableType,
  convertValue,
  previewOf,
  renameKey,
  textOfValue,
  typeOfValue,
  valueOfText,
} from './variable-values';

/** What was typed and cannot be kept, with the reason. */
interface RefusedText {
  readonly text: string;
  readonly message: string;
}

/**
 * Edits the variables of the open workflow, by form or as text. What the rules refuse stays as it was
 * typed, and the workflow stays as it is, until it is mended or another definition is loaded.
 */
@Injectable()
export class VariablesDraft {
  private readonly open = inject(OpenWorkflow);

  /**
   * A workflow without variables, or no workflow at all, reads as an empty record.
   */
  private readonly variables = computed((): JsonRecord => this.open.model()?.variables ?? {});
  /**
   * Null lets the JSON text follow the model. A string is shown exactly as typed, valid or not, so
   * that the text is not reformatted under the cursor.
   */
  private readonly typedJson = linkedSignal<number, string | null>({
    source: this.open.loads,
    computation: () => null,
  });
  private readonly jsonError = linkedSignal<number, string | null>({
    source: this.open.loads,
    computation: () => null,
  });
  /** By the name of the variable and the field. */
  private readonly refused = linkedSignal<number, ReadonlyMap<string, RefusedText>>({
    source: this.open.loads,
    computation: () => new Map(),
  });

  readonly variablesJson = computed(
    () => this.typedJson() ?? JSON.stringify(this.variables(), null, 2),
  );
  /** While there is one, the workflow cannot be saved. */
  readonly variablesError = computed(
    () => this.jsonError() ?? [...this.refused().values()][0]?.message ?? null,
  );
  readonly isJsonWrong = computed(() => this.jsonError() !== null);

  readonly variableEntries = computed(() =>
    Object.entries(this.variables()).map(([key, value]) => {
      // The places are the key, a space and the field, such as "limit value" for the value of
      // "limit".
      const [name, text] = (['name', 'value'] as const).map((field) =>
        this.refused().get(`${key} ${field}`),
      );
      // The type and the preview come from the stored value, while name and text prefer what was
      // refused. A row can thus show a wrong text beside the preview of the last good value.
      return {
        key,
        type: typeOfValue(value),
        preview: previewOf(value),
        name: name?.text ?? key,
        text: text?.text ?? textOfValue(value),
        isNameWrong: name !== undefined,
        isTextWrong: text !== undefined,
      };
    }),
  );

  addVariable(): void {
    const key = freeName('variable', (name) => Object.hasOwn(this.variables(), name));
    // When the schema refuses the addition, no row exists to show it; the reason then appears
    // through variablesError, until the next successful change drops it.
    this.attempt(key, 'name', key, () => ({ ...this.variables(), [key]: '' }));
  }

  renameVariable(key: string, text: string): void {
    const name = text.trim();
    this.attempt(key, 'name', text, () => {
      // Without this check the rename would lose a value: renaming a to b in {a: 1, b: 2} would
      // leave only {b: 2}. Keeping the own name is allowed.
      if (name !== key && Object.hasOwn(this.variables(), name)) {
        throw new Error(`There is already a variable named "${name}".`);
      }
      return renameKey(this.variables(), key, name);
    });
  }

  /**
   * The old value is converted as far as possible, so "42" becomes the number 42 and "many"
   * becomes 0.
   */
  changeVariableType(key: string, type: VariableType): void {
    this.attempt(key, 'value', '', () => ({
      ...this.variables(),
      [key]: convertValue(this.variables()[key], type),
    }));
  }

  changeVariableValue(key: string, type: VariableType, text: string): void {
    this.attempt(key, 'value', text, () => ({
      ...this.variables(),
      [key]: valueOfText(type, text),
    }));
  }

  removeVariable(key: string): void {
    // Takes the key out into an unused name, which leaves a copy of the others and the model
    // untouched.
    const { [key]: _removed, ...others } = this.variables();
    this.commitVariables(others);
  }

  /** Takes the text as it stands, and the workflow with it when it is valid. */
  updateVariables(text: string): void {
    // Set before the check, so that a text which cannot be read stays in the field.
    this.typedJson.set(text);
    try {
      const value = readExactJson(text);
      if (!isRecord(value)) throw new Error('Workflow variables must be a JSON object.');
      this.store(parse(value, 'Invalid workflow variables.'));
      this.jsonError.set(null);
      // The text replaced the whole set, so refusals from the form no longer belong to anything.
      this.refused.set(new Map());
    } catch (error) {
      this.jsonError.set(failureText(error, 'Invalid workflow variables.'));
    }
  }

  /**
   * Runs a form edit. A failure in making, checking or storing the variables is kept under the key
   * and field together with the typed text; success clears the refusal of that field alone.
   */
  private attempt(
    key: string,
    field: 'name' | 'value',
    text: string,
    make: () => JsonRecord,
  ): void {
    try {
      this.commitVariables(make());
      this.keepRefused((place) => place !== `${key} ${field}`);
    } catch (error) {
      const message = failureText(error, 'Invalid workflow variable.');
      this.refused.update((refused) => new Map(refused).set(`${key} ${field}`, { text, message }));
    }
  }

  /**
   * The check comes first: if it throws, neither the workflow nor the texts change. After that a
   * form edit wins over the JSON text, even over one that was refused.
   */
  private commitVariables(variables: JsonRecord): void {
    this.store(parse(variables, 'Invalid workflow variable.'));
    this.typedJson.set(null);
    this.jsonError.set(null);
    // Drops the refusals of variables that were removed or renamed. The name is cut at the first
    // space, "limit value" giving "limit", which works for names without a space.
    this.keepRefused((place) => Object.hasOwn(variables, place.replace(/ .*/, '')));
  }

  private keepRefused(isKept: (place: string) => boolean): void {
    this.refused.update((refused) => new Map([...refused].filter(([place]) => isKept(place))));
  }

  private store(variables: JsonRecord): void {
    this.open.edit((workflow) => {
      workflow.variables = variables;
    });
  }
}

/**
 * Answers the data as the schema gives it back, not the input. Of several issues only the first is
 * told.
 */
function parse(variables: JsonRecord, fallback: string): JsonRecord {
  const { data, error } = workflowVariablesSchema.safeParse(variables);
  if (data) return data;
  throw new Error(error?.issues[0]?.message ?? fallback);
}
