/*
 * Builds a PowerPoint file by hand, as a ZIP archive of XML parts. The source is first split into
 * slides, and their number then drives the content types, the properties, the slide list and the
 * relationships. These have to agree on paths and ids, because the parts refer to each other only
 * through them. The look comes from one theme, one master and one blank layout, which all slides
 * share.
 */
import { encodeXmlAttribute } from '#shared/templates/documents/xml-document';
import { printableText } from '#node/printable-text';
import type { DocumentSource } from '#shared/worker-calls/document';

import { slideXml } from './presentation/slide';
import { slideLayoutXml, slideMasterXml, themeXml } from './presentation/theme';
import { DOCUMENT_TYPES, NAMESPACES, part, relationships } from './presentation/package-part';
import { toSlides } from './slides';

/** Writes a presentation on a page of 16 to 9. */
export async function generatePptx(source: DocumentSource): Promise<Buffer> {
  // Each later step counts from this one list, so part names run from slide1.xml without gaps.
  const slides = toSlides(source);
  // An empty title falls back too, because of `||`. This text goes only into the document
  // properties; what stands on the slides comes from `toSlides`.
  const title = printableText(source.title || 'Orvane presentation');
  // Targets in a .rels part are relative to the folder of the part it belongs to, hence the `../`
  // below. Ids follow the order of the targets: the master is listed before the slides and so is
  // rId1, which `presentationXml` relies on.
  const parts: [path: string, xml: string][] = [
    ['[Content_Types].xml', contentTypes(slides.length)],
    [
      '_rels/.rels',
      relationships([
        ['officeDocument', 'ppt/presentation.xml'],
        ['core-properties', 'docProps/core.xml'],
        ['extended-properties', 'docProps/app.xml'],
      ]),
    ],
    ['docProps/app.xml', appProperties(slides.length)],
    ['docProps/core.xml', coreProperties(title, new Date())],
    ['ppt/presentation.xml', presentationXml(slides.length)],
    [
      'ppt/_rels/presentation.xml.rels',
      relationships([
        ['slideMaster', 'slideMasters/slideMaster1.xml'],
        ...slides.map((_, index) => ['slide', `slides/slide${index + 1}.xml`] as const),
      ]),
    ],
    ['ppt/presProps.xml', part(`<p:presentationPr ${NAMESPACES}/>`)],
    ['ppt/viewProps.xml', part(`<p:viewPr ${NAMESPACES} lastView="sldView"/>`)],
    [
      'ppt/tableStyles.xml',
      part(`<a:tblStyleLst ${NAMESPACES} def="{5C22544A-7EE6-4342-B048-85BDC9FD1C3A}"/>`),
    ],
    ['ppt/theme/theme1.xml', themeXml()],
    ['ppt/slideMasters/slideMaster1.xml', slideMasterXml()],
    [
      'ppt/slideMasters/_rels/slideMaster1.xml.rels',
      relationships([
        ['slideLayout', '../slideLayouts/slideLayout1.xml'],
        ['theme', '../theme/theme1.xml'],
      ]),
    ],
    ['ppt/slideLayouts/slideLayout1.xml', slideLayoutXml()],
    [
      'ppt/slideLayouts/_rels/slideLayout1.xml.rels',
      relationships([['slideMaster', '../slideMasters/slideMaster1.xml']]),
    ],
    ...slides.flatMap((slide, index): [string, string][] => [
      [`ppt/slides/slide${index + 1}.xml`, slideXml(slide)],
      [
        `ppt/slides/_rels/slide${index + 1}.xml.rels`,
        relationships([['slideLayout', '../slideLayouts/slideLayout1.xml']]),
      ],
    ]),
  ];
  // Loaded only when a presentation is written.
  const { default: JSZip } = await import('jszip');
  const archive = new JSZip();
  // Without this option JSZip adds an entry of its own for each folder; the archive is to hold the
  // parts alone.
  for (const [path, xml] of parts) archive.file(path, xml, { createFolders: false });
  return archive.generateAsync({
    type: 'nodebuffer',
    compression: 'DEFLATE',
    compressionOptions: { level: 6 },
  });
}

/**
 * Tells a reader what kind of part stands at each path. A part added to the archive needs an entry
 * here as well, or it counts as plain XML through the default for its extension. The .rels parts
 * are covered by their own default.
 */
