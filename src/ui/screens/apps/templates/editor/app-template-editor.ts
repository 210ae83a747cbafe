/*
 * Connects the template editor's page to the services that hold its state. OpenTemplate owns the
 * draft, the undo history, the mode and saving; this component turns input from fields, panels,
 * dialogs and keys into calls on it. The route's id and collection lead into followRouteChange,
 * and the draft comes back through signals. Inserted text takes one of two ways: into the text
 * editor at the cursor if one is shown, otherwise onto the end of the draft. Leaving with unsaved
 * edits is guarded through holdEdits.
 */
import { Dialog } from '@angular/cdk/dialog';
import { Component, computed, effect, inject, input, untracked, viewChild } from '@angular/core';

import type { CodeEditorComponent } from '../../../../kit/code-editor/code-editor';
import { ConfirmService } from '../../../../kit/confirm/confirm';
import { openDialog } from '../../../../kit/dialog/open-dialog';
import { IconComponent } from '../../../../kit/icon/icon';
import { IconButtonComponent } from '../../../../kit/icon/icon-button';
import { BeginsHereDirective } from '../../../../kit/keyboard/begins-here';
import { escapeLeadsTo } from '../../../../kit/keyboard/escape-leads-to';
import { useScreenKeys } from '../../../../kit/keyboard/screen-keys';
import { MarkdownEditorComponent } from '../../../../kit/markdown-editor/markdown-editor';
import { LockedNoticeComponent } from '../../../../kit/marketplace/locked-notice';
import { PageStateComponent } from '../../../../kit/page/page-state';
import { SelectComponent } from '../../../../kit/select/select';
import { AppStore } from '../../../../services/app-store';
import { useUndoKeys } from '../../../../services/editing/undo-keys';
import { ToastService } from '../../../../services/toast';
import { holdEdits } from '../../../../services/unsaved-edits';
import { BindingDialogComponent, type BindingDialogData } from './bindings/binding-dialog';
import { TemplateEditorHeaderComponent } from './editor-header';
import { FORMATS, type TemplateFormat, formatExampleContent } from './formats';
import { OpenTemplate } from './open-template';
import { PresentationSectionComponent } from './presentation-section';
import { TemplatePreviewComponent } from './preview/live-preview';
import { makesValidJson } from './preview/sample-values';
import { TemplateAi } from './template-ai';
import { expressionInHtml, variableToken } from './writing/blocks';
import { TemplateCopilotComponent } from './writing/copilot-panel';
import { InsertPanelComponent } from './writing/insert-panel';
import { slashCommands } from './writing/slash-commands';
import { prettyTemplate, withColumn, withRow } from './writing/text-tools';

/**
 * Asked in place of the usual question when the way leads to another template and not out of the
 * editor.
 */
const OTHER_OPENS = {
  message:
    'This template has edits that have not been saved. Opening another template will discard them.',
  confirmText: 'Discard and open',
};

/** Writes a template, beside what it will look like. */
@Component({
  selector: 'qx-app-template-editor',
  imports: [
    BeginsHereDirective,
    IconButtonComponent,
    IconComponent,
    InsertPanelComponent,
    LockedNoticeComponent,
    MarkdownEditorComponent,
    PageStateComponent,
    PresentationSectionComponent,
    SelectComponent,
    TemplateCopilotComponent,
    TemplateEditorHeaderComponent,
    TemplatePreviewComponent,
  ],
  providers: [OpenTemplate, TemplateAi],
  templateUrl: './app-template-editor.html',
  styleUrl: './app-template-editor.css',
})
export default class AppTemplateEditorComponent {
  /** Of the stored template. The address of a new one has none. */
  readonly id = input<string>();
  /** The collection that a new template belongs to. */
  readonly collection = input<string>();

  protected readonly open = inject(OpenTemplate);
  private readonly store = inject(AppStore);
  private readonly confirmations = inject(ConfirmService);
  private readonly toasts = inject(ToastService);
  private readonly dialog = inject(Dialog);
  /** None while the AI is asked. */
  private readonly text = viewChild(MarkdownEditorComponent);

  protected readonly slashCommands = slashCommands;
  protected readonly formats = Object.entries(FORMATS).map(([value, { label }]) => ({
    value: value as TemplateFormat,
    label,
  }));
  /**
   * Falls back to markdown while no draft is loaded, so the page has a profile to read from the
   * start.
   */
  protected readonly profile = computed(
    () => FORMATS[this.open.draft()?.template.format ?? 'markdown'],
  );
  protected readonly writesMarkdown = computed(() => this.profile().source === 'md');

