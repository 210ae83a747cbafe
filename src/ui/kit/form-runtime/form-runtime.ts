import {
  Component,
  ElementRef,
  Injector,
  afterNextRender,
  computed,
  effect,
  inject,
  input,
  linkedSignal,
  output,
  signal,
  untracked,
} from '@angular/core';

import { inspectFormHealth } from '#shared/forms/health/inspect-form';
import type { FormValidationError } from '#shared/forms/evaluation/validate-values';
import type { FormValues } from '#shared/forms/form-values';
import { valueOfKey } from '#shared/forms/form-values';
import { normalizeCatalogConfig } from '#shared/forms/catalog/catalog-config';
import type { AppFormField, FormLayout } from '#shared/records/app';

import { failureText } from '../../services/failure-text';
import { IconComponent } from '../icon/icon';
import { formatShortcutLabel } from '../keyboard/platform';
import { FieldErrorComponent } from '../small/field-error';
import { TabDirective, TabsDirective } from '../tabs/tabs';
import { CatalogPreviewComponent } from './catalog/catalog-preview';
import { FieldControls } from './field-control';
import { FIELD_LOOKS } from './field-look';
import { fieldLooks } from './fields/field-components';
import { FormFieldComponent } from './form-field';
import { type FormRunPayload, FormSession } from './form-session';
import { accentColors } from './layout/accent-colors';
import { FormGroupComponent } from './layout/form-group';
import { FormResultComponent } from './layout/form-result';
import { FormReviewComponent } from './layout/form-review';
import { FormStepsComponent } from './layout/form-steps';

/** Values to begin with. They are taken once for each token. */
export interface FormPrefill {
  readonly token: string | number;
  readonly values: Readonly<FormValues>;
}

/**
 * The form of an app, for people who fill it in. It checks and calculates while they type. Whoever
 * places it starts the run, says that it is `submitting`, and hands the result back.
 */
@Component({
  selector: 'qx-form-runtime',
  imports: [
    CatalogPreviewComponent,
    FieldErrorComponent,
    FormFieldComponent,
    FormGroupComponent,
    FormResultComponent,
    FormReviewComponent,
    FormStepsComponent,
    IconComponent,
    TabDirective,
    TabsDirective,
  ],
  providers: [FormSession, FieldControls, { provide: FIELD_LOOKS, useValue: fieldLooks }],
  host: {
    '[class.has-stepper]': 'session.isStepper()',
    '[class.has-columns]': 'hasResultColumn() || session.workbenchField() !== undefined',
    '[class.vertical]': "session.layout()?.orientation === 'vertical'",
    '[class.spacing-compact]': "session.layout()?.spacing === 'compact'",
    '[class.spacing-spacious]': "session.layout()?.spacing === 'spacious'",
    '[class.compact]': 'compact()',
    '[class.sticky-actions]': 'stickyActions()',
    '[style]': 'accent()',
    '(keydown.control.enter)': 'proceed($event)',
    '(keydown.meta.enter)': 'proceed($event)',
  },
  templateUrl: './form-runtime.html',
  styleUrl: './form-runtime.css',
})
export class FormRuntimeComponent {
  protected readonly session = inject(FormSession);
  private readonly injector = inject(Injector);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  readonly fields = input<readonly AppFormField[]>([]);
  readonly layout = input<FormLayout | null>();
  /** The run is being launched. */
  readonly submitting = input(false);
  readonly submitLabel = input('');
  readonly runningLabel = input('Running workflow...');
  /** Shows the form without anything that would run it. */
  readonly preview = input(false);
  readonly compact = input(false);
  readonly stickyActions = input(false);
  /** What the application knows, for fields that ask for it. */
  readonly context = input<Readonly<FormValues>>({});
  /** The app that the form is of: what one from the marketplace may load is limited. */
  readonly appId = input('');
  /** Names the draft of this form. Without it nothing is kept. */
  readonly draftKey = input('');
  readonly prefill = input<FormPrefill | null>();
  readonly result = input('');
  /** The last run that came to a good end. With a new one, what was entered has done its work. */
  readonly finishedRun = input('');
  readonly resultFormat = input('text');
  readonly run = output<FormRunPayload>();

  protected readonly accent = computed(() => accentColors(this.layout()?.accentColor));
  protected readonly healthErrors = computed(
    () =>
      inspectFormHealth(this.fields(), this.layout()).filter(({ severity }) => severity === 'error')
        .length,
  );
  protected readonly submitKeys = formatShortcutLabel('mod+Enter');
  protected readonly effectiveSubmitLabel = computed(
    () => this.submitLabel() || this.layout()?.submitLabel || 'Submit',
  );
  private readonly isReadingFiles = signal(false);
  protected readonly isBusy = computed(() => this.submitting() || this.isReadingFiles());

