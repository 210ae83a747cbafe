/*
 * Shows the figures of a text, buttons for standard sections and a table of contents, and changes
 * nothing itself: each click leaves as an output for the host to act on. The figures are computed
 * here from `text`, whereas the headings come in ready. The host therefore has to derive both from
 * the same text, or they contradict each other.
 */
import { Component, computed, input, output } from '@angular/core';

import { IconComponent } from '../icon/icon';
import { IconButtonComponent } from '../icon/icon-button';
import { type OutlineEntry, computeDocumentStats } from './outline';
import { type StandardSection, standardTemplates } from './tools';

/** The headings and figures of a Markdown text, and sections that can be added to it. */
@Component({
  selector: 'qx-document-outline',
  imports: [IconButtonComponent, IconComponent],
  host: { role: 'region', 'aria-label': 'Document outline' },
  template: `
    <header>
      <qx-icon name="list" [size]="14" />
      <strong>Document Outline</strong>
      <button qxIconButton="x" label="Close outline" small (click)="closed.emit()"></button>
    </header>
    <p class="chips">
      <span class="qx-badge">{{ stats().words }} words</span>
      <span class="qx-badge">{{ stats().lines }} lines</span>
      <span class="qx-badge">~{{ stats().readingTimeMinutes }}m read</span>
    </p>
    @if (!readOnly()) {
      <div class="sections">
        <span>Add standard section:</span>
        <div class="chips">
          @for (section of standardTemplates; track section.label) {
            <button
              type="button"
              class="qx-button qx-button-small"
              [title]="'Insert ' + section.label + ' section'"
              (click)="insert.emit(section)"
            >
              + {{ section.label }}
            </button>
          }
        </div>
      </div>
    }
    <nav aria-label="Table of contents">
      @for (heading of headings(); track heading.line) {
        <button
          type="button"
          [title]="'Jump to line ' + heading.line"
          [class.top]="heading.level === 1"
          [style.--depth]="depthOf(heading)"
          (click)="jump.emit(heading)"
        >
          <span class="level">H{{ heading.level }}</span>
          <span class="text">{{ heading.text }}</span>
          <span class="line">L{{ heading.line }}</span>
        </button>
      } @empty {
        <p class="none">
          <qx-icon name="info" [size]="14" />
          <span>
            No headings found. Use <code>#</code> or <code>##</code> to structure your spec.
          </span>
        </p>
      }
    </nav>
  `,
  styleUrl: './document-outline.css',
})
export class DocumentOutlineComponent {
  readonly text = input.required<string>();
  /**
   * Each needs a line of its own, as the template tracks the entries by `line`.
   */
  readonly headings = input.required<readonly OutlineEntry[]>();
  /**
   * Takes away the section buttons only; jumping to a heading changes no text and stays possible.
   */
  readonly readOnly = input(false);

  readonly jump = output<OutlineEntry>();
  readonly insert = output<StandardSection>();
  /**
   * The outline does not hide itself: the host has to remove it when this fires.
   */
  readonly closed = output();

  /**
   * A template reaches only members of its class, so the imported list is made one.
   */
  protected readonly standardTemplates = standardTemplates;
  /**
   * A blank text gives zeros, any other at least one minute.
   */
  protected readonly stats = computed(() => computeDocumentStats(this.text()));
  /**
   * Levels 1 to 4 give depths 0 to 3. Levels 5 and 6 stay at 3, so deep headings are indented no
   * further.
   */
  protected readonly depthOf = ({ level }: OutlineEntry): number => Math.min(level, 4) - 1;
}
