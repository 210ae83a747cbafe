/*
 * Shows the categories of apps in the shared category list, with a way back to the apps. The list
 * does the displaying and gets an editing object that knows the apps' store; this component only
 * joins the two and starts the loading.
 */
import { Component, inject } from '@angular/core';
import { RouterLink } from '@angular/router';

import { CategoryListComponent } from '../../../kit/categories/category-list';
import { IconComponent } from '../../../kit/icon/icon';
import { escapeLeadsTo } from '../../../kit/keyboard/escape-leads-to';
import { PageHeaderComponent } from '../../../kit/page/page-header';
import { getAppGradient } from '../list/app-avatar';
import { AppCategoryEditing } from './app-category-editing';

/** The categories that apps are found by. */
@Component({
  selector: 'qx-app-categories',
  imports: [CategoryListComponent, IconComponent, PageHeaderComponent, RouterLink],
  providers: [AppCategoryEditing],
  template: `
    <qx-page-header
      title="Manage Categories"
      subtitle="Organize your apps into distinct categories for easier discovery."
    >
      <a class="qx-button" routerLink="/apps">
        <qx-icon name="arrow-left" [size]="15" />Back to Apps
      </a>
    </qx-page-header>
    <qx-category-list [editing]="editing" [colorOf]="colorOf" />
  `,
})
export default class AppCategoriesComponent {
  /**
   * Provided by this component, so its state starts anew with each visit.
   */
  protected readonly editing = inject(AppCategoryEditing);
  /**
   * Passed on as a plain function, without a this. It is the one that colours app avatars.
   */
  protected readonly colorOf = getAppGradient;

  constructor() {
    // Needs the path as a function, not as a string.
    escapeLeadsTo(() => '/apps');
    void this.editing.load();
  }
}
