/*
 * Shows the list of templates and keeps it fresh. The component holds little itself:
 * TemplateListView supplies what is shown and reloads it, and TemplateActions carries out commands
 * such as creating a template. Both are provided here, so they live and die with this page and
 * share one state with its child components. The constructor connects them to the keyboard, to
 * synced changes and to the thumbnails, then starts the first load.
 */
import { Component, DestroyRef, effect, inject, untracked } from '@angular/core';

import { AiAvailabilityDirective } from '../../../kit/ai/ai-availability';
import { StatusBadgeComponent } from '../../../kit/badge/status-badge';
import { CollectionComponent } from '../../../kit/collection/collection-view';
import { FilterChipsComponent } from '../../../kit/collection/filter-chips';
import { RefreshButtonComponent } from '../../../kit/collection/refresh-button';
import { CardDirective, ColumnDirective } from '../../../kit/collection/templates';
import { Thumbnails } from '../../../kit/form-runtime/catalog/thumbnails';
import { IconComponent } from '../../../kit/icon/icon';
import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { formatShortcutLabel } from '../../../kit/keyboard/platform';
import { useScreenKeys } from '../../../kit/keyboard/screen-keys';
import { OpenGalleryDirective } from '../../../kit/marketplace/open-gallery';
import { PageHeaderComponent } from '../../../kit/page/page-header';
import { MomentPipe } from '../../../kit/time/moment';
import { SyncRefreshService } from '../../../services/sync-refresh';
import { FormatBadgeComponent } from './list/format-badge';
import { TemplateActions } from './list/template-actions';
import { TemplateCardComponent } from './list/template-card';
import { TemplateListView } from './list/template-list-view';

/** The templates that apps and workflows fill in. */
@Component({
  selector: 'qx-app-templates',
  imports: [
    AiAvailabilityDirective,
    CardDirective,
    CollectionComponent,
    ColumnDirective,
    FilterChipsComponent,
    FormatBadgeComponent,
    IconButtonComponent,
    IconComponent,
    MomentPipe,
    OpenGalleryDirective,
    PageHeaderComponent,
    RefreshButtonComponent,
    StatusBadgeComponent,
    TemplateCardComponent,
  ],
  providers: [TemplateActions, TemplateListView],
  templateUrl: './app-templates.html',
  styleUrl: './app-templates.css',
})
export default class AppTemplatesComponent {
  protected readonly view = inject(TemplateListView);
  protected readonly actions = inject(TemplateActions);

  protected readonly newKeys = formatShortcutLabel('mod+N');
  /**
   * Kept as a string because Angular would evaluate the double braces itself if they stood in the
   * markup.
   */
  protected readonly bindingExample = '{{ input.params.customerName }}';

  constructor() {
    const thumbnails = inject(Thumbnails);
    useScreenKeys({ 'mod+n': () => void this.actions.create() });
    const refresh = () => void this.view.refresh();
    // Apps and workflows count too, since a change in either can alter which templates are in use.
    // The DestroyRef ties the subscription to the life of this page.
    const related = ['templates', 'apps', 'workflows'] as const;
    inject(SyncRefreshService).whenApplied(related, refresh, inject(DestroyRef));
    // Runs again when the shown items change, so pictures are asked for only as their page comes
    // into view. Items without a thumbnail add an empty list and thereby drop out.
    effect(() => {
      const pictures = this.view.pages
        .shown()
        .flatMap((item) => item.presentation?.thumbnail ?? []);
      // Without untracked, any signal read while the pictures are resolved would also become a
      // trigger of this effect.
      untracked(() => void thumbnails.resolveThumbnails(pictures));
    });
    refresh();
  }
}
