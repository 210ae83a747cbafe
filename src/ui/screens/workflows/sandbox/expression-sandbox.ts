/*
 * Evaluates an expression against sample data while either is typed. The typed texts and the
 * evaluated texts are separate signals: an effect copies the first into the second, at once or
 * after a pause, and the computed values for the parsed data, the error and the result follow from
 * the copies. How long the last evaluation took decides whether the next one waits, so typing
 * stays fluent with large data. Presets, helpers and formatting just change the typed texts and
 * leave the rest to the effect.
 */
import { DIALOG_DATA, DialogRef } from '@angular/cdk/dialog';
import {
  Component,
  type ElementRef,
  computed,
  effect,
  inject,
  signal,
  untracked,
  viewChild,
} from '@angular/core';

import { type EvaluationResult, evaluateExpression } from '#shared/expressions/evaluate-expression';
import type { ExpressionPreset } from '#shared/expressions/presets';
import { COMMON_TEMPLATE_HELPERS } from '#shared/templates/helper-names';
import { startOf } from '#shared/text/start-of';

import { IconComponent } from '../../../kit/icon/icon';
import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { CopyButtonComponent } from '../../../kit/small/copy-button';
import type { SandboxDialogData } from './open-sandbox-dialog';
import { sandboxSamples } from './sandbox-samples';
import { formatJson, parseContext, withHelper } from './sandbox-texts';

/** In characters. More than anyone reads, and little enough to draw with every key. */
const MOST_SHOWN = 20_000;

/** What takes longer than this is evaluated when the user pauses. In milliseconds. */
const AT_ONCE = 30;
const LONGEST_PAUSE = 300;

/** While there is no sample data to read. */
const NO_RESULT: EvaluationResult = {
  success: false,
  evaluatedType: 'undefined',
  formattedValue: 'Error',
  referencedTokens: [],
  durationMs: 0,
};

/** Shows what an expression yields for sample data, while it is typed. */
@Component({
  selector: 'qx-workflow-expression-sandbox-dialog',
  imports: [CopyButtonComponent, IconButtonComponent, IconComponent],
  host: { class: 'qx-dialog' },
  templateUrl: './expression-sandbox.html',
  styleUrl: './expression-sandbox.css',
})
export class WorkflowExpressionSandboxDialogComponent {
  private readonly data = inject<SandboxDialogData | null>(DIALOG_DATA) ?? {};
  private readonly dialog = inject<DialogRef<void>>(DialogRef);
  private readonly editor = viewChild.required<ElementRef<HTMLTextAreaElement>>('editor');
  private readonly samples = sandboxSamples(this.data);

  /**
   * An empty list counts as a workflow too; only a missing one means expressions of fields.
   */
  protected readonly isWorkflow = !!this.data.precedingSteps;
  protected readonly presets = this.samples.presets;
  protected readonly commonHelpers = COMMON_TEMPLATE_HELPERS;

  protected readonly expression = signal(this.samples.expression);
  protected readonly contextJson = signal(JSON.stringify(this.samples.context, null, 2));
  /** The texts that the result is of. They follow what is typed. */
  private readonly evaluatedExpression = signal(this.expression());
  private readonly evaluatedContext = signal(this.contextJson());
  /**
   * No signal, so that a new time does not set off the effect that reads it. Zero lets the first
   * evaluation run at once.
   */
  private evaluationTime = 0;
  private readonly parsedContext = computed(() => parseContext(this.evaluatedContext()));
  protected readonly contextError = computed(() => this.parsedContext().error);
  protected readonly evaluationResult = computed((): EvaluationResult => {
    const { data, error } = this.parsedContext();
    const mode = this.isWorkflow ? 'workflow' : 'field';
    return error
      ? { ...NO_RESULT, error }
      : evaluateExpression(this.evaluatedExpression(), data, mode);
  });
  /** The part of the result that is drawn. All of it can be copied. */
  protected readonly shownValue = computed(() => {
    const { formattedValue } = this.evaluationResult();
    if (formattedValue.length <= MOST_SHOWN) return formattedValue;
    // For 25,000 characters this counts 5,000.
    const more = (formattedValue.length - MOST_SHOWN).toLocaleString();
    return `${startOf(formattedValue, MOST_SHOWN)}\n… and ${more} more characters`;
  });

  constructor() {
    effect((onCleanup) => {
      // Both are read before anything else, so the effect runs again when either changes, even if
      // the evaluation is put off.
      const [expression, context] = [this.expression(), this.contextJson()];
      // Untracked, or the effect would also depend on the result that is read in evaluate.
      const evaluate = () => untracked(() => this.evaluate(expression, context));
      if (this.evaluationTime <= AT_ONCE) return evaluate();
      // Twice the last time, up to the limit: 40 ms wait 80 ms, and 200 ms wait 300 ms.
      const pause = setTimeout(evaluate, Math.min(2 * this.evaluationTime, LONGEST_PAUSE));
      // Runs before the effect's next run and when the component is destroyed, so a further key
      // drops the evaluation that was waiting.
      return onCleanup(() => clearTimeout(pause));
    });
  }

  private evaluate(expression: string, context: string): void {
    const start = performance.now();
    this.evaluatedExpression.set(expression);
    this.evaluatedContext.set(context);
    // Computed values are lazy. Reading the result here makes the work happen between the two time
    // stamps; otherwise only the setting of two signals would be measured.
    this.evaluationResult();
    this.evaluationTime = performance.now() - start;
  }

  protected selectPreset(preset: ExpressionPreset): void {
    this.expression.set(preset.expression);
    this.contextJson.set(JSON.stringify(preset.mockContext, null, 2));
  }

  /** Puts the caret where the helper's arguments go on. */
  protected insertHelper(name: string): void {
    const expression = withHelper(this.expression(), name);
    const field = this.editor().nativeElement;
    this.expression.set(expression);
    // The binding would bring the new text into the field only later, and the caret would be set
    // in the old one.
    field.value = expression;
    field.focus();
    // Three characters are the closing " }}". In "{{ uppercase results.a }}", 25 characters long,
    // the caret lands at 22, right after results.a.
    field.setSelectionRange(expression.length - 3, expression.length - 3);
  }

  protected formatContext(): void {
    this.contextJson.update(formatJson);
  }

  protected close(): void {
    this.dialog.close();
  }
}
