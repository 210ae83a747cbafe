/*
 * Offers the actions on the steps as a whole: undoing an import, switching between canvas and
 * text, validating, filling the window, and a menu for review, import and export. The work is done
 * by the injected services; the component itself only passes clicks on. Import takes two turns, as
 * the menu entry opens the hidden file input, and the input's change event then hands the file
 * over.
 */
import { Component, computed, inject, model } from '@angular/core';

import { IconComponent } from '../../../../kit/icon/icon';
import { IconButtonComponent } from '../../../../kit/icon/icon-button';
import { ActionMenuComponent } from '../../../../kit/menu/action-menu';
import type { ActionMenuItem } from '../../../../kit/menu/menu-entries';
import { DefinitionFiles } from '../definition-files';
import { OpenWorkflow } from '../open-workflow';
import { WorkflowSaving } from '../workflow-saving';
import { ComponentReview } from './component-review';

/** What can be done with the steps as a whole, beside the tabs. */
@Component({
  selector: 'qx-steps-tools',
  imports: [ActionMenuComponent, IconButtonComponent, IconComponent],
  template: `
    @if (open.canUndoFile()) {
      <button type="button" class="qx-button qx-button-small" (click)="open.undoFile()">
        <qx-icon name="undo" [size]="14" />Undo import
      </button>
    }
    <div class="modes" role="group" aria-label="Show the steps">
      @for (mode of modes; track mode.id) {
        <button
          type="button"
          [attr.aria-pressed]="open.mode() === mode.id"
          (click)="open.setMode(mode.id)"
        >
          {{ mode.label }}
        </button>
      }
    </div>
    <button type="button" class="qx-button qx-button-small" (click)="saving.validate()">
      <qx-icon name="check" [size]="14" />Validate
    </button>
    <input
      #chooser
      type="file"
      accept=".json,application/json"
      hidden
      aria-label="Import a workflow file"
      (change)="files.importFile(chooser)"
    />
    <button
      small
      [qxIconButton]="maximized() ? 'minimize' : 'maximize'"
      [label]="maximized() ? 'Exit fullscreen' : 'Maximize workflow visualization'"
      [title]="maximized() ? 'Exit fullscreen (Esc)' : 'Maximize workflow visualization'"
      (click)="maximized.set(!maximized())"
    ></button>
    <qx-action-menu label="More for the steps" [items]="menu()" (select)="run($event, chooser)" />
  `,
  styleUrl: './steps-tools.css',
})
export class StepsToolsComponent {
  protected readonly open = inject(OpenWorkflow);
  protected readonly saving = inject(WorkflowSaving);
  protected readonly files = inject(DefinitionFiles);
  /**
   * Private because the template does not read it; the menu and run use it from the class.
   */
  private readonly review = inject(ComponentReview);

  /** Whether the editor fills the window. */
  readonly maximized = model.required<boolean>();

  /**
   * The ids are kept as the literals "visual" and "json" instead of plain strings. They are
   * compared with the mode of the open workflow to mark the pressed button, and are passed to
   * setMode.
   */
  protected readonly modes = [
    { id: 'visual' as const, label: 'Visual' },
    { id: 'json' as const, label: 'JSON' },
  ];
  /**
   * Computed, so that the review entry changes its label and is disabled while a review runs, and
   * returns to normal by itself afterwards. The ids are what run receives.
   */
  protected readonly menu = computed((): readonly ActionMenuItem[] => {
    const isReviewing = this.review.componentUpgradesLoading();
    return [
      {
        id: 'review',
        label: isReviewing ? 'Reviewing…' : 'Review components',
        icon: 'workflow',
        disabled: isReviewing,
      },
      { id: 'import', label: 'Import', icon: 'upload', startsGroup: true },
      { id: 'export', label: 'Export', icon: 'download' },
    ];
  });

  /**
   * The file input comes in from the template, since it is a template variable there.
   */
  protected run(id: string, chooser: HTMLInputElement): void {
    // Whatever is neither import nor export starts a review, so a new menu entry needs a branch of
    // its own before the last one. The review reports its own errors, hence the promise is not
    // awaited.
    if (id === 'import') chooser.click();
    else if (id === 'export') this.files.exportFile();
    else void this.review.reviewComponents();
  }
}
