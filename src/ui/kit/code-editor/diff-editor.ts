import {
  Component,
  ElementRef,
  EnvironmentInjector,
  booleanAttribute,
  effect,
  inject,
  input,
  untracked,
} from '@angular/core';

/** Shows what has changed between two texts of a file. Nothing can be written here. */
@Component({
  selector: 'qx-diff-editor',
  template: '',
  styles: `
    :host {
      display: block;
      min-width: 0;
      min-height: 0;
      background: var(--qx-surface);
    }
  `,
})
export class DiffEditorComponent {
  readonly original = input('');
  readonly modified = input('');
  /** Its extension chooses the language. */
  readonly path = input('');
  /** Shows what has changed and little around it, as high as it is. */
  readonly passage = input(false, { transform: booleanAttribute });

  constructor() {
    const host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    const environment = inject(EnvironmentInjector);
    effect((onCleanup) => {
      const texts = {
        path: this.path(),
        original: this.original(),
        modified: this.modified(),
        isPassage: this.passage(),
      };
      const ended = new AbortController();
      onCleanup(() => ended.abort());
      untracked(async () => {
        const [{ createDiffView }, { findPanel }] = await Promise.all([
          import('./mirror/diff-view'),
          import('./mirror/find-panel'),
        ]);
        const view = await createDiffView(texts, findPanel(environment));
        if (ended.signal.aborted) return view.destroy();
        ended.signal.addEventListener('abort', () => view.destroy());
        host.append(view.dom);
      });
    });
  }
}
