/*
 * Writes the XML of one slide: a title box and a content box below it, both plain text boxes
 * placed by fixed coordinates. The blank layout offers no placeholders to inherit from, so each
 * box carries its own position, size and colour.
 */
import { encodeXmlAttribute } from '#shared/templates/documents/xml-document';

import type { SlideOutline } from '../slides';
import { MASTER_COLOURS, NAMESPACES, part, SHAPE_GROUP } from './package-part';

/** Places in units of which an inch has 914,400; sizes of letters in hundredths of a point. */
const TITLE = {
  id: 2,
  name: 'Title',
  box: '<a:off x="457200" y="274320"/><a:ext cx="10972800" cy="822960"/>',
  size: 2600,
  weight: ' b="1"',
  colour: '1F2430',
};
/**
 * The title box ends at 274320 + 822960 = 1097280, so this one starts 274320 below it. Shape ids
 * are unique within a slide, and 1 belongs to the shape group.
 */
const CONTENT = {
  id: 3,
  name: 'Content',
  box: '<a:off x="548640" y="1371600"/><a:ext cx="10789920" cy="4572000"/>',
  size: 1600,
  weight: '',
  colour: '333333',
};
/**
 * The negative indent hangs the bullet to the left of the text, at 342900 - 285750 = 57150, so
 * wrapped lines align with the text.
 */
const BULLET = '<a:pPr marL="342900" indent="-285750"><a:buChar char="•"/></a:pPr>';

/**
 * Without bullets the content box stays, with one empty paragraph, since a text body needs at
 * least one.
 */
export function slideXml({ title, bullets }: SlideOutline): string {
  return part(
    `<p:sld ${NAMESPACES}><p:cSld><p:spTree>${SHAPE_GROUP}` +
      textShape(TITLE, [title || 'Slide'], '') +
      textShape(CONTENT, bullets.length > 0 ? bullets : [''], BULLET) +
      `</p:spTree></p:cSld>${MASTER_COLOURS}</p:sld>`,
  );
}

function textShape(
  { id, name, box, size, weight, colour }: typeof TITLE,
  lines: readonly string[],
  bullet: string,
): string {
  const run = `lang="en-US" sz="${size}"`;
  const fill = `<a:solidFill><a:srgbClr val="${colour}"/></a:solidFill>`;
  // An empty line gets no bullet, even in the content box.
  const paragraphs = lines.map(
    (line) =>
      `<a:p>${(line && bullet) || '<a:pPr/>'}<a:r><a:rPr ${run}${weight}>${fill}</a:rPr>` +
      `<a:t>${encodeXmlAttribute(line)}</a:t></a:r><a:endParaRPr ${run}/></a:p>`,
  );
  return (
    `<p:sp><p:nvSpPr><p:cNvPr id="${id}" name="${name}"/><p:cNvSpPr txBox="1"/><p:nvPr/></p:nvSpPr>` +
    `<p:spPr><a:xfrm>${box}</a:xfrm><a:prstGeom prst="rect"><a:avLst/></a:prstGeom><a:noFill/><a:ln><a:noFill/></a:ln></p:spPr>` +
    `<p:txBody><a:bodyPr wrap="square" anchor="t"><a:spAutoFit/></a:bodyPr><a:lstStyle/>${paragraphs.join('')}</p:txBody></p:sp>`
  );
}
