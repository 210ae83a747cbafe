/*
 * Supplies the theme, the master and the blank layout behind every slide. The master maps its
 * colour roles to the names in the theme, and the layout takes that mapping over. Both hold an
 * empty tree of shapes, so what is seen on a slide comes from the slide itself.
 */
import { MASTER_COLOURS, NAMESPACES, part, SHAPE_GROUP } from './package-part';

/**
 * The order matters twice: the theme format expects the colours in this sequence, and
 * `slideMasterXml` skips the first four by position.
 */
const COLOURS = {
  dk1: '000000',
  lt1: 'FFFFFF',
  dk2: '1F2430',
  lt2: 'F3F4F6',
  accent1: '2563EB',
  accent2: '0F766E',
  accent3: '7C3AED',
  accent4: 'EA580C',
  accent5: 'DC2626',
  accent6: '0891B2',
  hlink: '0563C1',
  folHlink: '954F72',
} as const;

export function themeXml(): string {
  const colours = Object.entries(COLOURS)
    .map(([name, colour]) => `<a:${name}><a:srgbClr val="${colour}"/></a:${name}>`)
    .join('');
  const font = (name: string, typeface: string) =>
    `<a:${name}><a:latin typeface="${typeface}"/><a:ea typeface=""/><a:cs typeface=""/></a:${name}>`;
  // `phClr` stands for the colour of whichever shape uses the style.
  const fill = '<a:solidFill><a:schemeClr val="phClr"/></a:solidFill>';
  // Offices want a subtle, a moderate and an intense style of each kind.
  const styles = (name: string, style: string) => `<a:${name}>${style.repeat(3)}</a:${name}>`;
  return part(
    `<a:theme ${NAMESPACES} name="Orvane"><a:themeElements>` +
      `<a:clrScheme name="Orvane">${colours}</a:clrScheme>` +
      `<a:fontScheme name="Orvane">${font('majorFont', 'Aptos Display')}${font('minorFont', 'Aptos')}</a:fontScheme>` +
      '<a:fmtScheme name="Orvane">' +
      styles('fillStyleLst', fill) +
      styles('lnStyleLst', `<a:ln w="6350">${fill}</a:ln>`) +
      styles('effectStyleLst', '<a:effectStyle><a:effectLst/></a:effectStyle>') +
      styles('bgFillStyleLst', fill) +
      '</a:fmtScheme></a:themeElements></a:theme>',
  );
}

export function slideMasterXml(): string {
  // Leaves out the two dark and two light colours, which the map below assigns to backgrounds and
  // texts. The others map to themselves, as in accent1="accent1", and include both link colours.
  const accents = Object.keys(COLOURS)
    .slice(4)
    .map((name) => `${name}="${name}"`)
    .join(' ');
  // rId1 is the layout because generate-pptx.ts lists it before the theme in the master's
  // relationships. Its id is one above the master's 2147483648.
  return part(
    `<p:sldMaster ${NAMESPACES}><p:cSld name="Orvane"><p:spTree>${SHAPE_GROUP}</p:spTree></p:cSld>` +
      `<p:clrMap bg1="lt1" tx1="dk1" bg2="lt2" tx2="dk2" ${accents}/>` +
      // Masters and layouts share one range of ids.
      '<p:sldLayoutIdLst><p:sldLayoutId id="2147483649" r:id="rId1"/></p:sldLayoutIdLst>' +
      '<p:txStyles><p:titleStyle/><p:bodyStyle/><p:otherStyle/></p:txStyles></p:sldMaster>',
  );
}

/**
 * The layout's link back to its master is not in this XML but in its .rels part.
 */
export function slideLayoutXml(): string {
  return part(
    `<p:sldLayout ${NAMESPACES} type="blank" preserve="1">` +
      `<p:cSld name="Blank"><p:spTree>${SHAPE_GROUP}</p:spTree></p:cSld>${MASTER_COLOURS}</p:sldLayout>`,
  );
}
