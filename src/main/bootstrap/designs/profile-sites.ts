/*
 * Describes the page designs on offer and joins each with its HTML body to make catalogue items.
 * Every entry carries texts, tags and a popularity figure for the catalogue, plus a small drawing
 * made of SVG strings. The drawings use the 320 by 180 canvas of the wireframe helpers, and later
 * shapes paint over earlier ones, which is why `page` comes first in each. The drawings are made
 * separately from the bodies, so a change to a body does not show in its picture until the shapes
 * are changed too.
 */
import type { CatalogItem } from '#shared/forms/catalog/catalog-item';

import { type Design, offerDesigns } from './design-list';
import { PROFILE_BODIES } from './profile-bodies';
import { box, circle, page } from './wireframe';

/**
 * These colours only fill the drawings; the real pages take theirs from their bodies. Shades
 * needed in a single drawing are mostly written in place.
 */
const INK = '#0f172a';
const MUTED = '#94a3b8';
const LIGHT = '#e2e8f0';
/**
 * The same blue as the default accent colour of the form, so pictures and an untouched form agree.
 * Nothing links the two values.
 */
const ACCENT = '#2563eb';
const SKY = '#38bdf8';
const NIGHT = '#0b1120';
/**
 * Fill of the two panels in the dark drawing. They run from 32 to 154 and from 166 to 288, which
 * leaves 12 between them and 32 at either edge of the 320 wide canvas.
 */
const CARD = '#111c34';

/**
 * The type parameter limits ids to keys of PROFILE_BODIES, so a design without a body does not
 * compile; a body that no design names goes unnoticed by this type. Repeated lines are computed:
 * 'editorial' draws text at y 80, 93 and 106 with widths 200, 178 and 156. 'resume-sheet' needs
 * flatMap because each start gives three boxes, so 68 yields y 68, 80 and 90, and 114 yields 114,
 * 126 and 136. In 'gradient-hero' the id "wash" must match the url(#wash) fill of the banner.
 */
const DESIGNS: readonly Design<keyof typeof PROFILE_BODIES>[] = [
  {
    id: 'editorial',
    title: 'Editorial',
    category: 'Minimal',
    badge: 'Most used',
    popularity: 100,
    tags: ['light', 'typographic'],
    description: 'Generous type on white, like a well-set article. Reads well at any length.',
    shapes: [
      page('#ffffff'),
      box(60, 30, 130, 15, INK),
      box(60, 53, 92, 8, MUTED),
      ...[80, 93, 106].map((y, index) => box(60, y, 200 - index * 22, 6, LIGHT)),
      box(60, 130, 52, 14, ACCENT, 7),
      box(120, 130, 52, 14, LIGHT, 7),
    ],
  },
  {
    id: 'midnight',
    title: 'Midnight',
    category: 'Bold',
    popularity: 94,
    tags: ['dark', 'cards'],
    description: 'Dark page, glowing accent, cards for the work. Suits engineers and designers.',
    shapes: [
      page(NIGHT),
      box(32, 28, 130, 13, LIGHT),
      box(32, 49, 88, 7, SKY),
      box(32, 76, 122, 58, CARD, 8),
      box(166, 76, 122, 58, CARD, 8),
      box(32, 150, 150, 6, '#475569'),
    ],
  },
  {
    id: 'business-card',
    title: 'Business Card',
    category: 'Minimal',
    popularity: 80,
    tags: ['centred', 'short'],
    description: 'One centred card on a tinted background. The shortest possible introduction.',
    shapes: [
      page('#eef2f7'),
      box(92, 20, 136, 140, '#ffffff', 10),
      circle(160, 56, 18, '#cbd5e1'),
      box(120, 86, 80, 10, INK),
      box(130, 104, 60, 6, MUTED),
      box(136, 128, 48, 8, ACCENT),
    ],
  },
  {
    id: 'split-hero',
    title: 'Split Hero',
    category: 'Bold',
    popularity: 72,
    tags: ['two-column', 'sticky'],
    description: 'Name held on the left while the story scrolls on the right. Confident.',
    shapes: [
      page('#ffffff'),
      box(0, 0, 112, 180, INK, 0),
      box(18, 48, 74, 12, LIGHT),
      box(18, 68, 52, 7, SKY),
      box(136, 36, 156, 6, LIGHT),
      box(136, 50, 130, 6, LIGHT),
      box(136, 74, 156, 34, '#f1f5f9', 6),
      box(136, 118, 156, 34, '#f1f5f9', 6),
    ],
  },
  {
    id: 'gradient-hero',
    title: 'Gradient Hero',
    category: 'Bold',
    popularity: 63,
    tags: ['gradient', 'landing'],
    description: 'A colour-washed banner over a clean body. Good for a personal landing page.',
    shapes: [
      page('#ffffff'),
      '<defs><linearGradient id="wash" x1="0" y1="0" x2="1" y2="1"><stop offset="0" stop-color="#6366f1"/><stop offset="1" stop-color="#ec4899"/></linearGradient></defs>',
      box(0, 0, 320, 84, 'url(#wash)', 0),
      box(32, 30, 126, 13, '#ffffff'),
      box(32, 52, 88, 7, '#ffe4f3'),
      box(32, 106, 220, 6, LIGHT),
      box(32, 120, 180, 6, LIGHT),
      box(32, 142, 56, 14, '#6366f1', 7),
    ],
  },
  {
    id: 'resume-sheet',
    title: 'Résumé Sheet',
    category: 'Professional',
    popularity: 55,
    tags: ['print', 'cv'],
    description: 'A printable one-pager with ruled sections. Prints to PDF cleanly.',
    shapes: [
      page('#e9eef5'),
      box(76, 12, 168, 156, '#ffffff', 4),
      box(92, 28, 84, 10, INK),
      box(92, 44, 112, 5, MUTED),
      box(92, 58, 136, 1, '#cbd5e1', 0),
      ...[68, 114].flatMap((y) => [
        box(92, y, 40, 5, ACCENT),
        box(92, y + 12, 136, 5, LIGHT),
        box(92, y + 22, 116, 5, LIGHT),
      ]),
    ],
  },
];

/** Designs for whole pages, whose placeholders have the names of the form's fields. */
export const profileSiteTemplates = (): CatalogItem[] => offerDesigns(DESIGNS, PROFILE_BODIES);
