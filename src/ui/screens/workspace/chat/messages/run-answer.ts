/*
 * Renders the answer or the error text of a run as Markdown and makes links of the changed files
 * that it names. The HTML is computed from the text and the files: rendered first, linked next,
 * then passed to Angular as trusted markup. Its elements have no Angular listeners of their own,
 * so the container catches clicks and Enter and finds out which name was meant.
 */
import { Component, computed, inject, input, output } from '@angular/core';
import { DomSanitizer } from '@angular/platform-browser';

import { IconComponent } from '../../../../kit/icon/icon';
import { handleCodeBlockClick } from '../../../../kit/markdown/handle-code-block-click';
import { escapeHtml } from '../../../../kit/markdown/held-markup';
import { renderMarkdown } from '../../../../kit/markdown/render-markdown';
import { CopyTextComponent } from '../../../../kit/chat/copy-text';
import { ToastService } from '../../../../services/toast';
import { baseName } from '../../base-name';
import type { FileChange } from './file-change';

/** What the agent says when it is done, or why it stopped. */
@Component({
  selector: 'qx-run-answer',
  imports: [CopyTextComponent, IconComponent],
  host: {
    role: 'region',
    '[attr.aria-label]': "failed() ? 'Why the session stopped' : 'Agent answer'",
    '[class.failed]': 'failed()',
  },
  template: `
    <header>
      <qx-icon [name]="failed() ? 'alert' : 'message'" [size]="14" />
      <h4>{{ failed() ? 'Why it stopped' : 'Answer' }}</h4>
      <ng-content />
      <qx-copy-text [text]="text()" [what]="failed() ? 'error' : 'answer'" />
    </header>
    <div
      class="qx-markdown"
      [innerHTML]="html()"
      (click)="onClick($event)"
      (keydown.enter)="openNamed($event)"
    ></div>
  `,
  styles: `
    :host {
      display: block;
    }

    :host(.failed) {
      padding-inline-start: var(--qx-space-3);
      border-inline-start: 2px solid var(--qx-danger);
    }

    header {
      display: flex;
      align-items: center;
      flex-wrap: wrap;
      gap: 0 var(--qx-space-1);
      min-height: 2rem;
      color: var(--qx-text-muted);
      font-size: var(--qx-type-small);
    }

    h4 {
      flex: 1;
      white-space: nowrap;
      margin-inline-start: var(--qx-space-1);
    }

    :host(.failed) header {
      color: var(--qx-danger);
    }
  `,
})
export class RunAnswerComponent {
  readonly text = input.required<string>();
  readonly failed = input(false);
  /** Those that the run has changed: their names in the text open them. */
  readonly files = input<readonly FileChange[]>([]);
  readonly openFile = output<FileChange>();

  private readonly sanitizer = inject(DomSanitizer);
  private readonly toasts = inject(ToastService);
  // The renderer escapes all that comes from the agent.
  protected readonly html = computed(() => {
    const html = renderMarkdown(this.text(), { interactive: true, linksPictures: true });
    // Angular does not sanitize this markup any more, so whatever is added to it must be escaped
    // before this point. The links come after the rendering, because they look for the code
    // elements that it wrote.
    return this.sanitizer.bypassSecurityTrustHtml(withFileLinks(html, this.files()));
  });

  protected onClick(event: Event): void {
    const isServed = handleCodeBlockClick(event, {
      onCopyFailed: () => this.toasts.error('Copy Failed', 'Could not access the clipboard.'),
    });
    // The buttons of code blocks come first; only a click that they did not use is looked up as a
    // file name.
    if (!isServed) this.openNamed(event);
  }

  protected openNamed({ target }: Event): void {
    if (!(target instanceof Element)) return;
    // Outside a link the name is undefined, which equals no path, so nothing is sent.
    const name = target.closest('code[role=link]')?.textContent;
    const file = this.files().find(({ path }) => path === name || baseName(path) === name);
    if (file) this.openFile.emit(file);
  }
}

/** Where the text names a file that the run has changed, the name opens it. */
function withFileLinks(html: string, files: readonly FileChange[]): string {
  // A file in the root has the same path and base name; the Set keeps such a name once.
  const names = new Set(files.flatMap(({ path }) => [path, baseName(path)]));
  return [...names].reduce((linked, name) => {
    // The rendered text is escaped, so a name with an ampersand is only found when it is escaped
    // as well.
    const text = escapeHtml(name);
    // Only a code element that holds the name and nothing else matches. The replacement is a
    // function because a plain string would treat dollar signs as patterns: a name with two in a
    // row would lose one.
    return linked.replaceAll(
      `<code>${text}</code>`,
      () => `<code role="link" tabindex="0" title="Open diff">${text}</code>`,
    );
  }, html);
}
