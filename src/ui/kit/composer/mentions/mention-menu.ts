import {
  Component,
  ElementRef,
  computed,
  inject,
  input,
  linkedSignal,
  output,
} from '@angular/core';

import {
  MENTION_KIND_LABELS,
  type MentionItem,
  type MentionKind,
  isSameItem,
} from '#shared/records/mention';

import { IconComponent } from '../../icon/icon';
import { nextInTurn } from '../../menu/arrow-keys';
import { LoaderComponent } from '../../small/loader';
import { MENTION_KIND_ICONS, MENTION_KIND_PLURAL_LABELS } from './mention-kinds';
import type { MentionMenu } from './mention-picker-state';

const ALL_KINDS: readonly MentionKind[] = ['app', 'workflow', 'template', 'connector'];

let instances = 0;

/**
 * What an "@" in a prompt field can stand for. The focus stays in the field, which moves the active
 * row and names it in its `aria-activedescendant`. Where the menu stands is up to the field.
 */
@Component({
  selector: 'qx-mention-menu',
  imports: [IconComponent, LoaderComponent],
  host: {
    class: 'qx-popover',
    // Pressing a row leaves the focus in the field.
    '(mousedown)': '$event.preventDefault()',
    '(document:pointerdown)': 'onPress($event)',
  },
  templateUrl: './mention-menu.html',
  styleUrl: './mention-menu.css',
})
export class MentionMenuComponent implements MentionMenu {
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  readonly items = input<readonly MentionItem[]>([]);
  readonly query = input('');
  /** The kinds that can be named; nothing for all. */
  readonly kinds = input<readonly MentionKind[] | null>();
  readonly loading = input(false);
  readonly choose = output<MentionItem>();
  readonly dismiss = output();

  protected readonly icons = MENTION_KIND_ICONS;
  protected readonly labels = MENTION_KIND_LABELS;

  /** Where the keys or the mouse went. A new query begins at its best match again. */
  private readonly reached = linkedSignal<string, MentionItem | undefined>({
    source: this.query,
    computation: () => undefined,
  });
  /** The same items come again after every key: the row is found by what it shows. */
  protected readonly active = computed(() => {
    const reached = this.reached();
    return this.items().find((item) => reached && isSameItem(item, reached)) ?? this.items()[0];
  });

  readonly listId = `qx-mention-menu-${++instances}`;
  /** The element of the active row. */
  readonly activeId = computed(() => {
    const active = this.active();
    return active ? this.idOf(this.items().indexOf(active)) : null;
  });

  /** "apps or workflows". */
  protected readonly scope = computed(() => {
    const kinds = this.kinds()?.length ? this.kinds() : ALL_KINDS;
    const names = kinds?.map((kind) => MENTION_KIND_PLURAL_LABELS[kind].toLowerCase()) ?? [];
    return names.join(', ').replace(/, ([^,]*)$/, ' or $1');
  });

  move(step: 1 | -1): void {
    this.activate(nextInTurn(this.items(), this.active(), step));
  }

  commit(): boolean {
    const active = this.active();
    if (active) this.choose.emit(active);
    return active !== undefined;
  }

  protected activate(item: MentionItem | undefined): void {
    this.reached.set(item);
  }

  protected idOf(row: number): string {
    return `${this.listId}-${row}`;
  }

  protected onPress({ target }: Event): void {
    if (target instanceof Node && !this.element.contains(target)) this.dismiss.emit();
  }
}
