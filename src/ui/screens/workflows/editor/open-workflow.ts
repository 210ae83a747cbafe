import { Injectable, type OnDestroy, computed, inject, signal } from '@angular/core';
import { produce } from 'immer';

import type { WorkflowDefinition } from '#shared/workflow/definition';
import { readExactJson } from '#shared/workflow/json-value';
import {
  type WorkflowValidation,
  validateWorkflow,
  workflowSchema,
} from '#shared/workflow/workflow-schema';

import { type Change, RecordEditing } from '../../../services/editing/record-editing';
import { failureText } from '../../../services/failure-text';
import { ToastService } from '../../../services/toast';
import { ensureUniqueOutputContracts } from '../editing/result-keys';

export const EDITOR_TABS = ['details', 'variables', 'contract', 'steps', 'secrets'] as const;
export type EditorTab = (typeof EDITOR_TABS)[number];

/** Where the fields of a workflow are edited, if not among its details. */
const TAB_OF: Readonly<Record<string, EditorTab>> = {
  steps: 'steps',
  variables: 'variables',
  contract: 'contract',
};

/**
 * The definition that the page edits, and how it is shown. In JSON mode the text is what counts: it
 * becomes an edit of the definition as soon as anything else needs that.
 */
@Injectable()
export class OpenWorkflow implements OnDestroy {
  private readonly toasts = inject(ToastService);

  readonly editing = new RecordEditing<WorkflowDefinition>((fields) => this.showFields(fields));
  readonly model = this.editing.value;

  /** The stored workflow that is edited. None while a new one was never saved. */
  readonly selectedId = signal<string | null>(null);
  readonly isNew = signal(false);
  readonly json = signal('');
  readonly mode = signal<'visual' | 'json'>('visual');
  readonly validation = signal<WorkflowValidation | null>(null);
  readonly tab = signal<EditorTab>('steps');
  /** The step that the canvas opens and brings forward. */
  readonly focusedValidationStepId = signal<string | null>(null);
  /** Counts the definitions that were put in place of another one. */
  readonly loads = signal(0);

  /** The text as it was last written from the definition, or read into it. */
  private readonly knownText = signal('');
  private readonly textIsFaulty = signal(false);
  /** What the forms edit: nothing while the JSON text has faults that they could not keep. */
  readonly formModel = computed(() => (this.textIsFaulty() ? null : this.model()));

  private readonly isDeleted = signal(false);
  /** There are changes that are not stored. */
  readonly dirty = computed(() => !this.isDeleted() && (this.hasOwnText() || this.editing.dirty()));
  /** What the text was before a file with errors took its place. */
  private readonly textBeforeFile = signal<string | null>(null);
  readonly canUndoFile = computed(() => this.textBeforeFile() !== null);

  /** Another number for each workflow that is opened: an answer that comes later belongs elsewhere. */
  get visit(): number {
    return this.editing.visit;
  }

  ngOnDestroy(): void {
    this.editing.close();
  }

  load(definition: WorkflowDefinition, isStored = true): void {
    this.editing.open(settled(definition), isStored);
    this.showModel();
  }

  /** Leaves nothing of the workflow that was here before. */
  clear(): void {
    this.editing.close();
    this.selectedId.set(null);
    this.isNew.set(false);
    this.isDeleted.set(false);
    this.showModel();
  }

  /** One edit, whatever it brings. The forms and the canvas show all of it anew. */
  take(definition: WorkflowDefinition): void {
    this.readJson();
    if (this.model()) this.editing.replace(settled(definition));
    else this.editing.open(settled(definition), false);
    this.showModel();
  }

  /** Shows what is no valid workflow as text, where it can be mended. */
  loadText(value: unknown, validation: WorkflowValidation): void {
    if (this.model() && !this.canUndoFile()) {
      this.textBeforeFile.set(this.mode() === 'json' ? this.json() : textOf(this.model()));
    }
    this.writeJson(value);
    this.textIsFaulty.set(true);
    this.mode.set('json');
    this.validation.set(validation);
  }

