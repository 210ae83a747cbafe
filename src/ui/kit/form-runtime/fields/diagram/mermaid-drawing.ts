import { type Signal, effect, inject, signal } from '@angular/core';
import type { Mermaid } from 'mermaid';

import { messageOf } from '#shared/errors';

import { ThemeService } from '../../../../services/theme/theme';

/** A drawing as the address of an image, or why there is none. */
export interface MermaidDrawing {
  readonly image: string;
  readonly error: string;
}

const NOTHING: MermaidDrawing = { image: '', error: '' };

/** Colours of the theme, with what stands in where one is missing, and the parts that they paint. */
const COLORS = {
  '--qx-surface': ['#131a24', 'background tertiaryColor edgeLabelBackground'],
  '--qx-surface-2': [
    '#1b2430',
    'mainBkg primaryColor secondaryColor actorBkg labelBoxBkgColor noteBkgColor activationBkgColor clusterBkg errorBkgColor',
  ],
  '--qx-border-strong': [
    '#1a232f',
    'primaryBorderColor secondaryBorderColor tertiaryBorderColor actorBorder actorLineColor labelBoxBorderColor noteBorderColor activationBorderColor clusterBorder',
  ],
  '--qx-text': [
    '#f0f3f6',
    'primaryTextColor textColor nodeTextColor actorTextColor signalTextColor labelTextColor loopTextColor noteTextColor titleColor classText labelColor errorTextColor',
  ],
  '--qx-text-muted': ['#9ba7b6', 'signalColor'],
  '--qx-primary': ['#f5c518', 'lineColor'],
} as const;

export function diagramThemeVariables(): Record<string, string> {
  const style = getComputedStyle(document.body);
  const variables = Object.entries(COLORS).flatMap(([token, [fallback, names]]) => {
    const color = style.getPropertyValue(token).trim() || fallback;
    return names.split(' ').map((name) => [name, color] as const);
  });
  return Object.fromEntries(variables);
}

let renderer: Promise<Mermaid> | undefined;

/** The renderer is large: it loads with the first diagram. */
async function loadRenderer(): Promise<Mermaid> {
  const { default: mermaid } = await import('mermaid');
  // An image has none of the fonts of the page.
  mermaid.initialize({ startOnLoad: false, securityLevel: 'strict', fontFamily: 'sans-serif' });
  return mermaid;
}

export async function renderMermaidSource(
  mermaid: Pick<Mermaid, 'parse' | 'render'>,
  source: string,
): Promise<MermaidDrawing> {
  const diagram = source.trim();
  if (!diagram) return NOTHING;
  const setup = JSON.stringify({ theme: 'base', themeVariables: diagramThemeVariables() });
  // What a source says about itself has to come first.
  const [head = ''] = /^---\s*\n[\s\S]*?\n---\s*\n/.exec(diagram) ?? [];
  // On the first line, so that errors count the lines as the user does.
  const text = `${head}%%{init: ${setup}}%%${diagram.slice(head.length)}`;
  const id = `qx-diagram-${Date.now()}-${Math.random().toString(36).slice(2, 8)}`;
  try {
    await mermaid.parse(text);
    const { svg } = await mermaid.render(id, text);
    return { image: imageOf(svg), error: '' };
  } catch (error) {
    const [reason = ''] = messageOf(error).split('\n');
    return { image: '', error: reason || 'Mermaid could not render this source.' };
  } finally {
    // A drawing that failed leaves its place in the page.
    document.getElementById(`d${id}`)?.remove();
  }
}

/** As an image, a drawing can neither load anything, nor lead away, nor style the page. */
function imageOf(markup: string): string {
  const svg = new DOMParser().parseFromString(markup, 'text/html').querySelector('svg');
  if (!svg) return '';
  const [, , width, height] = svg.getAttribute('viewBox')?.split(/[\s,]+/) ?? [];
  if (width && height) {
    svg.setAttribute('width', width);
    svg.setAttribute('height', height);
  }
  const text = new XMLSerializer().serializeToString(svg);
  return `data:image/svg+xml;charset=utf-8,${encodeURIComponent(text)}`;
}

/**
 * Draws a source whenever it or the theme changes. While many changes come, only the latest is
 * drawn, and the drawing before stays until then. Call it while the host is constructed.
 */
export function createMermaidDrawing(source: () => string): {
  readonly drawing: Signal<MermaidDrawing>;
  refresh(): void;
} {
  const theme = inject(ThemeService);
  const drawing = signal(NOTHING);
  let wanted: string | undefined;
  let isDrawing = false;

  async function draw(text: string): Promise<void> {
    wanted = text;
    if (isDrawing) return;
    isDrawing = true;
    while (wanted !== undefined) {
      const next = wanted;
      wanted = undefined;
      const drawn = next.trim() ? await drawMermaid(next) : NOTHING;
      if (wanted === undefined) drawing.set(drawn);
    }
    isDrawing = false;
  }

  effect(() => {
    theme.theme();
    theme.themeMode();
    void draw(source());
  });
  return { drawing: drawing.asReadonly(), refresh: () => void draw(source()) };
}

/** Draws a source once, in the colours of now. Never fails. */
export async function drawMermaid(source: string): Promise<MermaidDrawing> {
  try {
    renderer ??= loadRenderer();
    return await renderMermaidSource(await renderer, source);
  } catch (error) {
    renderer = undefined;
    return { image: '', error: messageOf(error) };
  }
}
