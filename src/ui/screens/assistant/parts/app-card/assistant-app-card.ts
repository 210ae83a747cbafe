import {
  Component,
  ElementRef,
  Injector,
  afterNextRender,
  afterRenderEffect,
  booleanAttribute,
  computed,
  effect,
  inject,
  input,
  linkedSignal,
  output,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { RouterLink } from '@angular/router';

import type { AppDefinition } from '#shared/records/app';
import type { Task } from '#shared/records/task';

import { ConfirmService } from '../../../../kit/confirm/confirm';
import { type FormPrefill, FormRuntimeComponent } from '../../../../kit/form-runtime/form-runtime';
import type { FormRunPayload } from '../../../../kit/form-runtime/form-session';
import { showNewResult } from '../../../../kit/form-runtime/show-new-result';
import { IconComponent } from '../../../../kit/icon/icon';
import { IconButtonComponent } from '../../../../kit/icon/icon-button';
import { AppRunSessionService } from '../../../../services/app-run-session';
import { summarizeAppRun } from './summarize-app-run';
import { valuesForAnotherRun } from './values-for-another-run';

export interface AppRunStartedEvent {
  readonly task: Task;
  /** What was submitted, as the user's message. */
  readonly summary: string;
}

/** The form of an app beside a chat. Its runs are the chat's to show. */
@Component({
  selector: 'qx-assistant-app-card',
  imports: [FormRuntimeComponent, IconButtonComponent, IconComponent, RouterLink],
  providers: [AppRunSessionService],
  host: {
    '[class.is-focused]': 'focused()',
    '(window:keydown.escape)': 'onEscape($event)',
  },
  templateUrl: './assistant-app-card.html',
  styleUrl: './assistant-app-card.css',
})
export class AssistantAppCardComponent {
  protected readonly session = inject(AppRunSessionService);
  private readonly confirmations = inject(ConfirmService);
  private readonly injector = inject(Injector);

  readonly app = input.required<AppDefinition>();
  /** Values of an earlier run to begin with. */
  readonly prefill = input<FormPrefill | null>();
  /** Only the header shows. What was entered stays. */
  readonly collapsed = input(false, { transform: booleanAttribute });

  /** The state that the user wants. */
  readonly collapsedChange = output<boolean>();
  readonly started = output<AppRunStartedEvent>();
  readonly removed = output();

  protected readonly focused = linkedSignal({ source: this.collapsed, computation: () => false });
  /** A form that nobody has opened yet costs nothing. */
  protected readonly wasOpened = signal(false);
  protected readonly bodyId = computed(() => `app-dock-body-${this.app().id}`);
  protected readonly firstValues = computed(() => {
    const prefill = this.prefill();
    return (
      prefill && {
        token: prefill.token,
        values: valuesForAnotherRun(this.app().formFields, prefill.values),
      }
    );
  });
  private readonly document = computed(() => this.session.result()?.documents[0]);
  protected readonly latestResult = computed(() => this.document()?.content ?? '');
  protected readonly resultFormat = computed(
    () => this.document()?.format ?? this.configuredFormat(),
  );
  private readonly configuredFormat = computed(() => {
    const { previewFormat } = this.app();
    return previewFormat === 'auto' ? 'text' : previewFormat;
  });

  private readonly form = viewChild(FormRuntimeComponent);
  private readonly body = viewChild.required<ElementRef<HTMLElement>>('body');
  /** Something was entered that no run has taken. */
  protected isUnsent = false;
  private readonly showResultOf = showNewResult(this.session, () => this.isUnsent);

  constructor() {
    effect(() => {
      const app = this.app();
      this.prefill();
      if (!this.collapsed()) this.wasOpened.set(true);
      untracked(() => void this.session.attach(app));
    });
    // Another app, and the values of an earlier run, begin at the top of the form.
    const appId = computed(() => this.app().id);
    const toTop = () => {
      this.body().nativeElement.scrollTop = 0;
    };
    afterRenderEffect(() => appId() && toTop());
    afterRenderEffect(() => this.prefill() && toTop());
    const card = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    // The form takes the focus with it when it folds: the next key would go nowhere.
    effect(() => {
      if (!this.collapsed() || !card.querySelector('.body :focus')) return;
      card.querySelector<HTMLElement>('.toggle')?.focus();
    });
  }

  protected toggleCollapsed(): void {
    this.closeFocusedView();
    this.collapsedChange.emit(!this.collapsed());
  }

  protected toggleFocused(): void {
    if (this.collapsed()) this.collapsedChange.emit(false);
    this.setFocused(!this.focused());
  }

  protected closeFocusedView(): void {
    if (this.focused()) this.setFocused(false);
  }

  /** Whoever looks at the result still does afterwards. */
  private setFocused(focused: boolean): void {
    const body = this.body().nativeElement;
    const result = body.querySelector('qx-form-result');
    const isRead =
      result && result.getBoundingClientRect().top < body.getBoundingClientRect().bottom;
    this.focused.set(focused);
    if (!isRead) return;
    afterNextRender(() => result.scrollIntoView({ block: 'start' }), { injector: this.injector });
  }

  /** What floats above the card closes first. */
  protected onEscape(event: Event): void {
    const isAbove =
      event.target instanceof Element && event.target.closest('.cdk-overlay-container');
    if (!event.defaultPrevented && !isAbove) this.closeFocusedView();
  }

  protected async onRun({ values, attachments }: FormRunPayload): Promise<void> {
    const app = this.app();
    const task = await this.session.start(values, attachments);
    if (!task) return;
    this.isUnsent = false;
    this.showResultOf(task.id);
    this.started.emit({ task, summary: summarizeAppRun(app, values) });
  }

  protected async detach(): Promise<void> {
    const mayGo =
      !this.isUnsent ||
      !this.form()?.holdsUnkept() ||
      (await this.confirmations.confirm({
        title: 'Detach the app?',
        message: 'The files and passwords that you have entered are not kept.',
        confirmText: 'Detach',
        cancelText: 'Go on',
      }));
    if (mayGo) this.removed.emit();
  }
}