  undoFile(): void {
    const text = this.textBeforeFile();
    if (text === null) return;
    this.showModel();
    if (text === this.json()) return;
    this.json.set(text);
    this.mode.set('json');
  }

  edit(change: Change<WorkflowDefinition>): void {
    if (this.editing.edit(change)) this.writeModel();
  }

  undo(): void {
    this.go('undo');
  }

  redo(): void {
    this.go('redo');
  }

  editJson(text: string): void {
    this.json.set(text);
  }

  /** What stood here at that moment is stored now. A text that was typed since stays. */
  noteStored(stored: WorkflowDefinition, moment?: number): void {
    const isTyped = this.hasOwnText();
    this.editing.noteStored(settled(stored), moment);
    if (!isTyped) this.writeModel();
  }

  /** There is nothing left to lose. */
  noteDeleted(): void {
    this.isDeleted.set(true);
  }

  /** The definition as it stands, whether valid or not. Nothing, and a notice, for a broken text. */
  currentObject(): unknown {
    if (this.mode() === 'visual') return this.model() ?? undefined;
    try {
      return readExactJson(this.json());
    } catch (error) {
      const fault = failureText(error, 'it is not complete');
      this.toasts.error('The JSON text cannot be read', fault);
      return undefined;
    }
  }

  setTab(tab: EditorTab): void {
    if (this.tab() === 'steps' && tab !== 'steps') this.readJson();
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
    if (!this.hasOwnText()) {
      // Nobody wrote anything: the canvas goes on with what it has, finished or not.
      this.validation.set(null);
      this.mode.set('visual');
      return;
    }
    const parsed = this.currentObject();
    if (parsed === undefined) return;
    const validation = validateWorkflow(parsed);
    if (validation.valid) {
      this.take(workflowSchema.parse(parsed));
    } else {
      this.validation.set(validation);
      this.toasts.error('Fix the JSON errors before switching to Visual mode.');
    }
  }

  /** Gives the forms what the text says, as one edit. */
  readJson(): void {
    if (this.mode() === 'visual' || this.json() === this.knownText()) return;
    this.knownText.set(this.json());
    try {
      const definition = settled(workflowSchema.parse(readExactJson(this.json())));
      if (this.model()) this.editing.replace(definition);
      else this.editing.open(definition, false);
      this.textIsFaulty.set(false);
      this.loads.update((count) => count + 1);
    } catch {
      this.textIsFaulty.set(true);
    }
  }

  private hasOwnText(): boolean {
    return this.textIsFaulty() || this.json() !== this.knownText();
  }

  /** A text is one edit more. One with errors is not taken back unseen. */
  private go(step: 'undo' | 'redo'): void {
    this.readJson();
    if (!this.textIsFaulty()) this.editing[step]();
  }

  /** Goes where the user can see what was undone. */
  private showFields(fields: readonly string[]): void {
    const tabs = new Set(fields.map((field) => TAB_OF[field] ?? 'details'));
    if (tabs.has('variables') || tabs.has('contract')) this.loads.update((count) => count + 1);
    this.writeModel();
    const [first = 'steps'] = tabs;
    if (!tabs.has(this.tab())) this.setTab(tabs.has('steps') ? 'steps' : first);
  }

  private showModel(): void {
    this.writeJson(this.model());
    this.textIsFaulty.set(false);
    this.textBeforeFile.set(null);
    this.mode.set('visual');
    this.validation.set(null);
    this.loads.update((count) => count + 1);
  }

  private writeModel(): void {
    if (this.mode() === 'json') this.writeJson(this.model());
  }

  private writeJson(value: unknown): void {
    const text = value === null ? '' : textOf(value);
    this.knownText.set(text);
    this.json.set(text);
  }
}

const textOf = (value: unknown) => JSON.stringify(value, null, 2);

/** As the canvas wants it, which then has nothing to change. */
export const settled = (definition: WorkflowDefinition) =>
  produce(definition, (draft) => ensureUniqueOutputContracts(draft));
