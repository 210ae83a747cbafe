import { Component, input, output } from '@angular/core';

import { type EmailReferenceFile, MOST_REFERENCE_FILES } from '#shared/records/email-trigger';
import { referenceVariable } from '#shared/triggers/reference-variable';

import { IconComponent } from '../../../../kit/icon/icon';
import { IconButtonComponent } from '../../../../kit/icon/icon-button';

/** Files of this computer that every run gets, each under a variable's name. */
@Component({
  selector: 'qx-reference-files',
  imports: [IconButtonComponent, IconComponent],
  template: `
    @let files = this.files();
    <section>
      <header class="with-button">
        <div>
          <h3>Reference files <small>optional</small></h3>
          <p>Expose files to the workflow under your own variable names.</p>
        </div>
        <button
          type="button"
          class="qx-button qx-button-small"
          [disabled]="files.length >= most"
          (click)="add()"
        >
          <qx-icon name="plus" [size]="13" />Add file
        </button>
      </header>
      @for (file of files; track $index) {
        <div class="row">
          <input
            #variable
            class="qx-input qx-mono"
            aria-label="Variable name"
            placeholder="cvPath"
            maxlength="80"
            [value]="file.variableName"
            (input)="change($index, { variableName: variable.value })"
          />
          <input
            #path
            class="qx-input qx-mono"
            aria-label="File path"
            placeholder="C:\\Users\\me\\cv.pdf"
            maxlength="2000"
            [value]="file.path"
            (input)="change($index, { path: path.value })"
          />
          <input
            #choice
            hidden
            type="file"
            (change)="choose($index, choice.files?.[0]); choice.value = ''"
          />
          <button type="button" class="qx-button" (click)="choice.click()">Choose…</button>
          <button qxIconButton="trash" label="Remove file" (click)="remove($index)"></button>
          <p class="qx-hint">
            The workflow reads it as <code>{{ tokenOf(file) }}</code>
          </p>
        </div>
      }
    </section>
  `,
  styleUrl: './trigger-editor.css',
  styles: `
    .with-button {
      display: flex;
      gap: var(--qx-space-4);
      align-items: center;
      justify-content: space-between;
    }

    .row {
      display: grid;
      grid-template-columns: minmax(6rem, 1fr) minmax(8rem, 2fr) auto auto;
      gap: var(--qx-space-1) var(--qx-space-2);
      align-items: center;
    }

    .row .qx-hint {
      grid-column: 1 / -1;
    }
  `,
})
export class ReferenceFilesComponent {
  readonly files = input.required<readonly EmailReferenceFile[]>();
  readonly filesChange = output<readonly EmailReferenceFile[]>();

  protected readonly most = MOST_REFERENCE_FILES;

  protected add(): void {
    const names = this.files().map((file) => file.variableName);
    let variableName = 'cvPath';
    for (let place = 2; names.includes(variableName); place++) {
      variableName = `referenceFile${place}`;
    }
    this.filesChange.emit([...this.files(), { variableName, path: '' }]);
  }

  protected change(index: number, changes: Partial<EmailReferenceFile>): void {
    this.filesChange.emit(
      this.files().map((file, position) => (position === index ? { ...file, ...changes } : file)),
    );
  }

  protected async choose(index: number, file: File | undefined): Promise<void> {
    const path = file && (await globalThis.orvane?.pathOf(file));
    if (path) this.change(index, { path });
  }

  protected remove(index: number): void {
    this.filesChange.emit(this.files().filter((_, position) => position !== index));
  }

  protected tokenOf({ variableName }: EmailReferenceFile): string {
    return `{{ input.params.${referenceVariable(variableName) || 'file'} }}`;
  }
}
