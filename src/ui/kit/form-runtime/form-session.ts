import { DestroyRef, Injectable, computed, inject, signal, untracked } from '@angular/core';

import { IPC } from '#shared/channels';
import { computeFormValues } from '#shared/forms/evaluation/compute-values';
import type { FieldRuntimeState } from '#shared/forms/evaluation/runtime-state';
import { computeRuntimeState } from '#shared/forms/evaluation/runtime-state';
import type { FormValidationError } from '#shared/forms/evaluation/validate-values';
import { validateFormValues } from '#shared/forms/evaluation/validate-values';
import { fieldTypeFacts, isInput } from '#shared/forms/field-types';
import {
  coerceFieldValue,
  isUnanswered,
  replaceSecrets,
  secretsIn,
  submittedValue,
} from '#shared/forms/field-value';
import type { FormValues } from '#shared/forms/form-values';
import { fieldsById, fieldValueById, valueOfKey } from '#shared/forms/form-values';
import type { AppFormField } from '#shared/records/app';
import type { Attachment } from '#shared/records/attachment';

import { IpcClient } from '../../services/ipc-client';
import type { FieldSettings } from './field-settings';
import {
  type RuntimeGroup,
  type RuntimeStep,
  areSameGroups,
  runtimeGroups,
  runtimeSteps,
  visibleGroups,
} from './layout/runtime-steps';
import { type Choice, dynamicOptionMessage, runtimeOptions } from './values/choices';
import { FormDraft } from './values/draft';
import { type ChosenFiles, fileToAttachment, fileValidationErrors } from './values/files';
import { type FormSetup, firstValues } from './values/first-values';
import { OptionLookups } from './values/lookups';

/** What a filled-in form gives to the run of its app. */
export interface FormRunPayload {
  /** By the keys of the fields. */
  readonly values: FormValues;
  readonly attachments: readonly Attachment[];
}

const NO_FORM: FormSetup = { fields: [], layout: null, context: {} };
const HIDDEN: FieldRuntimeState = {
  visible: false,
  enabled: false,
  required: false,
  readOnly: false,
  options: undefined,
};

/**
 * The values, errors and steps of one form while it is filled in. Whoever draws the form reads them
 * here, and changes values with `set`; rules, calculations and lookups follow by themselves.
 */
@Injectable()
export class FormSession {
  private readonly ipc = inject(IpcClient);
  private readonly setup = signal(NO_FORM);
  private readonly values = signal<FormValues>({});
  private readonly errors = signal<readonly FormValidationError[]>([]);
  private readonly files = signal<ChosenFiles>(new Map());
  private readonly lookups = new OptionLookups((provider, argument) =>
    this.ipc.invoke(IPC.apps.formOptions, { provider, argument }),
  );
  /** Until something is entered again. */
  private readonly beforeReset = signal<{ values: FormValues; files: ChosenFiles } | undefined>(
    undefined,
  );
  readonly canUndoReset = computed(() => this.beforeReset() !== undefined);
  private draft = new FormDraft('');
  /** A run has taken all that was entered. */
  private isSent = false;
  /** By field, what its source held at the last change. */
  private sourceSnapshots = new Map<string, string>();

  /** The app that the form is of, if it is stored. */
  readonly appId = signal('');
  readonly fields = computed(() => this.setup().fields);
  readonly layout = computed(() => this.setup().layout);
  readonly runValues = this.values.asReadonly();
  readonly validationErrors = this.errors.asReadonly();
  /** Another number each time something is entered beside the workbench's catalog. */
  readonly entries = signal(0);
  /** What is wrong with the form as a whole. */
  readonly error = signal('');
  /** The mistake that the user is led to. */
  readonly sought = signal<FormValidationError | undefined>(undefined);
  readonly runtimeState = computed(() =>
    computeRuntimeState(this.fields(), this.layout(), this.runValues()),
  );
  /** For what shows values of other fields: passwords and PINs are dots. */
  readonly shownValues = computed(() =>
    replaceSecrets(this.fields(), this.runValues(), () => '••••••••'),
  );

  /** Stands in a column of its own. */
  readonly workbenchField = computed(() =>
    this.layout()?.mode === 'workbench'
      ? this.fields().find(({ type }) => type === 'catalog')
      : undefined,
  );
  private readonly groups = computed(() => runtimeGroups(this.fields(), this.layout()));
  private readonly hiddenPages = computed(() =>
    [...this.runtimeState().pages].flatMap(([id, { visible }]) => (visible ? [] : id)).join('\n'),
  );
  readonly steps = computed(() => {
    const hidden = this.hiddenPages().split('\n');
    return runtimeSteps(this.groups(), this.layout(), (id) => !hidden.includes(id));
  });
  readonly isStepper = computed(() => {
    const { mode, pages = [] } = this.layout() ?? {};
    const mayStep = mode === 'stepper' || pages.length > 1;
    return !this.workbenchField() && mode !== 'split' && mayStep && this.steps().length > 1;
  });
  private readonly chosenStep = signal(0);
  /** Rules may have removed the steps behind it. */
  readonly step = computed(() =>
    this.isStepper() ? Math.min(this.chosenStep(), this.steps().length - 1) : 0,
  );
  readonly currentStep = computed(() => this.steps()[this.step()]);
  readonly isLastStep = computed(() => this.step() >= this.steps().length - 1);
  readonly visibleGroups = computed(() => this.drawnGroups(), { equal: areSameGroups });