  constructor() {
    // The unsaved signal gives the quoted name for the question, or undefined when there is
    // nothing to lose. An unnamed draft is called “This template”.
    holdEdits({
      unsaved: computed(() =>
        this.open.dirty() ? `“${this.open.draft()?.name || 'This template'}”` : undefined,
      ),
      keepsAt: (url) => this.isOpenAt(url),
      // Fits /apps/templates/new and /apps/templates/T2/edit, with or without a query. For
      // /apps/templates or another screen it gives undefined, and no question of its own.
      questionAt: (url) =>
        /^\/apps\/templates\/(new|[^/]+\/edit)\b/.test(url) ? OTHER_OPENS : undefined,
    });
    effect(() => {
      // Both inputs are read before untracked, so a change in either runs the effect. What
      // followRouteChange reads is not tracked; otherwise an edit to the draft could open the
      // route again.
      const id = this.id();
      const collection = this.collection();
      untracked(() => void this.open.followRouteChange(id, collection));
    });
    // Only the mode triggers this. The editor is looked up untracked, so its coming and going does
    // not force the edit view.
    effect(() => {
      const isVisual = this.open.mode() === 'visual';
      // It has no buttons for the other ways to show the text.
      untracked(() => isVisual && this.text()?.setMode('edit'));
    });
    useUndoKeys(this.open.editing);
    // Escape leads back to the list only when nothing is unsaved; with edits it has no target.
    escapeLeadsTo(() => (this.open.dirty() ? undefined : '/apps/templates'));
    useScreenKeys({ 'mod+s': () => void this.open.save() });
  }

  protected setText(field: 'name' | 'description', text: string): void {
    this.open.edit((draft) => void (draft[field] = text));
  }

  protected setFormat(format: TemplateFormat | null): void {
    // The select can give null when nothing is chosen. The format then stays as it is.
    if (format) this.open.setFormat(format);
  }

  /** At the cursor, or at the end while no text is shown. */
  protected insertBlock(block: string): void {
    this.insert(block, (editor) => editor.insertBlock(block));
  }

  protected insertVariable(path: string): void {
    this.insertExpression(variableToken(path));
  }

  protected async openBindingDialog(): Promise<void> {
    // Several forms may use the same key. Two forms that both have customerName offer it once, and
    // empty keys are dropped.
    const keys = this.store.forms().flatMap((form) => form.fields.map(({ key }) => key));
    const expression = await openDialog<string>(this.dialog, BindingDialogComponent, {
      ariaLabel: 'Insert binding',
      autoFocus: 'input',
      data: {
        formFields: [...new Set(keys)].filter(Boolean),
        content: this.content(),
      } satisfies BindingDialogData,
    });
    // A dialog that is closed without a choice gives undefined, and the text stays untouched.
    if (expression) this.insertExpression(expression);
  }

  protected insertExample(): void {
    this.insertBlock(formatExampleContent(this.open.draft()?.template.format ?? 'markdown'));
  }

  protected async clearContent(): Promise<void> {
    if (!this.content().trim()) return;
    // The visit is noted before the question and compared after it. If another template was opened
    // in between, the answer no longer fits, and the new one keeps its content.
    const { visit } = this.open.editing;
    const agreed = await this.confirmations.confirm({
      title: 'Clear template content?',
      message: 'The editor content will be cleared. This cannot be undone after saving.',
      confirmText: 'Clear',
      danger: true,
    });
    if (agreed && visit === this.open.editing.visit) this.open.setContent('');
  }

  protected csvAddRow(): void {
    this.open.setContent(withRow(this.content()));
  }

  protected csvAddColumn(): void {
    this.open.setContent(withColumn(this.content()));
  }

  protected jsonPrettify(): void {
    const pretty = prettyTemplate(this.content());
    // undefined means that the text could not be arranged. It is then left alone, and the user is
    // told why.
    if (pretty !== undefined) return this.open.setContent(pretty);
    this.toasts.warning(
      'Nothing was arranged',
      'This is no complete JSON yet, or it has loops or conditions between its values.',
    );
  }

  protected jsonValidate(): void {
    // There are three results: undefined when sample values cannot settle it, true for valid and
    // false for invalid. The check for undefined has to come first, or such templates would be
    // reported as invalid.
    const isValid = makesValidJson(this.content());
    if (isValid === undefined) {
      this.toasts.info(
        'Only a run can tell',
        'The template has helpers, loops, conditions or bindings that no sample value fills.',
      );
    } else if (isValid) {
      this.toasts.success('Valid JSON', 'With the sample values, the template is valid JSON.');
    } else {
      this.toasts.error(
        'Invalid JSON',
        'With the sample values, the template is no valid JSON. Look for missing quotes, commas or braces.',
      );
    }
  }

  private content(): string {
    return this.open.draft()?.template.content ?? '';
  }

  private insertExpression(expression: string): void {
    // In HTML an expression needs a form that suits the markup; the other formats take it as it
    // is. Blocks do not come through here, so they go in unchanged.
    const isHtml = this.open.draft()?.template.format === 'html';
    const text = isHtml ? expressionInHtml(expression) : expression;
    this.insert(text, (editor) => editor.insertText(text));
  }

  /**
   * With no editor shown, "A" in the draft and "B" to insert give "A", a line break and "B"; an
   * empty draft becomes just "B", without a leading break.
   */
  private insert(text: string, atCursor: (editor: CodeEditorComponent) => void): void {
    const shown = this.text();
    if (shown) return shown.operate(atCursor);
    const content = this.content();
    this.open.setContent(content ? `${content}\n${text}` : text);
  }

  /** Also once a new template got its address: the user may have gone on during the save. */
  private isOpenAt(url: string): boolean {
    // Uses the id of the open template, not the one from the route, and compares without the
    // query. The id is encoded as in the address: "a b" is expected as a%20b.
    const id = this.open.id();
    const [path] = url.split('?');
    return path === (id ? `/apps/templates/${encodeURIComponent(id)}/edit` : '/apps/templates/new');
  }
}
