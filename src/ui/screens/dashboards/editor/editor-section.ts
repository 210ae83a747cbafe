/*
 * Gives the template of one section what it needs: the section and its index from the parent, and
 * the draft, the section edits and the tile drag from services shared with the whole editor.
 * Adding a widget and opening its settings are left to the parent through outputs.
 */
import { Component, inject, input, output } from '@angular/core';

import type { DashboardWidget } from '#shared/dashboards/definition';
import { counted } from '#shared/text/counted';

import { IconComponent } from '../../../kit/icon/icon';
import { IconButtonComponent } from '../../../kit/icon/icon-button';
import type { FilledSection } from '../view/sections';
import { OpenDashboard } from './open-dashboard';
import { SectionEdits } from './section-edits';
import { TileDrag } from './tile-drag';
import { WidgetTileComponent } from './widget-tile';

/** A section in the editor: its title, its place, and its widgets on their grid. */
@Component({
  selector: 'qx-editor-section',
  imports: [IconButtonComponent, IconComponent, WidgetTileComponent],
  templateUrl: './editor-section.html',
  styleUrl: './editor-section.css',
})
export class EditorSectionComponent {
  protected readonly counted = counted;
  protected readonly open = inject(OpenDashboard);
  protected readonly edits = inject(SectionEdits);
  protected readonly drag = inject(TileDrag);

  readonly section = input.required<FilledSection>();
  /** Among the sections. */
  readonly index = input.required<number>();
  /**
   * Names no section; the listener has to know which one it is bound to.
   */
  readonly addWidget = output();
  readonly openSettings = output<DashboardWidget>();
}
