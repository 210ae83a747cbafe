import {
  Directive,
  ElementRef,
  booleanAttribute,
  computed,
  inject,
  input,
  linkedSignal,
  output,
  signal,
} from '@angular/core';
import type { ControlValueAccessor } from '@angular/forms';

/** Lets forms write, read and disable a control like a native field. `[(value)]` works without one. */
@Directive()
export abstract class FormValueDirective<Value> implements ControlValueAccessor {
  readonly value = input<Value>();
  /** Tells of every choice, even when it is the same again. */
  readonly valueChange = output<Value>();
  readonly disabled = input(false, { transform: booleanAttribute });
  readonly invalid = input(false, { transform: booleanAttribute });

  /** What the control holds when there is no value. */
  protected abstract readonly none: Value;
  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  protected readonly current = linkedSignal(() => this.value() ?? this.none);
  private readonly disabledByForm = signal(false);
  protected readonly isDisabled = computed(() => this.disabled() || this.disabledByForm());
  private reportChange: (value: Value) => void = () => undefined;
  protected reportTouched: () => void = () => undefined;

  protected choose(value: Value): void {
    this.current.set(value);
    this.reportChange(value);
    this.valueChange.emit(value);
    // As a native field does, so that whoever is around it knows that something was entered.
    this.host.dispatchEvent(new Event('change', { bubbles: true }));
  }

  writeValue(value: Value | null | undefined): void {
    this.current.set(value ?? this.none);
  }

  registerOnChange(report: (value: Value) => void): void {
    this.reportChange = report;
  }

  registerOnTouched(report: () => void): void {
    this.reportTouched = report;
  }

  setDisabledState(isDisabled: boolean): void {
    this.disabledByForm.set(isDisabled);
  }
}
