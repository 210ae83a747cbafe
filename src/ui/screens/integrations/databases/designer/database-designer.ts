/*
 * Runs the dialog in which an agent proposes tables, the user reviews them and the result is
 * written to the database. Control goes from design, which fills plan, to apply, which fills
 * result, and close hands that result to the opener. A read-only connection first needs
 * allowWriting, since canApply stays false until then. The three calls go through during, which
 * ties them to the shared phase and error signals, so one runs at a time. What the template shows
 * is computed from these signals.
 */
import { DIALOG_DATA, DialogRef } from '@angular/cdk/dialog';
import {
  Component,
  DestroyRef,
  type ElementRef,
  afterRenderEffect,
  computed,
  inject,
  signal,
  viewChild,
} from '@angular/core';

import { IPC } from '#shared/channels';
import type { DatabaseDesignPlan, DatabaseDesignResult } from '#shared/records/database-design';

import { AiAvailabilityDirective } from '../../../../kit/ai/ai-availability';
import { AiExamplesComponent } from '../../../../kit/ai-questions/ai-examples';
import { aiFailureText } from '../../../../kit/ai-questions/ai-failure-text';
import { IconComponent } from '../../../../kit/icon/icon';
import { IconButtonComponent } from '../../../../kit/icon/icon-button';
import { FieldErrorComponent } from '../../../../kit/small/field-error';
import { LoaderComponent } from '../../../../kit/small/loader';
import { failureText } from '../../../../services/failure-text';
import { IpcClient } from '../../../../services/ipc-client';
import { ToastService } from '../../../../services/toast';
import { DesignedTableComponent } from './designed-table';
import { designedTables, doneHeadline } from './designed-tables';
import type { DatabaseDesignerData } from './open-designer';

/**
 * Keyed by the mode of the dialog data, so a new mode needs an entry here.
 */
const TEXTS = {
  create: {
    title: 'Design this database with AI',
    subtitle: 'describe what it is for, review the tables, then create them',
    question: 'What is this database for?',
    placeholder: 'e.g. A task management app for a small team…',
    apply: 'Create tables',
    examples: [
      'Task management: projects, tasks with status, priority, assignee and due date, team members, comments',
      'Sales CRM: companies, contacts, deals with stage and value, activities',
      'Inventory: products, categories, suppliers, stock movements, warehouses',
    ],
  },
  update: {
    title: 'Update this database with AI',
    subtitle: 'describe what to add — existing tables and data are never changed or removed',
    question: 'What should be added?',
    placeholder: 'e.g. Add due dates and priorities to tasks…',
    apply: 'Apply changes',
    examples: [
      'Add due dates and priorities to tasks',
      'Track time spent on each task',
      'Add tags that can be attached to any task',
    ],
  },
};

/** Has an agent design tables, shows what it would add, and adds it when the user agrees. */
@Component({
  selector: 'qx-database-designer-dialog',
  imports: [
    AiAvailabilityDirective,
    AiExamplesComponent,
    DesignedTableComponent,
    FieldErrorComponent,
    IconButtonComponent,
    IconComponent,
    LoaderComponent,
  ],
  host: {
    class: 'qx-dialog',
    '(keydown.control.enter)': 'design()',
    '(keydown.meta.enter)': 'design()',
  },
  templateUrl: './database-designer.html',
  styleUrl: './database-designer.css',
})
export class DatabaseDesignerDialogComponent {
  private readonly ipc = inject(IpcClient);
  private readonly toasts = inject(ToastService);
  private readonly dialog = inject<DialogRef<DatabaseDesignResult | null>>(DialogRef);
  private readonly data = inject<DatabaseDesignerData>(DIALOG_DATA);
  /**
   * Aborted when the dialog is destroyed, which cancels a design still being generated. Applying
   * gets no signal, so closing does not abort it.
   */
  private readonly left = new AbortController();
  /**
   * Undefined until the template renders the button, which makes the focus effect run again once
   * it appears.
   */
  private readonly done = viewChild<ElementRef<HTMLButtonElement>>('done');

