/*
 * Lists the designs people can choose for an e-mail signature, each with its facts and a small
 * picture drawn from plain shapes. The picture is a sketch of the layout and holds no personal
 * data. `offerDesigns` turns the shapes into an image and adds the markup of the same id from
 * `SIGNATURE_BODIES`, so a new design needs an entry in both places.
 */
import type { CatalogItem } from '#shared/forms/catalog/catalog-item';

import { type Design, offerDesigns } from './design-list';
import { SIGNATURE_BODIES } from './signature-bodies';
import { bar, box, circle, page } from './wireframe';

/**
 * Stands for the person's name in the pictures, which makes it the darkest colour.
 */
const INK = '#0f172a';
const MUTED = '#94a3b8';
/**
 * Fixed for the pictures: the accent colour people enter in the form does not change them.
 */
const ACCENT = '#2563eb';
const HAIRLINE = '#e2e8f0';
/**
 * For logos, and also for small things such as separator dots and the rule in the first design.
 */
const PICTURE = '#cbd5e1';
/**
 * Comes first in each list of shapes, because later shapes lie on top of earlier ones.
 */
const PAPER = page('#ffffff');

/** Lines of text below each other. */
const lines = (x: number, y: number, widths: readonly number[]): string[] =>
  widths.map((width, index) => bar(x, y + index * 16, width, 6, MUTED));

/**
 * The type ties each id to a key of `SIGNATURE_BODIES`, so a misspelt id does not compile; a body
 * that no design uses goes unnoticed. Text bars from `lines` are 16 apart: `lines(32, 94, [150,
 * 128, 166])` draws them at 94, 110 and 126. The card's border is a white box over a grey one: 280
 * less 277 leaves 1.5 on either side. In the technical design the values get shorter by 18 a row:
 * 150, 132, 114. Entries run from the most to the least popular.
 */
const DESIGNS: readonly Design<keyof typeof SIGNATURE_BODIES>[] = [
  {
    id: 'classic-column',
    title: 'Classic Column',
    category: 'Classic',
    badge: 'Most used',
    popularity: 100,
    tags: ['neutral', 'safe', 'compact'],
    description: 'Name and role stacked above a ruled contact block. The safest thing to send.',
    shapes: [
      PAPER,
      bar(32, 34, 130, 11, INK),
      bar(32, 54, 92, 7, ACCENT),
      bar(32, 76, 220, 2, PICTURE),
      ...lines(32, 94, [150, 128, 166]),
    ],
  },
  {
    id: 'accent-rule',
    title: 'Accent Rule',
    category: 'Modern',
    popularity: 92,
    tags: ['accent', 'two-column'],
    description: 'A coloured bar down the left edge, details to its right. Quietly branded.',
    shapes: [
      PAPER,
      bar(32, 32, 6, 116, ACCENT),
      bar(56, 38, 128, 11, INK),
      bar(56, 58, 90, 7, MUTED),
      ...lines(56, 88, [150, 128, 164]),
    ],
  },
  {
    id: 'photo-left',
    title: 'Photo Left',
    category: 'Modern',
    popularity: 88,
    tags: ['photo', 'personal'],
    description: 'A round portrait beside the details. Use it when people should know your face.',
    shapes: [
      PAPER,
      circle(74, 90, 38, HAIRLINE),
      bar(134, 54, 128, 11, INK),
      bar(134, 74, 88, 7, ACCENT),
      ...lines(134, 98, [140, 116]),
    ],
  },
  {
    id: 'executive-card',
    title: 'Executive Card',
    category: 'Corporate',
    popularity: 84,
    tags: ['logo', 'formal', 'bordered'],
    description: 'A bordered card with the company logo. Formal, and it survives forwarding.',
    shapes: [
      PAPER,
      box(20, 30, 280, 120, HAIRLINE, 8),
      box(21.5, 31.5, 277, 117, '#ffffff', 7),
      box(40, 66, 56, 48, PICTURE, 4),
      bar(122, 56, 126, 11, INK),
      bar(122, 76, 86, 7, ACCENT),
      ...lines(122, 98, [146, 120]),
    ],
  },
  {
    id: 'corporate-banner',
    title: 'Corporate Banner',
    category: 'Corporate',
    popularity: 71,
    tags: ['branded', 'banner'],
    description: 'A full-width colour band carrying the company name, details underneath.',
    shapes: [
      PAPER,
      box(0, 0, 320, 48, ACCENT, 0),
      bar(28, 19, 110, 10, '#ffffff'),
      bar(28, 72, 128, 11, INK),
      bar(28, 92, 92, 7, MUTED),
      ...lines(28, 118, [156, 132]),
    ],
  },
  {
    id: 'modern-split',
    title: 'Modern Split',
    category: 'Modern',
    popularity: 66,
    tags: ['two-column', 'spacious'],
    description: 'Identity on the left, contact details on the right, one hairline between.',
    shapes: [
      PAPER,
      bar(28, 70, 108, 12, INK),
      bar(28, 92, 76, 7, ACCENT),
      bar(160, 52, 2, 76, HAIRLINE),
      ...lines(184, 66, [108, 90, 100]),
    ],
  },
  {
    id: 'one-line',
    title: 'One Line',
    category: 'Minimal',
    popularity: 58,
    tags: ['compact', 'minimal'],
    description: 'Everything on a single line. For people who reply forty times a day.',
    shapes: [
      PAPER,
      bar(28, 85, 92, 10, INK),
      circle(133, 90, 2.5, PICTURE),
      bar(146, 86, 66, 8, MUTED),
      circle(225, 90, 2.5, PICTURE),
      bar(238, 86, 54, 8, ACCENT),
    ],
  },
  {
    id: 'technical-mono',
    title: 'Technical',
    category: 'Minimal',
    popularity: 44,
    tags: ['mono', 'engineering'],
    description: 'Monospaced, key-and-value. Reads like a terminal and suits engineering teams.',
    shapes: [
      PAPER,
      bar(32, 44, 124, 11, INK),
      ...[78, 98, 118].flatMap((y, index) => [
        bar(32, y, 36, 7, MUTED),
        bar(84, y, 150 - index * 18, 7, PICTURE),
      ]),
    ],
  },
];

/** Designs for e-mail signatures, whose placeholders have the names of the form's fields. */
export const emailSignatureTemplates = (): CatalogItem[] => offerDesigns(DESIGNS, SIGNATURE_BODIES);