  private readonly isWorkbench = computed(() => this.session.workbenchField() !== undefined);
  protected readonly workbenchPreview = computed(
    () => normalizeCatalogConfig(this.session.workbenchField()?.catalog).preview,
  );
  protected readonly workbenchSelection = computed(() =>
    valueOfKey(this.session.runValues(), this.session.workbenchField()?.key ?? ''),
  );
  private readonly isSplit = computed(() => this.layout()?.mode === 'split' && !this.isWorkbench());
  /** A design and what a run made of it share one place. */
  protected readonly hasBoth = computed(
    () =>
      this.isWorkbench() &&
      this.workbenchPreview().mode !== 'none' &&
      (this.submitting() || this.result() !== ''),
  );
  /** What is news comes first: a run with its result, then what is entered after it. */
  protected readonly showsResult = linkedSignal<unknown[], boolean>({
    source: () => [this.session.entries(), this.submitting(), this.result()],
    computation: ([entries], before) => !before || before.source[0] === entries,
  });
  protected readonly hasResultColumn = computed(() => {
    if (this.hasBoth()) return this.showsResult();
    return this.isSplit() || (this.isWorkbench() && this.workbenchPreview().mode === 'none');
  });

  private appliedPrefillToken: FormPrefill['token'] | undefined;

  constructor() {
    effect(() => {
      const setup = { fields: this.fields(), layout: this.layout(), context: this.context() };
      this.session.open(setup, this.draftKey(), this.appId());
    });
    effect(() => {
      const prefill = this.prefill();
      if (!prefill || this.fields().length === 0) return;
      if (prefill.token === this.appliedPrefillToken) return;
      this.appliedPrefillToken = prefill.token;
      untracked(() => this.session.prefill(prefill.values));
    });
    effect(() => {
      this.finishedRun();
      untracked(() => this.session.forgetSentDraft());
    });
  }

  /** Whether leaving the form loses something: drafts keep no files and no secrets. */
  holdsUnkept(): boolean {
    return this.session.holdsUnkept();
  }

  /** The next step, or the run. */
  protected proceed(event: Event): void {
    event.preventDefault();
    if (this.session.isStepper() && !this.session.isLastStep()) this.next();
    else if (!this.preview()) void this.submit();
  }

  protected next(): void {
    const mistake = this.session.goStep(this.session.step() + 1);
    if (mistake) this.reportValidationError(mistake);
    else this.showTop();
  }

  protected back(): void {
    this.session.goStep(this.session.step() - 1);
    this.showTop();
  }

  protected async submit(): Promise<void> {
    if (this.isBusy()) return;
    const [mistake] = this.session.check();
    if (mistake) return this.reportValidationError(mistake);
    this.isReadingFiles.set(true);
    try {
      const payload = await this.session.payload();
      this.run.emit(payload);
    } catch (error) {
      this.session.error.set(failureText(error, 'The files could not be read.'));
    } finally {
      this.isReadingFiles.set(false);
    }
  }

  /** Leads the user to what is wrong. */
  protected reportValidationError(mistake: FormValidationError): void {
    this.session.seek(mistake);
    this.afterDrawing(() => {
      const place =
        this.find('data-validation-path', mistake.path) ??
        this.find('data-field-id', mistake.fieldId);
      // It may concern a field that this form does not show.
      if (!place) return this.session.error.set(mistake.message);
      const isCalm = matchMedia('(prefers-reduced-motion: reduce)').matches;
      place.scrollIntoView({ block: 'center', behavior: isCalm ? 'auto' : 'smooth' });
      place
        .querySelector<HTMLElement>('.control :is(input:not([hidden]), textarea, select, button)')
        ?.focus({ preventScroll: true });
    });
  }

  private find(attribute: string, value: string | undefined): HTMLElement | null {
    return value === undefined
      ? null
      : this.element.querySelector(`[${attribute}="${CSS.escape(value)}"]`);
  }

  /** A new step begins at its top: the next Tab leads to its first field. */
  private showTop(): void {
    this.afterDrawing(() => {
      const step = this.element.querySelector<HTMLElement>('.form');
      step?.scrollIntoView({ block: 'nearest' });
      step?.focus({ preventScroll: true });
    });
  }

  private afterDrawing(act: () => void): void {
    afterNextRender(act, { injector: this.injector });
  }
}
