import { Component, computed, input } from '@angular/core';

/** Where a folder lies. When room is short, its own name stays, and the way to it is cut. */
@Component({
  selector: 'qx-folder-path',
  host: { '[title]': 'path()' },
  template: `<span class="way">{{ parts().way }}</span
    ><span>{{ parts().name }}</span>`,
  styles: `
    :host {
      display: flex;
      min-width: 0;
      white-space: pre;
    }

    span {
      flex: none;
      max-width: 100%;
      overflow: hidden;
      text-overflow: ellipsis;
    }

    .way {
      flex: 0 1 auto;
    }
  `,
})
export class FolderPathComponent {
  readonly path = input.required<string>();

  protected readonly parts = computed(() => {
    const path = this.path();
    const end = path.search(/[\\/][^\\/]+[\\/]?$/);
    return { way: path.slice(0, Math.max(0, end)), name: path.slice(Math.max(0, end)) };
  });
}
