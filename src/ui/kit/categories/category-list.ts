import { NgTemplateOutlet } from '@angular/common';
import {
  Component,
  type ElementRef,
  Injector,
  type TemplateRef,
  afterNextRender,
  contentChild,
  inject,
  input,
  signal,
  viewChild,
} from '@angular/core';

import { IconComponent } from '../icon/icon';
import { IconButtonComponent } from '../icon/icon-button';
import { PageStateComponent } from '../page/page-state';
import { SkeletonComponent } from '../page/skeleton';
import type { CategoryEditing } from './category-editing';

/**
 * Adds, renames and deletes categories. What only some have stands in `<ng-template #mark let-category>`
 * after their names, and `<ng-template #actions let-category>` before the buttons.
 */
@Component({
  selector: 'qx-category-list',
  imports: [
    IconButtonComponent,
    IconComponent,
    NgTemplateOutlet,
    PageStateComponent,
    SkeletonComponent,
  ],
  host: { class: 'qx-card', '[attr.aria-busy]': 'editing().loading()' },
  templateUrl: './category-list.html',
  styleUrl: './category-list.css',
})
export class CategoryListComponent<Item extends { readonly id: string; readonly name: string }> {
  readonly editing = input.required<CategoryEditing<Item>>();
  /** Whether the user may delete a category. */
  readonly canRemove = input<(category: Item) => boolean>(() => true);
  /** What fills the dot before a name. Without it there is none. */
  readonly colorOf = input<(name: string) => string>();

  private readonly injector = inject(Injector);
  protected readonly mark = contentChild<TemplateRef<{ $implicit: Item }>>('mark');
  protected readonly actions = contentChild<TemplateRef<{ $implicit: Item }>>('actions');
  private readonly nameField = viewChild<ElementRef<HTMLInputElement>>('renamed');
  private readonly newField = viewChild.required<ElementRef<HTMLInputElement>>('added');

  /** The category that is getting another name. */
  protected readonly editingId = signal<string | undefined>(undefined);
  protected readonly editingName = signal('');
  protected readonly newName = signal('');

  protected async add(): Promise<void> {
    if (await this.editing().add(this.newName())) this.newName.set('');
    this.newField().nativeElement.focus();
  }

  protected startEdit({ id, name }: Item): void {
    this.editingId.set(id);
    this.editingName.set(name);
    afterNextRender(() => this.nameField()?.nativeElement.select(), { injector: this.injector });
  }

  /** Then the focus is where the field was. */
  protected endEdit(): void {
    const id = this.editingId();
    this.editingId.set(undefined);
    const focus = () => document.getElementById(`rename-${id}`)?.focus();
    afterNextRender(focus, { injector: this.injector });
  }

  protected async saveEdit(category: Item): Promise<void> {
    const isSaved = await this.editing().rename(category, this.editingName());
    if (isSaved && this.editingId() === category.id) this.endEdit();
  }

  protected async remove(category: Item): Promise<void> {
    if (await this.editing().remove(category)) this.newField().nativeElement.focus();
  }
}
