/** What the parts of a presentation have in common. */

const SCHEMAS = 'http://schemas.openxmlformats.org';

/** The beginning of the content types of office documents. */
export const DOCUMENT_TYPES = 'application/vnd.openxmlformats-officedocument';

export const NAMESPACES = [
  `xmlns:a="${SCHEMAS}/drawingml/2006/main"`,
  `xmlns:r="${SCHEMAS}/officeDocument/2006/relationships"`,
  `xmlns:p="${SCHEMAS}/presentationml/2006/main"`,
].join(' ');

export const part = (xml: string): string =>
  `<?xml version="1.0" encoding="UTF-8" standalone="yes"?>${xml}`;

/** What a part refers to, as "rId1", "rId2" and so on. */
export function relationships(targets: readonly (readonly [type: string, path: string])[]): string {
  const entries = targets.map(([type, path], index) => {
    const area = type === 'core-properties' ? 'package/2006/relationships/metadata' : OFFICE;
    return `<Relationship Id="rId${index + 1}" Type="${SCHEMAS}/${area}/${type}" Target="${path}"/>`;
  });
  return part(
    `<Relationships xmlns="${SCHEMAS}/package/2006/relationships">${entries.join('')}</Relationships>`,
  );
}

const OFFICE = 'officeDocument/2006/relationships';

/** The beginning of every tree of shapes. */
export const SHAPE_GROUP =
  '<p:nvGrpSpPr><p:cNvPr id="1" name=""/><p:cNvGrpSpPr/><p:nvPr/></p:nvGrpSpPr>' +
  '<p:grpSpPr><a:xfrm><a:off x="0" y="0"/><a:ext cx="0" cy="0"/><a:chOff x="0" y="0"/><a:chExt cx="0" cy="0"/></a:xfrm></p:grpSpPr>';

export const MASTER_COLOURS = '<p:clrMapOvr><a:masterClrMapping/></p:clrMapOvr>';
