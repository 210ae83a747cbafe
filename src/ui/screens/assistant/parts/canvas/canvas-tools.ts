/*
 * Offers formatting, reset, copy and download for the source of a canvas and hands each click to
 * the CanvasDocument. Its signals decide what is shown: Format needs a page whose source is in
 * view, and Reset appears while the code differs from the owner's text. In a narrow container the
 * labels vanish and the icons stay, with the names kept for screen readers.
 */
import { Component, inject, input } from '@angular/core';

import { IconComponent } from '../../../../kit/icon/icon';
import { IconButtonComponent } from '../../../../kit/icon/icon-button';
import { CanvasDocument } from './canvas-document';

/** What can be done with the source of a canvas. */
@Component({
  selector: 'qx-canvas-tools',
  imports: [IconButtonComponent, IconComponent],
  template: `
    @if (!canvas.isMarkdown() && canvas.mode() !== 'preview') {
      <button
        type="button"
        class="qx-button qx-button-ghost qx-button-small"
        aria-label="Format"
        title="Format & Indent HTML"
        (click)="canvas.formatCode()"
      >
        <qx-icon name="sliders" [size]="13" /><span class="label">Format</span>
      </button>
    }
    @if (canvas.isModified()) {
      <button
        type="button"
        class="qx-button qx-button-ghost qx-button-small reset"
        aria-label="Reset"
        title="Reset to original code"
        (click)="canvas.resetCode()"
      >
        <qx-icon name="refresh" [size]="13" /><span class="label">Reset</span>
      </button>
    }
    <button
      type="button"
      class="qx-button qx-button-ghost qx-button-small"
      [attr.aria-label]="canvas.copied() ? 'Copied!' : 'Copy'"
      [title]="'Copy ' + canvas.kind() + ' source'"
      (click)="canvas.copyCode()"
    >
      <qx-icon [name]="canvas.copied() ? 'check' : 'copy'" [size]="13" />
      <span class="label">{{ canvas.copied() ? 'Copied!' : 'Copy' }}</span>
    </button>
    @if (exportLabel(); as label) {
      <button
        type="button"
        class="qx-button qx-button-ghost qx-button-small"
        [attr.aria-label]="label"
        [title]="downloadTitle()"
        (click)="canvas.downloadSource()"
      >
        <qx-icon name="download" [size]="13" /><span class="label">{{ label }}</span>
      </button>
    } @else {
      <button
        qxIconButton="download"
        small
        [label]="downloadTitle()"
        (click)="canvas.downloadSource()"
      ></button>
    }
  `,
  styles: `
    :host {
      display: flex;
      align-items: center;
    }

    .reset {
      color: var(--qx-warning);
    }

    @container canvas (width < 44rem) {
      .label {
        display: none;
      }
    }
  `,
})
export class CanvasToolsComponent {
  /**
   * Provided further up and shared with the editor and the preview, so a format or reset from here
   * shows in them at once.
   */
  protected readonly canvas = inject(CanvasDocument);
  /**
   * With a text, the download is a button that carries it as its label; with an empty one, it is a
   * bare icon button.
   */
  readonly exportLabel = input('');

  /**
   * Gives "Download .md file" for Markdown and "Download .html file" for a page. The signals
   * behind it are read while the template renders, so the title follows a change of type.
   */
  protected downloadTitle(): string {
    return `Download .${this.canvas.extension()} file`;
  }
}
