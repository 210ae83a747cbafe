/*
 * Pins which answers hold a canvas and which stay plain chat, and that an edited canvas can be put
 * back into its answer and found again.
 */
import { findCanvas, replyWithCanvas } from './canvas-artifact';

/**
 * Holds a block of its own, whose closing marks must not end the Markdown block around it.
 */
const GUIDE = '# Guide\n\n```sh\nrun # it\n```\n\nDone.';

it.each([
  [
    'Here:\n```js\nconst page = "```html";\n```\n```HTML\n<title>Shop</title><p>a</p>\n```\nBye',
    {
      type: 'html',
      title: 'Shop',
      source: '<title>Shop</title><p>a</p>',
      leadingText: 'Here:\n```js\nconst page = "```html";\n```',
      trailingText: 'Bye',
    },
  ],
  [`\`\`\`markdown\n${GUIDE}\n\`\`\``, { type: 'markdown', title: 'Guide', source: GUIDE }],
  [
    'Your plan:\n# Plan\nText\n## One\n## Two',
    {
      type: 'markdown',
      title: 'Plan',
      source: '# Plan\nText\n## One\n## Two',
      leadingText: 'Your plan:',
    },
  ],
  ['Do this:\n\n1. Open it\n2. Close it\n\n**Note**: `a`', undefined],
  ['## Why\n- a\n## How\n- b', undefined],
  ['```sh\n# one\n# two\n# three\n```', undefined],
  ['```html\n<p>cut off', undefined],
  ['```html\n\n```', undefined],
])('finds what is better seen in %j', (reply, found) => {
  expect(findCanvas(reply)).toEqual(found);
});

it.each([
  `Look:\n\n\`\`\`md\n${GUIDE}\n\`\`\`\n\nFine?`,
  'Your plan:\n# Plan\nText\n## One\n## Two',
])('finds the canvas of %j again after an edit', (reply) => {
  const found = findCanvas(reply)!;
  // The new source holds fences of three marks, so replyWithCanvas has to wrap it in four. With
  // three, the block could end too early and the source would come back cut.
  const source = `${found.source}\n\n\`\`\`\nmore\n\`\`\``;
  expect(findCanvas(replyWithCanvas(found, source))).toEqual({ ...found, source });
});
