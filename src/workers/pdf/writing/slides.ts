import { printableText } from '#node/printable-text';
import { startOf } from '#shared/text/start-of';
import type { DocumentSource } from '#shared/worker-calls/document';

import { toBlocks } from './blocks';

export interface SlideOutline {
  readonly title: string;
  readonly bullets: readonly string[];
}

/** What fits on a slide, by the sizes of its boxes and letters. */
const LINES_ON_SLIDE = 18;
const LETTERS_IN_LINE = 100;
const LETTERS_IN_TITLE = 120;

/** A slide for each large heading, and as many more as the text below it needs. */
export function toSlides(source: DocumentSource): SlideOutline[] {
  const slides: { title: string; bullets: string[] }[] = [];
  for (const { type, text } of toBlocks(source)) {
    if (type === 'h1' || type === 'h2') slides.push({ title: text, bullets: [] });
    else {
      if (slides.length === 0) slides.push({ title: source.title || 'Overview', bullets: [] });
      slides.at(-1)?.bullets.push(text);
    }
  }
  if (slides.length === 0) {
    const beginning = printableText(source.content.slice(0, 400));
    return [{ title: source.title || 'Slide', bullets: [beginning] }];
  }
  return slides.flatMap(fitToSlides);
}

function fitToSlides({ title, bullets }: SlideOutline): SlideOutline[] {
  const isLong = title.length > LETTERS_IN_TITLE;
  const shown = isLong ? `${startOf(title, LETTERS_IN_TITLE)}…` : title;
  const slides: { title: string; bullets: string[] }[] = [{ title: shown, bullets: [] }];
  let lines = 0;
  for (const bullet of (isLong ? [title, ...bullets] : bullets).flatMap(cutLongBullet)) {
    const needed = Math.max(1, Math.ceil(bullet.length / LETTERS_IN_LINE));
    if (lines + needed > LINES_ON_SLIDE) {
      slides.push({ title: shown, bullets: [] });
      lines = 0;
    }
    slides.at(-1)?.bullets.push(bullet);
    lines += needed;
  }
  return slides;
}

/** A paragraph that would fill more than a slide is cut between words where it can be. */
function cutLongBullet(bullet: string): string[] {
  const longest = LINES_ON_SLIDE * LETTERS_IN_LINE;
  const pieces: string[] = [];
  let rest = bullet;
  while (rest.length > longest) {
    const space = rest.lastIndexOf(' ', longest);
    const inCharacter = /[\udc00-\udfff]/.test(rest.charAt(longest));
    const end = space > longest / 2 ? space : longest - Number(inCharacter);
    pieces.push(rest.slice(0, end));
    rest = rest.slice(end).trimStart();
  }
  return [...pieces, rest];
}
