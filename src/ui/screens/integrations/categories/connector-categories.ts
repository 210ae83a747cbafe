/*
 * Shows the categories page by joining the shared category list to the editing of connector
 * categories. The component provides that editing itself, so its lists live and end with the page.
 */
import { Component, inject } from '@angular/core';
import { RouterLink } from '@angular/router';

import type { ConnectorCategory } from '#shared/records/app';

import { CategoryListComponent } from '../../../kit/categories/category-list';
import { IconComponent } from '../../../kit/icon/icon';
import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { escapeLeadsTo } from '../../../kit/keyboard/escape-leads-to';
import { PageHeaderComponent } from '../../../kit/page/page-header';
import { ConnectorCategoryEditing } from './category-editing';

/** The categories that connectors are filed under. */
@Component({
  selector: 'qx-connector-categories',
  imports: [
    CategoryListComponent,
    IconButtonComponent,
    IconComponent,
    PageHeaderComponent,
    RouterLink,
  ],
  providers: [ConnectorCategoryEditing],
  templateUrl: './connector-categories.html',
})
export default class ConnectorCategoriesComponent {
  protected readonly editing = inject(ConnectorCategoryEditing);
  /**
   * Matches the rule in remove(), which turns the default category away.
   */
  protected readonly canRemove = ({ isDefault }: ConnectorCategory) => !isDefault;

  constructor() {
    // Registers the way back by Escape, which is done while the constructor still runs; the load
    // is started and not awaited.
    escapeLeadsTo(() => '/integrations');
    void this.editing.load();
  }
}