  protected readonly texts = TEXTS[this.data.mode];
  /**
   * Starts as the opener's connection and is replaced by the saved one in allowWriting, so
   * writable follows without reopening the dialog.
   */
  protected readonly connection = signal(this.data.connection);
  protected readonly prompt = signal(this.data.prompt ?? '');
  /**
   * Empty means idle. Saving the write permission also counts as applying.
   */
  protected readonly phase = signal<'' | 'generating' | 'applying'>('');
  protected readonly plan = signal<DatabaseDesignPlan | null>(null);
  protected readonly error = signal('');
  /**
   * Once set, the work is over: design refuses to start again, and close returns this value.
   */
  protected readonly result = signal<DatabaseDesignResult | null>(null);

  protected readonly busy = computed(() => this.phase() !== '');
  /**
   * Compared strictly, so a connection that does not state readOnly is treated as read-only.
   */
  protected readonly writable = computed(() => this.connection().readOnly === false);
  protected readonly tables = computed(() => {
    const plan = this.plan();
    return plan ? designedTables(plan) : [];
  });
  /**
   * A plan that adds nothing leaves tables empty and cannot be applied, even on a writable
   * connection.
   */
  protected readonly canApply = computed(() => this.writable() && this.tables().length > 0);
  protected readonly headline = computed(() => {
    const result = this.result();
    return result ? doneHeadline(result) : '';
  });
  protected readonly designLabel = computed(() => {
    if (this.phase() === 'generating') return 'Designing…';
    return this.plan() ? 'Design again' : 'Design tables';
  });

  constructor() {
    inject(DestroyRef).onDestroy(() => this.left.abort());
    // The button that had the focus is gone.
    afterRenderEffect(() => this.done()?.nativeElement.focus());
    // Starts at once when the opener passed a prompt; without one, design returns at its first
    // check.
    void this.design();
  }

  /** A new design that fails leaves the last one in place. */
  protected async design(): Promise<void> {
    const prompt = this.prompt().trim();
    // The keyboard shortcuts call this whatever the buttons show, so empty prompts, running work
    // and finished dialogs are turned away here.
    if (!prompt || this.busy() || this.result()) return;
    this.error.set('');
    const request = { prompt, connectionId: this.connection().id };
    await this.during('generating', async () => {
      // The plan is set only after the answer arrives, so a rejected call skips it and the tables
      // on screen remain.
      this.plan.set(
        await this.ipc.invoke(IPC.dataSources.designGenerate, request, this.left.signal),
      );
    });
  }

  protected async apply(): Promise<void> {
    const plan = this.plan();
    // Checks canApply itself, so a click on a read-only connection sends nothing.
    if (!plan || !this.canApply() || this.busy()) return;
    this.error.set('');
    const { id: connectionId } = this.connection();
    const design = { ...plan.design };
    await this.during('applying', async () => {
      this.result.set(await this.ipc.invoke(IPC.dataSources.designApply, { connectionId, design }));
    });
  }

  /** Saved at once. The stored password stays. */
  protected async allowWriting(): Promise<void> {
    if (this.busy()) return;
    // Takes out the fields that are not settings; the payload has no password, only the remaining
    // fields with readOnly replaced.
    const { hasPassword: _, createdAt: __, updatedAt: ___, ...fields } = this.connection();
    await this.during('applying', async () => {
      const config = { ...fields, readOnly: false };
      const connection = await this.ipc.invoke(IPC.dataSources.upsert, config);
      this.connection.set(connection);
      // Told before the dialog closes, because cancelling afterwards does not take the permission
      // back.
      this.data.onWritable?.(connection);
    });
  }

  protected close(): void {
    // Null when nothing was applied.
    this.dialog.close(this.result());
  }

  /**
   * The phase also selects the wording of a failure: generating uses the text for agents, applying
   * the general one. Either ends up in the error signal and so stays inside the dialog.
   */
  private async during(phase: 'generating' | 'applying', work: () => Promise<void>): Promise<void> {
    const text = phase === 'generating' ? aiFailureText : failureText;
    const tell = (error: unknown) =>
      this.error.set(text(error, 'Something went wrong. Try again.'));
    await this.toasts.once([this.phase, phase], tell, work);
  }
}
