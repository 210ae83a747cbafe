import { type Signal, computed, effect, inject, signal } from '@angular/core';

import { mermaidImageSource } from '#shared/templates/diagram-markdown';

import { drawMermaid } from '../form-runtime/fields/diagram/mermaid-drawing';
import { LatestRequest } from '../../services/latest-request';
import { ThemeService } from '../../services/theme/theme';

const ADDRESS = /https:[^\s()<>"]+/g;
/** A text can hold thousands. The others stay links. */
const MOST_DRAWN = 30;
const NONE: ReadonlyMap<string, string> = new Map();

/**
 * The diagrams of a document by the addresses of their pictures. They are drawn here, so that no
 * server hears of them. Call it while the host is constructed.
 */
export function createDiagramPictures(text: () => string): Signal<ReadonlyMap<string, string>> {
  const theme = inject(ThemeService);
  const pictures = signal(NONE);
  const request = new LatestRequest();
  // As one text, which stays the same while the user writes around the diagrams.
  const addresses = computed(() =>
    [...new Set(text().match(ADDRESS))].filter(mermaidImageSource).slice(0, MOST_DRAWN).join(' '),
  );

  async function draw(wanted: readonly string[]): Promise<void> {
    const isLatest = request.begin();
    const drawn = new Map<string, string>();
    for (const address of wanted) {
      const { image } = await drawMermaid(mermaidImageSource(address));
      if (!isLatest()) return;
      if (image) drawn.set(address, image);
    }
    pictures.set(drawn.size > 0 ? drawn : NONE);
  }

  effect(() => {
    theme.theme();
    theme.themeMode();
    void draw(addresses().split(' ').filter(Boolean));
  });
  return pictures.asReadonly();
}
