/*
 * Lists the sections that match the search, each with its fields, and lets a person fold them or
 * go to a field. All state lives in the shared `FormBuilder`: the search text, the folded sections
 * and the fields. Clicks call the builder, its signals change, and `sections` is computed anew.
 */
import { Component, computed, inject } from '@angular/core';

import { IconComponent } from '../../../../../kit/icon/icon';
import { SearchFieldComponent } from '../../../../../kit/small/search-field';
import { FormBuilder } from '../../form-builder';
import { fieldTypeLabel } from '../../fields/field-types';

/** The sections with their fields. A click on a field leads to its settings. */
@Component({
  selector: 'qx-form-outline',
  imports: [IconComponent, SearchFieldComponent],
  template: `
    <qx-search-field
      label="Search sections"
      placeholder="Search sections"
      [(value)]="builder.sectionSearch"
    />
    <ul>
      @for (section of sections(); track section.id) {
        <li>
          <button
            type="button"
            class="section"
            [attr.aria-expanded]="section.isOpen"
            (click)="builder.toggleSection(section.id)"
          >
            <qx-icon [name]="section.isOpen ? 'chevron-down' : 'chevron-right'" [size]="14" />
            <strong>{{ section.title || 'Untitled section' }}</strong>
            <span class="count">{{ section.fields.length }}</span>
          </button>
          @if (section.isOpen) {
            @for (field of section.fields; track field.id) {
              <button type="button" class="field" (click)="builder.showField(field.id)">
                <span>{{ field.label || 'Untitled field' }}</span>
                <span class="type">{{ typeLabel(field.type) }}</span>
              </button>
            }
          }
        </li>
      } @empty {
        <li class="none qx-hint">No section matches “{{ builder.sectionSearch() }}”.</li>
      }
    </ul>
  `,
  styleUrl: './form-outline.css',
})
export class FormOutlineComponent {
  protected readonly builder = inject(FormBuilder);
  /**
   * The template reaches only members of the class, so the imported function needs one.
   */
  protected readonly typeLabel = fieldTypeLabel;

  protected readonly sections = computed(() => {
    // Groups the fields once instead of searching all of them for each section. Fields keep their
    // order within a group.
    const fields = Map.groupBy(this.builder.fields(), ({ section }) => section);
    const collapsed = this.builder.collapsedSections();
    // The builder's filter sets which sections appear and in what order. A section without fields
    // has no group, so it gets an empty list and counts 0. The set names the folded ones, so a
    // section it does not know starts open.
    return this.builder.filteredSections().map(({ id, title }) => ({
      id,
      title,
      fields: fields.get(id) ?? [],
      isOpen: !collapsed.has(id),
    }));
  });
}