  private drawnGroups(): RuntimeGroup[] {
    const current = this.currentStep();
    const later = this.isStepper() ? [] : this.steps().slice(1);
    const drawn = later.some((step) => this.asksFor(step)) ? later : [];
    return [...(current ? [current] : []), ...drawn].flatMap((step) =>
      visibleGroups(step, this.runtimeState(), this.workbenchField()).map((group) =>
        // A section can have fields on several pages.
        step === current ? group : { ...group, id: `${group.id} ${step.id}` },
      ),
    );
  }

  /** Beside a result there are no steps, and a field that nobody sees would refuse every run. */
  private asksFor(step: RuntimeStep): boolean {
    return visibleGroups(step, this.runtimeState(), undefined)
      .flatMap(({ fields }) => fields)
      .some(({ id, type }) => isInput(type) && this.stateOf(id).required);
  }

  /** How many of the fields that must be filled in are. */
  readonly requiredStats = computed(() => {
    const required = this.steps()
      .flatMap((step) => visibleGroups(step, this.runtimeState(), undefined))
      .flatMap(({ fields }) => fields)
      .filter(({ id, type }) => isInput(type) && this.stateOf(id).required);
    const values = this.runValues();
    const filled = required.filter((field) => !isUnanswered(field, valueOfKey(values, field.key)));
    return { total: required.length, filled: filled.length };
  });

  constructor() {
    inject(DestroyRef).onDestroy(() => this.draft.flush());
  }

  /** Takes a form, or another state of the same one: what was entered into its fields stays. */
  open(setup: FormSetup, draftKey: string, appId = ''): void {
    untracked(() => {
      this.appId.set(appId);
      this.draft.flush();
      this.draft = new FormDraft(draftKey);
      this.setup.set(setup);
      this.initValues();
    });
  }

  private initValues(reset = false): void {
    const kept = reset ? {} : this.values();
    this.values.set(firstValues(this.setup(), kept, reset ? {} : this.draft.read()));
    if (reset) {
      this.files.set(new Map());
      this.sourceSnapshots.clear();
      this.errors.set([]);
      this.error.set('');
      this.chosenStep.set(0);
    }
    this.valueChanged();
  }

  reset(): void {
    const before = { values: this.values(), files: this.files() };
    this.initValues(true);
    this.keepDraft();
    this.beforeReset.set(before);
  }

  undoReset(): void {
    const before = this.beforeReset();
    if (!before) return;
    this.files.set(before.files);
    this.applyValuesPatch(before.values);
  }

  /** Begins again, with these values in the place of first ones. Others than those of fields are left out. */
  prefill(given: Readonly<FormValues>): void {
    this.initValues(true);
    this.take(structuredClone(given));
    // Choices that depend on prefilled fields are prefilled too, not outdated.
    this.sourceSnapshots.clear();
    this.valueChanged();
    this.keepDraft();
  }

  set(key: string, value: unknown): void {
    this.applyValuesPatch({ [key]: value });
  }

  /** Several values at once, by the keys of their fields. */
  applyValuesPatch(patch: Readonly<FormValues>): void {
    this.beforeReset.set(undefined);
    // That also keeps its own text up to date.
    const isOfCatalog = Object.keys(patch).every((key) => key === this.workbenchField()?.key);
    if (!isOfCatalog) this.entries.update((count) => count + 1);
    this.take(patch);
    this.valueChanged(patch);
    this.keepDraft();
  }

  /** Values from anywhere become those that the controls edit. */
  private take(given: Readonly<FormValues>): void {
    const taken = this.fields()
      .filter(({ key }) => Object.hasOwn(given, key))
      .map((field) => [field.key, coerceFieldValue(field, given[field.key])]);
    this.values.update((values) => ({ ...values, ...Object.fromEntries(taken) }));
  }

  private valueChanged(given: Readonly<FormValues> = {}): void {
    const { fields, layout } = this.setup();
    const values = computeFormValues(fields, layout, this.withoutOutdatedChoices(given));
    this.values.set(values);
    if (this.errors().length > 0) this.errors.set(validateFormValues(fields, layout, values));
    this.lookups.sync(fields, values);
  }

  /** Only of what somebody has entered: a form that was merely looked at begins anew. */
  private keepDraft(): void {
    this.isSent = false;
    this.draft.keep(this.setup(), this.values());
  }

  /** Whether it holds something that no draft keeps: a file or a secret. */
  holdsUnkept(): boolean {
    const hasFiles = [...this.files().values()].some((files) => files.length > 0);
    return hasFiles || secretsIn(this.fields(), this.values()).length > 0;
  }

