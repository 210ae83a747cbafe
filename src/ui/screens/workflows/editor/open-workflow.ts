import { Injectable, type OnDestroy, computed, inject, signal } from '@angular/core';
import { produce } from 'immer';

import type { WorkflowDefinition } from '#shared/workflow/definition';
import {
  type WorkflowValidation,
  validateWorkflow,
  workflowSchema,
} from '#shared/workflow/workflow-schema';

import { failureText } from '../../../services/failure-text';
import { ToastService } from '../../../services/toast';
import { ensureUniqueOutputContracts } from '../editing/result-keys';
import type { Change } from '../editing/workflow-editing';

export const EDITOR_TABS = ['details', 'variables', 'contract', 'steps', 'secrets'] as const;
export type EditorTab = (typeof EDITOR_TABS)[number];

/**
 * The definition that the page edits, as a value that nothing ever writes into, and how it is shown.
 * In JSON mode the text is what counts. The forms of the other tabs work on it whenever it is valid.
 */
@Injectable()
export class OpenWorkflow implements OnDestroy {
  private readonly toasts = inject(ToastService);

  /** The stored workflow that is edited. None while a new one was never saved. */
  readonly selectedId = signal<string | null>(null);
  readonly isNew = signal(false);
  readonly model = signal<WorkflowDefinition | null>(null);
  readonly json = signal('');
  readonly mode = signal<'visual' | 'json'>('visual');
  readonly validation = signal<WorkflowValidation | null>(null);
  readonly tab = signal<EditorTab>('details');
  /** The step that the canvas opens and brings forward. */
  readonly focusedValidationStepId = signal<string | null>(null);
  /** Counts the definitions that were put in place of another one. */
  readonly loads = signal(0);

  /** Another number for each workflow that is opened: an answer that comes later belongs elsewhere. */
  visit = 0;

  private readonly edits = signal(0);
  private readonly storedEdits = signal(0);
  /** What is stored, as the value that it was loaded as: an undo leads back to its fields. */
  private readonly storedModel = signal<WorkflowDefinition | null>(null);
  /** There are changes that are not stored. */
  readonly dirty = computed(
    () =>
      this.edits() !== this.storedEdits() &&
      (this.mode() === 'json' || !hasSameFields(this.model(), this.storedModel())),
  );

  /** The text as it was last written from the definition, or read into it. */
  private knownText = '';
  private readonly textIsFaulty = signal(false);
  /** What the forms edit: nothing while the JSON text has faults that they could not keep. */
  readonly formModel = computed(() => (this.textIsFaulty() ? null : this.model()));

  load(definition: WorkflowDefinition): void {
    this.adopt(definition);
    this.mode.set('visual');
    this.storedEdits.set(this.edits());
    this.storedModel.set(this.model());
  }

  /** Shows what is no valid workflow as text, where it can be mended. */
  loadText(value: unknown, validation: WorkflowValidation): void {
    this.writeJson(value);
    this.textIsFaulty.set(true);
    this.mode.set('json');
    this.validation.set(validation);
    this.markUnsaved();
  }

  ngOnDestroy(): void {
    this.visit++;
  }

  /** Leaves nothing of the workflow that was here before. */
  clear(): void {
    this.visit++;
    this.selectedId.set(null);
    this.isNew.set(false);
    this.mode.set('visual');
    this.model.set(null);
    this.json.set('');
    this.validation.set(null);
    this.textIsFaulty.set(false);
    this.storedEdits.set(this.edits());
    this.storedModel.set(null);
    this.loads.update((count) => count + 1);
  }

  edit(change: Change<WorkflowDefinition>): void {
    const before = this.model();
    if (before) this.replace(produce(before, (draft) => void change(draft)));
  }

  replace(definition: WorkflowDefinition): void {
    if (definition === this.model()) return;
    this.model.set(definition);
    if (this.mode() === 'json') this.writeJson(definition);
    this.markChanged();
  }

  editJson(text: string): void {
    if (text === this.json()) return;
    this.json.set(text);
    this.markChanged();
  }

  markChanged(): void {
    this.edits.update((count) => count + 1);
  }

  /** What was just loaded came from elsewhere: it has never been stored like this. */
  markUnsaved(): void {
    this.storedModel.set(null);
    this.markChanged();
  }

  /** A mark for `storedAt`. */
  moment(): number {
    return this.edits();
  }

  /** What stood there at that moment is stored now. Answers whether nothing was edited since. */
  storedAt(moment: number): boolean {
    this.storedEdits.set(moment);
    this.storedModel.set(null);
    return !this.dirty();
  }

  /** The definition as it stands, whether valid or not. Nothing, and a notice, for a broken text. */
  currentObject(): unknown {
    if (this.mode() === 'visual') return this.model() ?? undefined;
    try {
      return JSON.parse(this.json());
    } catch (error) {
      const fault = failureText(error, 'it is not complete');
      this.toasts.error('The JSON text cannot be read', fault);
      return undefined;
    }
  }

  setTab(tab: EditorTab): void {
    if (this.mode() === 'json' && this.tab() === 'steps' && tab !== 'steps') this.readJson();
    this.tab.set(tab);
    this.focusedValidationStepId.set(null);
  }

  setMode(mode: 'visual' | 'json'): void {
    if (mode === this.mode()) return;
    if (mode === 'json') {
      this.writeJson(this.model());
      this.mode.set('json');
      return;
    }
    if (this.json() === this.knownText && !this.textIsFaulty()) {
      // Nobody wrote anything: the canvas goes on with what it has, finished or not.
      this.validation.set(null);
      this.mode.set('visual');
      return;
    }
    const parsed = this.currentObject();
    if (parsed === undefined) return;
    const validation = validateWorkflow(parsed);
    if (validation.valid) {
      this.adopt(workflowSchema.parse(parsed));
      this.mode.set('visual');
    } else {
      this.validation.set(validation);
      this.toasts.error('Fix the JSON errors before switching to Visual mode.');
    }
  }

  /** Gives the forms what the text says. */
  readJson(): void {
    if (this.json() === this.knownText) return;
    this.knownText = this.json();
    try {
      this.model.set(settled(workflowSchema.parse(JSON.parse(this.knownText))));
      this.textIsFaulty.set(false);
      this.loads.update((count) => count + 1);
    } catch {
      this.textIsFaulty.set(true);
    }
  }

  private adopt(definition: WorkflowDefinition): void {
    const model = settled(definition);
    this.model.set(model);
    this.writeJson(model);
    this.textIsFaulty.set(false);
    this.validation.set(null);
    this.loads.update((count) => count + 1);
  }

  private writeJson(value: unknown): void {
    this.knownText = JSON.stringify(value, null, 2);
    this.json.set(this.knownText);
  }
}

/** Whether each field is the same value, and not merely an equal one. */
function hasSameFields(one: WorkflowDefinition | null, other: WorkflowDefinition | null): boolean {
  if (!one || !other) return false;
  const values = new Map(Object.entries(other));
  return Object.entries(one).every(([field, value]) => values.get(field) === value);
}

/** As the canvas wants it, which then has nothing to change when it is opened. */
export const settled = (definition: WorkflowDefinition) =>
  produce(definition, (draft) => ensureUniqueOutputContracts(draft));
