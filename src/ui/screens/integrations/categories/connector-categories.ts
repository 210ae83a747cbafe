import {
  Component,
  type ElementRef,
  Injector,
  afterNextRender,
  inject,
  signal,
  viewChild,
} from '@angular/core';
import { RouterLink } from '@angular/router';

import type { ConnectorCategory } from '#shared/records/app';

import { IconComponent } from '../../../kit/icon/icon';
import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { PageHeaderComponent } from '../../../kit/page/page-header';
import { PageStateComponent } from '../../../kit/page/page-state';
import { SkeletonComponent } from '../../../kit/page/skeleton';
import { CategoryEditing, counted } from './category-editing';

/** The categories that connectors are filed under. */
@Component({
  selector: 'qx-connector-categories',
  imports: [
    IconButtonComponent,
    IconComponent,
    PageHeaderComponent,
    PageStateComponent,
    RouterLink,
    SkeletonComponent,
  ],
  providers: [CategoryEditing],
  templateUrl: './connector-categories.html',
  styleUrl: './connector-categories.css',
})
export default class ConnectorCategoriesComponent {
  protected readonly editing = inject(CategoryEditing);
  private readonly injector = inject(Injector);
  private readonly nameField = viewChild<ElementRef<HTMLInputElement>>('renamed');
  private readonly newField = viewChild.required<ElementRef<HTMLInputElement>>('added');

  protected readonly counted = counted;
  /** The category that is getting another name. */
  protected readonly editingId = signal<string | undefined>(undefined);
  protected readonly editingName = signal('');
  protected readonly newName = signal('');

  constructor() {
    void this.editing.load();
  }

  protected async add(): Promise<void> {
    if (await this.editing.add(this.newName())) this.newName.set('');
    this.newField().nativeElement.focus();
  }

  protected startEdit({ id, name }: ConnectorCategory): void {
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

  protected async saveEdit(category: ConnectorCategory): Promise<void> {
    const isSaved = await this.editing.rename(category, this.editingName());
    if (isSaved && this.editingId() === category.id) this.endEdit();
  }

  protected async remove(category: ConnectorCategory): Promise<void> {
    if (await this.editing.remove(category)) this.newField().nativeElement.focus();
  }
}
