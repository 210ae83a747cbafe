/*
 * Supplies a showcase page of the kit's controls with the sample values it walks through: themes,
 * fonts, sizes, class names, colours and sections. Nearly all of it is fixed data for the
 * template. What changes here is the selected tab and the answer to the last confirm dialog.
 */
import { NgComponentOutlet } from '@angular/common';
import { Component, inject, signal } from '@angular/core';

import { FONT_FAMILIES, FONT_SIZES, VALID_THEME_NAMES } from '#shared/appearance';

import { ThemeService } from '../../services/theme/theme';
import type { ConfirmOptions } from '../confirm/confirm-dialog';
import { ConfirmService } from '../confirm/confirm';
import { IconComponent } from '../icon/icon';
import { IconButtonComponent } from '../icon/icon-button';
import { PageHeaderComponent } from '../page/page-header';
import { SkeletonComponent } from '../page/skeleton';
import { CopyButtonComponent } from '../small/copy-button';
import { FieldErrorComponent } from '../small/field-error';
import { LoaderComponent } from '../small/loader';
import { SearchFieldComponent } from '../small/search-field';
import { TabDirective, TabsDirective } from '../tabs/tabs';
import { sections } from './sections';

/** Shows every control of the kit in all its states, in any theme, font and size. */
@Component({
  selector: 'qx-gallery',
  imports: [
    CopyButtonComponent,
    FieldErrorComponent,
    IconButtonComponent,
    IconComponent,
    LoaderComponent,
    NgComponentOutlet,
    PageHeaderComponent,
    SearchFieldComponent,
    SkeletonComponent,
    TabDirective,
    TabsDirective,
  ],
  templateUrl: './gallery.html',
  styleUrl: './gallery.css',
})
export class GalleryComponent {
  /**
   * Protected, because a template can't reach private members; the confirm service below is used
   * only by `ask` and stays private.
   */
  protected readonly theme = inject(ThemeService);
  private readonly confirmService = inject(ConfirmService);

  protected readonly themes = VALID_THEME_NAMES;
  protected readonly fonts = FONT_FAMILIES;
  protected readonly sizes = FONT_SIZES;
  /**
   * Holds component classes, not instances. NgComponentOutlet can create them from the class, so
   * they need not be listed in `imports`.
   */
  protected readonly sections = sections;
  /**
   * Stays empty until the first dialog has been answered.
   */
  protected readonly answer = signal('');
  protected readonly tab = signal('Runs');

  protected readonly buttons = ['', 'qx-button-primary', 'qx-button-danger', 'qx-button-ghost'];
  protected readonly badges = ['', 'primary', 'success', 'warning', 'danger', 'info'];
  protected readonly surfaces = ['bg', 'bg-elevated', 'surface', 'surface-2', 'surface-3'];
  protected readonly colors = ['accent', 'success', 'warning', 'danger', 'info'];
  protected readonly types = ['display', 'heading', 'title', 'body', 'control', 'small', 'micro'];

  /**
   * The two samples differ on purpose in what they cover: one is marked as dangerous and has a
   * line break in its message, the other leaves `danger` out and has a single line.
   */
  protected readonly questions: readonly ConfirmOptions[] = [
    {
      title: 'Delete “Weekly report”?',
      message: 'The workflow and its 12 versions will be removed.\nRuns that have ended stay.',
      confirmText: 'Delete',
      danger: true,
    },
    {
      title: 'Install anyway?',
      message: 'This connector was made for an older version.',
      confirmText: 'Install',
    },
  ];

  protected async ask(options: ConfirmOptions): Promise<void> {
    // The answer is set only after the dialog has closed, so the previous one remains until then.
    // If the promise is rejected, it remains as well.
    this.answer.set((await this.confirmService.confirm(options)) ? 'Yes' : 'No');
  }
}
