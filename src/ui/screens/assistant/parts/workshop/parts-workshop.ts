/*
 * Draws the canvas, the app card and the context menu on one page with fixed samples, and plays
 * the owner that they need. The canvas appears twice, once for a page and once for Markdown. What
 * the card and the menu emit is written to signals here, and the bindings hand the collapsed state
 * and the selection back to them.
 */
import { Component, signal } from '@angular/core';

import { ContextMenuComponent, type ContextMenuSelection } from '../context-menu/context-menu';
import { AssistantAppCardComponent } from '../app-card/assistant-app-card';
import { HtmlCanvasComponent } from '../canvas/html-canvas';
import { SAMPLE_APP, SAMPLE_CATEGORIES, SAMPLE_PAGE, SAMPLE_TEXT } from './samples';

/** The parts of a chat with the assistant, each by itself, in a page for developers. */
@Component({
  selector: 'qx-assistant-parts-workshop',
  imports: [AssistantAppCardComponent, ContextMenuComponent, HtmlCanvasComponent],
  template: `
    <qx-html-canvas titleText="Branches at a glance" [source]="page" />
    <qx-html-canvas artifactType="markdown" titleText="Release notes" [source]="text" />
    <qx-assistant-app-card
      [app]="app"
      [collapsed]="isCollapsed()"
      (collapsedChange)="isCollapsed.set($event)"
      (started)="said.set($event.summary)"
      (removed)="said.set('Detached')"
    />
    @if (said()) {
      <pre>{{ said() }}</pre>
    }
    <qx-context-menu
      [categories]="categories"
      [selection]="selection()"
      (selectionChange)="selection.set($event)"
      (cleared)="selection.set(null)"
    />
  `,
  styles: `
    :host {
      display: grid;
      grid-template-columns: minmax(0, 52rem);
      gap: var(--qx-space-4);
      justify-content: center;
    }
  `,
})
export default class PartsWorkshopComponent {
  /**
   * A template reaches only the members of its class, so the imported samples are passed on as
   * fields.
   */
  protected readonly page = SAMPLE_PAGE;
  protected readonly text = SAMPLE_TEXT;
  protected readonly app = SAMPLE_APP;
  protected readonly categories = SAMPLE_CATEGORIES;
  protected readonly isCollapsed = signal(false);
  /**
   * The last thing the app card reported, a run's summary or its removal. While empty, no box is
   * drawn.
   */
  protected readonly said = signal('');
  /**
   * The menu keeps no choice itself: without this round trip, a chosen item would never show on
   * its button.
   */
  protected readonly selection = signal<ContextMenuSelection | null>(null);
}
