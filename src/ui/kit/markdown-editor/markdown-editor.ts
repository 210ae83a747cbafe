import {
  Component,
  Injector,
  afterNextRender,
  booleanAttribute,
  computed,
  inject,
  input,
  linkedSignal,
  output,
  signal,
  viewChild,
} from '@angular/core';
import { DomSanitizer } from '@angular/platform-browser';

import { IconComponent } from '../icon/icon';
import { IconButtonComponent } from '../icon/icon-button';
import type { IconName } from '../icon/icons';
import { renderMarkdown } from '../markdown/render-markdown';
import { CodeEditorComponent, type SlashCommand } from '../code-editor/code-editor';
import { DocumentOutlineComponent } from './document-outline';
import { type OutlineEntry, extractHeadings } from './outline';
import { type StandardSection, toolbarGroups } from './tools';

type Mode = 'edit' | 'split' | 'preview';

interface ModeButton {
  readonly id: Mode;
  readonly label: string;
  readonly tooltip: string;
  readonly icon: IconName;
}

/**
 * Writes Markdown, with what it will look like beside it. The text belongs to the host, which hears
 * of every change. Elements marked `toolbar-actions` stand after the tools.
 */
@Component({
  selector: 'qx-markdown-editor',
  imports: [CodeEditorComponent, DocumentOutlineComponent, IconButtonComponent, IconComponent],
  templateUrl: './markdown-editor.html',
  styleUrl: './markdown-editor.css',
})
export class MarkdownEditorComponent {
  readonly value = input<string | null>();
  /** Its extension chooses the language. */
  readonly path = input('spec.md');
  readonly hideModes = input(false, { transform: booleanAttribute });
  readonly hideToolbar = input(false, { transform: booleanAttribute });
  readonly readOnly = input(false, { transform: booleanAttribute });
  readonly slashCommands = input<readonly SlashCommand[]>([]);
  /** A sentence that says why nothing can be written. */
  readonly readOnlyReason = input("This text can't be edited here");

  readonly valueChange = output<string>();
  readonly save = output();

  private readonly injector = inject(Injector);
  private readonly sanitizer = inject(DomSanitizer);
  private readonly editor = viewChild(CodeEditorComponent);

  protected readonly toolbarGroups = toolbarGroups;
  protected readonly modes: readonly ModeButton[] = [
    { id: 'edit', label: 'Edit', tooltip: 'Edit', icon: 'pencil' },
    { id: 'split', label: 'Split', tooltip: 'Split view', icon: 'columns' },
    { id: 'preview', label: 'Preview', tooltip: 'Preview', icon: 'grid' },
  ];
  protected readonly mode = signal<Mode>('edit');
  protected readonly outlineOpen = signal(false);
  protected readonly currentValue = linkedSignal(() => this.value() ?? '');
  protected readonly showEditor = computed(() => this.mode() !== 'preview');
  protected readonly showPreview = computed(() => this.mode() !== 'edit');
  protected readonly headings = computed(() => extractHeadings(this.currentValue()));
  protected readonly isEmpty = computed(() => !this.currentValue().trim());
  /** The renderer escapes all that the text holds. */
  protected readonly previewHtml = computed(() =>
    this.sanitizer.bypassSecurityTrustHtml(renderMarkdown(this.currentValue())),
  );

  /** Shows a text that was changed elsewhere, also while the user is in the editor. */
  showText(text: string): void {
    this.currentValue.set(text);
    this.editor()?.showText(text);
  }

  setMode(mode: Mode): void {
    this.mode.set(mode);
  }

  toggleOutline(): void {
    this.outlineOpen.update((open) => !open);
  }

  protected jumpToHeading({ line }: OutlineEntry): void {
    this.withEditor((editor) => editor.revealLine(line));
  }

  /** The heading that the outline has led to is selected, and stays. */
  protected insertTemplate({ template }: StandardSection): void {
    this.operate((editor) => editor.insertBlock(template, 'after'));
  }

  /** Has the text changed at the cursor, as a tool does. Does nothing to one that can only be read. */
  operate(act: (editor: CodeEditorComponent) => void): void {
    if (!this.readOnly()) this.withEditor(act);
  }

  protected runTool(run: (editor: CodeEditorComponent) => void): void {
    const editor = this.editor();
    if (editor && !this.readOnly()) run(editor);
  }

  /** The preview alone has none: it makes room for one. */
  private withEditor(act: (editor: CodeEditorComponent) => void): void {
    if (!this.showEditor()) this.setMode('split');
    const run = () => {
      const editor = this.editor();
      if (editor) act(editor);
    };
    if (this.editor()) run();
    else afterNextRender(run, { injector: this.injector });
  }

  protected onEditorChange(text: string): void {
    this.currentValue.set(text);
    this.valueChange.emit(text);
  }
}
