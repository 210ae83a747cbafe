/*
 * Turns a value into a flat list of lines and draws them as a tree that folds, with search,
 * copying and two buttons for the whole tree. The value passes through a chain of computed
 * signals: parsed if it is JSON text, flattened with the search text and the open paths, then cut
 * to what may be drawn. Clicks and keys never touch the lines. They only replace the set of open
 * paths, and the chain runs again from there.
 */
import { Component, computed, input, signal } from '@angular/core';

import { parseJson } from '#shared/workflow/json-value';

import { IconComponent } from '../../icon/icon';
import { CopyButtonComponent } from '../../small/copy-button';
import { SearchFieldComponent } from '../../small/search-field';
import {
  type JsonTreeNode,
  flattenJsonTree,
  formatJsonNodeValue,
  getNodeValueString,
} from './json-tree';

/** More would slow down each key that is pressed in the form. */
const MOST_LINES = 300;
/** Keeps the set from being empty, which would mean that nothing was chosen yet. */
const CHOSEN = '';

/** A value as a tree, which folds and can be searched. */
@Component({
  selector: 'qx-json-viewer',
  imports: [CopyButtonComponent, IconComponent, SearchFieldComponent],
  template: `
    <div class="tools">
      <qx-search-field label="Search the data" placeholder="Search…" [(value)]="jsonSearch" />
      <button type="button" class="qx-button qx-button-small" (click)="expandAllJson()">
        Expand All
      </button>
      <button type="button" class="qx-button qx-button-small" (click)="collapseAllJson()">
        Collapse
      </button>
    </div>
    <div class="tree" role="tree" aria-label="Data">
      @for (node of shownNodes(); track node.id) {
        <div
          role="treeitem"
          [class.folds]="node.hasChildren"
          [style.padding-inline-start.px]="node.depth * 16 + 8"
          [tabindex]="node.hasChildren ? 0 : -1"
          [attr.aria-level]="node.depth + 1"
          [attr.aria-expanded]="node.hasChildren ? node.isExpanded : null"
          (click)="toggleJsonNode(node)"
          (keydown.enter)="toggleByKey($event, node)"
          (keydown.space)="toggleByKey($event, node)"
        >
          <span class="sign">
            @if (node.hasChildren) {
              <qx-icon [name]="node.isExpanded ? 'chevron-down' : 'chevron-right'" [size]="13" />
            }
          </span>
          <span class="key">{{ node.key }}:</span>
          <span [class]="'value val-' + node.type">{{ valueOf(node) }}</span>
          <qx-copy-button
            title="Copy node value"
            [size]="11"
            [text]="copyOf(node)"
            (click)="$event.stopPropagation()"
            (keydown)="$event.stopPropagation()"
          />
        </div>
      } @empty {
        <p class="qx-hint">Nothing in the data matches.</p>
      }
    </div>
    @if (jsonNodes().length > shownNodes().length) {
      <p class="qx-hint">There is more. Collapse a part, or search for what you need.</p>
    }
  `,
  styleUrl: './json-viewer.css',
})
export class JsonViewerComponent {
  readonly data = input<unknown>();

  protected readonly jsonSearch = signal('');
  private readonly expandedPaths = signal<ReadonlySet<string>>(new Set(['root']));
  /** A field for JSON holds its text. */
  private readonly tree = computed(() => {
    // Only a text that begins with a bracket or brace is parsed, so `12` or `hello` stays a text.
    // Where parsing gives null or undefined, the text itself becomes the single line.
    const data = this.data();
    return typeof data === 'string' && /^\s*[[{]/.test(data) ? (parseJson(data) ?? data) : data;
  });
  /**
   * Asks for one line more than is drawn. With 301 lines back and 300 shown, the template knows
   * that something was left out without walking the whole value.
   */
  protected readonly jsonNodes = computed(() =>
    flattenJsonTree(this.tree(), this.jsonSearch(), this.expandedPaths(), 2, MOST_LINES + 1),
  );
  protected readonly shownNodes = computed(() => this.jsonNodes().slice(0, MOST_LINES));
  /**
   * Cuts only what is drawn. Copying uses the whole value.
   */
  protected readonly valueOf = (node: JsonTreeNode): string =>
    formatJsonNodeValue(node).slice(0, 500);
  protected readonly copyOf = getNodeValueString;

  protected toggleJsonNode({ path, hasChildren }: JsonTreeNode): void {
    if (!hasChildren) return;
    this.expandedPaths.update((paths) => {
      // Works on a copy, since a signal does not notice a change inside the same set. The marker
      // matters when the root is closed while it is the only open path: an empty set would make
      // the tree fall back to opening by depth, and the root would open again.
      const others = new Set(paths).add(CHOSEN);
      // `delete` tells whether the path was open. Paths below a closed one stay in the set, so
      // they are open again when it reopens.
      return others.delete(path) ? others : others.add(path);
    });
  }

  protected toggleByKey(event: Event, node: JsonTreeNode): void {
    // Space would otherwise scroll the page.
    event.preventDefault();
    this.toggleJsonNode(node);
  }

  protected expandAllJson(): void {
    // An empty set together with an infinite depth counts every node as open, whatever is folded
    // or searched now. The walk ends after 20,000 lines, and what lies beyond stays folded.
    const everything = flattenJsonTree(this.tree(), '', new Set(), Infinity, 20_000);
    this.expandedPaths.set(new Set([CHOSEN, ...everything.map(({ path }) => path)]));
  }

  protected collapseAllJson(): void {
    // The root stays open, so its direct members still show.
    this.expandedPaths.set(new Set(['root']));
  }
}