function contentTypes(slideCount: number): string {
  // 'slide' becomes the shared beginning followed by ".presentationml.slide+xml".
  const presentation = (path: string, type: string) =>
    [path, `${DOCUMENT_TYPES}.presentationml.${type}+xml`] as const;
  const overrides = [
    ['docProps/app.xml', `${DOCUMENT_TYPES}.extended-properties+xml`],
    ['docProps/core.xml', 'application/vnd.openxmlformats-package.core-properties+xml'],
    presentation('ppt/presentation.xml', 'presentation.main'),
    presentation('ppt/presProps.xml', 'presProps'),
    presentation('ppt/viewProps.xml', 'viewProps'),
    presentation('ppt/tableStyles.xml', 'tableStyles'),
    presentation('ppt/slideMasters/slideMaster1.xml', 'slideMaster'),
    presentation('ppt/slideLayouts/slideLayout1.xml', 'slideLayout'),
    ['ppt/theme/theme1.xml', `${DOCUMENT_TYPES}.theme+xml`],
    ...each(slideCount, (index) => presentation(`ppt/slides/slide${index + 1}.xml`, 'slide')),
  ];
  // Part names start with a slash here, unlike the paths in the archive.
  return part(
    '<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types">' +
      '<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>' +
      '<Default Extension="xml" ContentType="application/xml"/>' +
      overrides
        .map(([path, type]) => `<Override PartName="/${path}" ContentType="${type}"/>`)
        .join('') +
      '</Types>',
  );
}

/**
 * The slide count is written as plain data, so it has to come from the same list as the slides
 * themselves.
 */
function appProperties(slideCount: number): string {
  const namespace = 'http://schemas.openxmlformats.org/officeDocument/2006';
  return part(
    `<Properties xmlns="${namespace}/extended-properties" xmlns:vt="${namespace}/docPropsVTypes">` +
      '<Application>Orvane Desktop</Application><PresentationFormat>Widescreen</PresentationFormat>' +
      `<Slides>${slideCount}</Slides><Notes>0</Notes><HiddenSlides>0</HiddenSlides>` +
      '<ScaleCrop>false</ScaleCrop><AppVersion>1.0</AppVersion></Properties>',
  );
}

/**
 * The title is free text, so it is encoded: a bare "&" or "<" would make the part malformed XML.
 */
function coreProperties(title: string, now: Date): string {
  // Both times are made from the same `now`, so a new file shows equal times of creation and
  // change.
  const time = (name: string) =>
    `<dcterms:${name} xsi:type="dcterms:W3CDTF">${now.toISOString()}</dcterms:${name}>`;
  return part(
    '<cp:coreProperties xmlns:cp="http://schemas.openxmlformats.org/package/2006/metadata/core-properties"' +
      ' xmlns:dc="http://purl.org/dc/elements/1.1/" xmlns:dcterms="http://purl.org/dc/terms/"' +
      ' xmlns:xsi="http://www.w3.org/2001/XMLSchema-instance">' +
      `<dc:title>${encodeXmlAttribute(title)}</dc:title><dc:creator>Orvane Desktop</dc:creator>` +
      `<cp:lastModifiedBy>Orvane Desktop</cp:lastModifiedBy>${time('created')}${time('modified')}` +
      '</cp:coreProperties>',
  );
}

/**
 * Lists the slides in the order in which they are shown. The size of 12192000 by 6858000 is the
 * page that the boxes in slide.ts are laid out for.
 */
function presentationXml(slideCount: number): string {
  // Slide ids must be at least 256 in this format. The relationship ids start at rId2, after the
  // master: three slides get the ids 256 to 258 and rId2 to rId4.
  const slides = each(
    slideCount,
    (index) => `<p:sldId id="${256 + index}" r:id="rId${index + 2}"/>`,
  );
  // The id of the master must differ from that of its layout, which takes the next number in
  // `slideMasterXml`.
  return part(
    `<p:presentation ${NAMESPACES}>` +
      '<p:sldMasterIdLst><p:sldMasterId id="2147483648" r:id="rId1"/></p:sldMasterIdLst>' +
      `<p:sldIdLst>${slides.join('')}</p:sldIdLst>` +
      '<p:sldSz cx="12192000" cy="6858000" type="screen16x9"/><p:notesSz cx="6858000" cy="9144000"/>' +
      '</p:presentation>',
  );
}

/**
 * Calls `make` with 0 up to `count - 1`; a count of 0 gives an empty list.
 */
const each = <Item>(count: number, make: (index: number) => Item): Item[] =>
  Array.from({ length: count }, (_, index) => make(index));
