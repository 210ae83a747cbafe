/*
 * Packs small presentations into ZIP archives in memory and checks what extractPptx makes of them:
 * the order of the slides, their numbers and notes, and the refusals. The tests share one set of
 * slides, and each packs only the parts that it needs, so leaving out the presentation part is
 * what leads to the order by file names.
 */
import JSZip from 'jszip';
import { expect, test } from 'vitest';

import { extractPptx } from './extract-pptx';

const run = (text: string) => `<a:r><a:t>${text}</a:t></a:r>`;
const link = (id: string, type: string, target: string) =>
  `<Relationship Id="${id}" Type="http://x/${type}" Target="${target}"/>`;

/**
 * The empty slide has to use up a number without a section of its own. In the last one, "&amp;lt;"
 * must be decoded just once, to "&lt;", and the 7 inside the field must vanish.
 */
const slides = {
  'ppt/slides/slide1.xml': run('One'),
  'ppt/slides/slide2.xml': '',
  'ppt/slides/slide10.xml': `${run('A &amp;lt; B')}<a:fld type="slidenum">${run('7')}</a:fld>${run('&#8364;')}`,
};
const notes = {
  'ppt/slides/_rels/slide1.xml.rels': link('a', 'notesSlide', '../notesSlides/n1.xml'),
  'ppt/notesSlides/n1.xml': run('Smile'),
};

const pack = (parts: Record<string, string>) => {
  const archive = new JSZip();
  for (const [path, text] of Object.entries(parts))
    archive.file(path, text, { createFolders: false });
  return archive.generateAsync({ type: 'nodebuffer', compression: 'DEFLATE' });
};

test('reads slides in their order, with their notes', async () => {
  // All entries share one plain id, so the slides come out right only if they are looked up by
  // "r:id".
  const order = ['c', 'b', 'a'].map((id) => `<p:sldId id="2" r:id="${id}"/>`).join('');
  const targets = [
    link('a', 'slide', 'slides/slide1.xml'),
    link('b', 'slide', 'slides/slide2.xml'),
    link('c', 'slide', '/ppt/slides/slide10.xml'),
  ];
  const file = await pack({
    ...slides,
    ...notes,
    'ppt/presentation.xml': order,
    'ppt/_rels/presentation.xml.rels': targets.join(''),
  });
  expect(await extractPptx(file)).toBe(
    '# Slide 1\nA &lt; B €\n\n# Slide 3\nOne\n\nSpeaker notes: Smile',
  );
  expect(await extractPptx(file, 1)).toBe('# Slide 1\nA &lt; B €');
});

test('takes the order of their names when the file has none', async () => {
  expect(await extractPptx(await pack(slides))).toBe('# Slide 1\nOne\n\n# Slide 3\nA &lt; B €');
});

test('refuses what unpacks to more than memory holds, and what is no document', async () => {
  const file = await pack(slides);
  const directory = file.indexOf(Buffer.from('PK\u0001\u0002', 'latin1'));
  // In a ZIP directory entry, the unpacked size stands 24 bytes behind the signature. The first
  // entry now claims 600 MB, which is refused before any part is unpacked.
  file.writeUInt32LE(600 * 1024 * 1024, directory + 24);
  await expect(extractPptx(file)).rejects.toThrow('more than 500 MB');
  await expect(extractPptx(Buffer.from('{\\rtf1}'))).rejects.toThrow('not an office document');
});
