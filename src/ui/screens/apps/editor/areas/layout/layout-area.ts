/*
 * Edits the look of a form, its pages and its sections. It reads the layout from `FormBuilder` and
 * writes through `OpenApp`, so nothing of the layout is kept here. Pages and sections share the
 * same methods, with a kind that picks the list to work on. After an action on a part, the focus
 * is set for the next drawing, so someone on the keyboard keeps their place.
 */
import { Component, computed, inject } from '@angular/core';

import type { FormPage, FormSection } from '#shared/forms/layout';
import { counted } from '#shared/text/counted';

import { IconComponent } from '../../../../../kit/icon/icon';
import { IconButtonComponent } from '../../../../../kit/icon/icon-button';
import { SelectComponent } from '../../../../../kit/select/select';
import { FormBuilder } from '../../form-builder';
import { duplicateSection, reorder } from '../../layout-edits';
import { OpenApp } from '../../open-app';
import { AreaBlockComponent } from '../area-block';
import { focusLater } from '../focus-later';
import { FormOutlineComponent } from './form-outline';
import { APPEARANCES, LAYOUT_CHOICES } from './layout-choices';
import { type PartAction, PartRowComponent } from './part-row';
import { ResultPanelFieldsComponent } from './result-panel-fields';

const MOST_PAGES = 100;
/**
 * Maps a kind to its list in the layout, and `Kind` derives from it. The kind also forms the class
 * of the add button that `focus` looks for.
 */
const LISTS = { page: 'pages', section: 'sections' } as const;
type Kind = keyof typeof LISTS;

/** How the form is laid out: its look, its pages and its sections. */
@Component({
  selector: 'qx-layout-area',
  imports: [
    AreaBlockComponent,
    FormOutlineComponent,
    IconButtonComponent,
    IconComponent,
    PartRowComponent,
    ResultPanelFieldsComponent,
    SelectComponent,
  ],
  templateUrl: './layout-area.html',
  styleUrl: './layout-area.css',
})
export class LayoutAreaComponent {
  private readonly open = inject(OpenApp);
  protected readonly counted = counted;
  protected readonly builder = inject(FormBuilder);
  private readonly focusLater = focusLater();

  protected readonly choices = LAYOUT_CHOICES;
  protected readonly appearances = APPEARANCES;
  protected readonly mostPages = MOST_PAGES;
  protected readonly hasResultPanel = computed(() =>
    ['split', 'workbench'].includes(this.builder.layout().mode),
  );
  protected readonly sections = computed(() => {
    // Fields point to their section by id, so the counts come from grouping them. A section that
    // no field names counts 0.
    const fields = Map.groupBy(this.builder.fields(), ({ section }) => section);
    return this.builder
      .layout()
      .sections.map((part) => ({ part, count: fields.get(part.id)?.length ?? 0 }));
  });

  /**
   * `value` must be one of the options of `key`: it arrives as plain text, and the assignment does
   * not check it.
   */
  protected choose(key: (typeof LAYOUT_CHOICES)[number]['key'], value: string): void {
    this.open.editLayout((layout) => void Object.assign(layout, { [key]: value }));
  }

  protected add(kind: Kind): void {
    // The id is made before the edit because the focus needs it afterwards.
    const id = crypto.randomUUID();
    this.open.editLayout((layout) => {
      const list = layout[LISTS[kind]];
      const name = kind === 'page' ? 'Page' : 'Section';
      // The title counts the list before the push: with two pages the new one is 'Page 3'. Titles
      // can repeat, ids tell the parts apart.
      list.push({ id, title: `${name} ${list.length + 1}`, description: '' });
    });
    this.focus(kind, id, true);
  }

  protected setPage(id: string, values: Partial<FormPage>): void {
    this.set('page', id, values);
  }

  protected setSection(id: string, values: Partial<FormSection>): void {
    this.set('section', id, values);
  }

  protected act(kind: Kind, id: string, action: PartAction): void {
    const list = this.builder.layout()[LISTS[kind]];
    const index = list.findIndex((part) => part.id === id);
    // Taken before any edit, while the indexes still hold. For 'up' this is the part before, for
    // the other actions the one after. At either end it is undefined, and nothing moves.
    const neighbour = list[index + (action === 'up' ? -1 : 1)];
    switch (action) {
      case 'up':
      case 'down':
        if (neighbour) {
          this.open.editLayout((layout) => reorder(layout[LISTS[kind]], id, neighbour.id));
        }
        return this.focus(kind, id);
      case 'duplicate':
        if (kind === 'section') this.open.edit((draft) => duplicateSection(draft, id));
        else this.duplicatePage(id);
        // The layout is read again because `list` is from before the edit. The copy is expected
        // right after its original.
        return this.focus(kind, this.builder.layout()[LISTS[kind]][index + 1]?.id, true);
      case 'remove':
        this.open.removePart(kind, id);
        // The next part moves up into the gap and takes the focus, or the one before if the last
        // was removed: in [a, b, c], removing b leads to c, removing c to b. With none left, the
        // add button gets it.
        return this.focus(kind, (neighbour ?? list[index - 1])?.id);
    }
  }

  private set(kind: Kind, id: string, values: object): void {
    // Looks the part up by id in the layout being edited. If it is gone, nothing is changed.
    this.open.editLayout((layout) => {
      const part = layout[LISTS[kind]].find((each) => each.id === id);
      if (part) Object.assign(part, values);
    });
  }

  /** The fields stay on the first one: each stands on one page only. */
  private duplicatePage(id: string): void {
    this.open.editLayout(({ pages }) => {
      const index = pages.findIndex((page) => page.id === id);
      // An unknown id gives index -1 and so no page, which ends the edit below.
      const page = pages[index];
      if (!page || pages.length >= MOST_PAGES) return;
      pages.splice(index + 1, 0, {
        ...page,
        id: crypto.randomUUID(),
        title: `${page.title} (Copy)`,
      });
    });
  }

  private focus(kind: Kind, id = '', selects = false): void {
    // Escaping keeps a quote or backslash in an id from breaking the selector. The add button
    // comes second, for when no row matches.
    this.focusLater([`[data-part-id="${CSS.escape(id)}"] .title`, `.add-${kind}`], selects);
  }
}
