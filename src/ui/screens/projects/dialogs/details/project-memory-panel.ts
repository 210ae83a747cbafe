/*
 * Shows the memory of a project as rendered Markdown and lets the user edit, extend or clear it.
 * Editing works on a copy, `editedMemory`, next to `readMemory`, the text as it was when editing
 * began. Saving needs both: it reads the stored memory again and merges the three, so sections
 * that a build wrote in the meantime survive. Saving and clearing both go through `change`, which
 * closes the editor after success, and `saveChanges` relies on that to tell the dialog whether it
 * may close.
 */
import {
  Component,
  ElementRef,
  afterRenderEffect,
  computed,
  inject,
  input,
  linkedSignal,
  signal,
} from '@angular/core';
import { DomSanitizer } from '@angular/platform-browser';

import { ConfirmService } from '../../../../kit/confirm/confirm';
import { IconComponent } from '../../../../kit/icon/icon';
import { IconButtonComponent } from '../../../../kit/icon/icon-button';
import { renderMarkdown } from '../../../../kit/markdown/render-markdown';
import { CopyButtonComponent } from '../../../../kit/small/copy-button';
import { LoaderComponent } from '../../../../kit/small/loader';
import { ProjectStore } from '../../../../services/project-store';
import { ToastService } from '../../../../services/toast';
import {
  GUIDELINE_SECTIONS,
  type GuidelineKey,
  withBuildSections,
  withGuidelines,
} from './memory-text';

/** What every build of a project is told: by earlier builds, and by the user. */
@Component({
  selector: 'qx-project-memory-panel',
  imports: [CopyButtonComponent, IconButtonComponent, IconComponent, LoaderComponent],
  templateUrl: './project-memory-panel.html',
  styleUrl: './project-memory-panel.css',
})
export class ProjectMemoryPanelComponent {
  private readonly store = inject(ProjectStore);
  private readonly toasts = inject(ToastService);
  private readonly confirmations = inject(ConfirmService);
  private readonly sanitizer = inject(DomSanitizer);

  readonly projectId = input('');
  readonly memory = input<string | null>();

  /** What was last saved here stands until a newer text comes. */
  protected readonly currentMemory = linkedSignal(() => this.memory() ?? '');
  protected readonly hasMemory = computed(() => this.currentMemory().trim() !== '');
  /** The renderer escapes all that the text holds. */
  protected readonly renderedMemoryHtml = computed(() =>
    this.sanitizer.bypassSecurityTrustHtml(renderMarkdown(this.currentMemory().trim())),
  );
  protected readonly isEditing = signal(false);
  protected readonly editedMemory = signal('');
  protected readonly isSaving = signal(false);
  protected readonly guidelines = GUIDELINE_SECTIONS;
  /** What the user began to edit. */
  private readMemory = '';

  constructor() {
    const { nativeElement: panel } = inject<ElementRef<HTMLElement>>(ElementRef);
    // A plain variable, not a signal, as it just remembers the last state that was handled. It
    // starts as false, so the first render does not take the focus.
    let wasEditing = false;
    // The button that was pressed is gone.
    afterRenderEffect(() => {
      if (this.isEditing() === wasEditing) return;
      wasEditing = !wasEditing;
      // Opening leads to the text field, closing to the first button of the panel. This has to
      // wait for the render, since the element is not there before.
      panel.querySelector<HTMLElement>(wasEditing ? 'textarea' : 'button')?.focus();
    });
  }

  protected startEditing(): void {
    // Kept as the base of the later merge. Without it a section that the user deleted could not be
    // told from one that a build added.
    this.readMemory = this.currentMemory();
    this.editedMemory.set(this.readMemory);
    this.isEditing.set(true);
  }

  protected cancelEditing(): void {
    this.isEditing.set(false);
    // Goes back to the current memory and not to `readMemory`, which may be older by now.
    this.editedMemory.set(this.currentMemory());
  }

  protected insertTemplate(key: GuidelineKey): void {
    this.editedMemory.update((text) => withGuidelines(text, key));
  }

  /** Saves what is being edited, if anything is. Answers whether nothing is left to save. */
  async saveChanges(): Promise<boolean> {
    // An unchanged text is not written; the editor just closes. After a real save the editor is
    // closed by `change`, so one that is still open means that the text was not stored.
    if (this.isEditing() && this.editedMemory() !== this.readMemory) await this.saveMemory();
    else this.isEditing.set(false);
    return !this.isEditing();
  }

  protected async saveMemory(): Promise<void> {
    const id = this.projectId();
    // A project without an id has nowhere to store the text, and a second press while saving must
    // not start another write.
    if (!id || this.isSaving()) return;
    await this.change('Failed to Save Memory', async () => {
      // Read afresh because a build may have written since editing began. If the user turned "A"
      // into "B" while a build added "## C", the saved text is "B", a blank line and "## C".
      const stored = (await this.store.get(id))?.memory ?? '';
      const text = withBuildSections(this.editedMemory(), this.readMemory, stored);
      // An empty memory is stored as null, the same value that clearing writes.
      await this.store.update(id, { memory: text || null });
      // Shows the merged text at once, without waiting for the `memory` input to bring it.
      this.currentMemory.set(text);
      this.toasts.success(
        'Project Memory Saved',
        'AI agents will adhere to these project guidelines during builds.',
      );
    });
  }

  protected async clearMemory(): Promise<void> {
    const id = this.projectId();
    if (!id || this.isSaving()) return;
    const agreed = await this.confirmations.confirm({
      title: 'Clear Project Memory?',
      message:
        'This removes all persistent project guidelines. AI agents will revert to default behavior.',
      confirmText: 'Clear Memory',
      danger: true,
    });
    if (!agreed) return;
    await this.change('Failed to Clear Memory', async () => {
      await this.store.update(id, { memory: null });
      this.currentMemory.set('');
      // The draft goes as well, or an open editor would keep the text that was just cleared.
      this.editedMemory.set('');
      this.toasts.success('Project Memory Cleared', 'Project memory has been reset.');
    });
  }

  /** Closes the editor once the change is made. */
  private async change(failure: string, make: () => Promise<void>): Promise<void> {
    // `isSaving` serves as the busy flag. If `make` throws, the line that closes the editor is not
    // reached, so the user's draft stays on screen.
    await this.toasts.once(this.isSaving, failure, async () => {
      await make();
      this.isEditing.set(false);
    });
  }
}