  /** What was chosen from a list that is another one now says nothing any more. */
  private withoutOutdatedChoices(given: Readonly<FormValues>): FormValues {
    const values = { ...this.values() };
    const byId = fieldsById(this.fields());
    for (const { id, key, type, multiple, options, optionSource } of this.fields()) {
      if (!optionSource?.source) continue;
      const isLookedUp = optionSource.type === 'runtime';
      if (optionSource.type !== 'field' && !isLookedUp) continue;
      const now = JSON.stringify(fieldValueById(byId, values, optionSource.source)) ?? '';
      const before = this.sourceSnapshots.get(id);
      this.sourceSnapshots.set(id, now);
      if (before === undefined || before === now || Object.hasOwn(given, key)) continue;
      if (optionSource.clearWhenSourceChanges === false) continue;
      // A lookup adds to what the field offers in any case.
      if (isLookedUp && options?.some((option) => option === values[key])) continue;
      values[key] = multiple || fieldTypeFacts(type).first === 'list' ? [] : '';
    }
    return values;
  }

  stateOf(fieldId: string): FieldRuntimeState {
    return this.runtimeState().fields.get(fieldId) ?? HIDDEN;
  }

  choicesOf(field: FieldSettings): Choice[] {
    return runtimeOptions(field, this.stateOf(field.id).options, {
      fields: this.fields(),
      values: this.runValues(),
      context: this.setup().context,
      found: this.lookups.of(field.id).options,
    });
  }

  /** Why a field has nothing to choose from. */
  choiceHint(field: FieldSettings): string {
    if (!field.optionSource) return '';
    const { argument, isLoading, error = '' } = this.lookups.of(field.id);
    const lookup = { isLoading, message: error, hasArgument: argument !== '' };
    return dynamicOptionMessage(field, this.choicesOf(field).length, lookup);
  }

  filesOf(key: string): readonly File[] {
    return this.files().get(key) ?? [];
  }

  /** Files travel beside the values, which have their names. */
  setFile(key: string, files: readonly File[]): void {
    this.files.update((chosen) => new Map(chosen).set(key, files));
    this.set(
      key,
      files.map(({ name }) => name),
    );
  }

  /** Forward only past steps that are right. Answers the first mistake in the way. */
  goStep(wanted: number): FormValidationError | undefined {
    // Beside a result, pages are no steps: nothing leads on from the first one.
    while (this.isStepper() && this.step() < wanted) {
      const mistake = this.validateCurrentStep();
      if (mistake) return mistake;
      this.chosenStep.set(this.step() + 1);
    }
    this.chosenStep.set(wanted);
    return undefined;
  }

  private validateCurrentStep(): FormValidationError | undefined {
    const fields = this.currentStep()?.groups.flatMap((group) => group.fields) ?? [];
    const ids = new Set(fields.map(({ id }) => id));
    return this.check(({ fieldId }) => ids.has(fieldId))[0];
  }

  /** Shows all that is wrong with the form, or with a part of it. */
  check(concerns: (error: FormValidationError) => boolean = () => true): FormValidationError[] {
    this.error.set('');
    const { fields, layout } = this.setup();
    const errors = [
      ...validateFormValues(fields, layout, this.values()),
      ...fileValidationErrors(fields, this.files()),
    ].filter(concerns);
    this.errors.set(errors);
    return errors;
  }

  /** Turns to the step with the mistake, and to its section and row, which may be folded. */
  seek(mistake: FormValidationError): void {
    const step = this.steps().findIndex(({ groups }) =>
      groups.some(({ fields }) => fields.some(({ id }) => id === mistake.fieldId)),
    );
    if (step !== -1) this.chosenStep.set(step);
    this.sought.set(mistake);
  }

  /** Fails when a file can't be read. */
  async payload(): Promise<FormRunPayload> {
    const files = [...this.files()].flatMap(([key, chosen]) =>
      chosen.map((file) => fileToAttachment(key, file)),
    );
    const attachments = await Promise.all(files);
    this.isSent = true;
    return { values: this.normalizedValues(), attachments };
  }

  private normalizedValues(): FormValues {
    const values = this.values();
    const submitted = this.fields()
      .map((field) => {
        const value = valueOfKey(values, field.key);
        return [field.key, submittedValue(this.withOffered(field), value)] as const;
      })
      .filter(([, value]) => value !== undefined);
    return Object.fromEntries(submitted);
  }

  /** A map of choices has a member for each that was offered, wherever it came from. */
  private withOffered(field: AppFormField): AppFormField {
    if (field.valueMode !== 'boolean-map') return field;
    const offered = this.choicesOf(field).map(({ value }) => value);
    return { ...field, options: [...new Set([...(field.options ?? []), ...offered])] };
  }

  /** Once a run has come to a good end. What was entered since it began is kept. */
  forgetSentDraft(): void {
    if (this.isSent) this.draft.remove();
  }
}
