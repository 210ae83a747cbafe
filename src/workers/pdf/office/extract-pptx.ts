/*
 * Turns the bytes of a presentation into one text with a heading for each slide that has something
 * to say. The archive is opened once; then the order of the slides is settled, and they are read
 * one after another, each with the notes that its own relationships lead to. Trouble with the
 * order or with notes costs only these, while an archive that cannot be opened or a slide that
 * cannot be read rejects the whole call.
 */
import { type OfficeFile, openOfficeFile } from './office-file';
import { attribute, parseRelationships, relationshipsOf } from './relationships';
import { between, decodeXml } from './xml-text';

const PRESENTATION = 'ppt/presentation.xml';

/** The text of each slide with its speaker notes. Slides without any keep their number. */
export async function extractPptx(bytes: Buffer, maxSlides = Infinity): Promise<string> {
  const file = await openOfficeFile(bytes);
  // A failure here counts as an empty list, so the file names decide instead.
  const listed = await resolveSlideOrder(file).catch(() => []);
  const order = listed.length > 0 ? listed : fallbackFilenameOrder(file);
  const sections: string[] = [];
  // The limit cuts the list before anything is read, so slides without text count towards it. The
  // index is the place in the list: when the second of three slides is empty, the headings say 1
  // and 3.
  for (const [index, path] of order.slice(0, maxSlides).entries()) {
    const xml = await file.read(path);
    if (xml === undefined) continue;
    const text = extractTextRuns(xml).join(' ');
    const notes = await extractSpeakerNotes(file, path).catch(() => '');
    if (!text && !notes) continue;
    const slide = text ? `\n${text}` : '';
    sections.push(`# Slide ${index + 1}${slide}${notes && `\n\nSpeaker notes: ${notes}`}`);
  }
  return sections.join('\n\n');
}

async function resolveSlideOrder(file: OfficeFile): Promise<string[]> {
  const presentation = await file.read(PRESENTATION);
  const relationships = await file.read(relationshipsOf(PRESENTATION));
  if (!presentation || !relationships) return [];
  const targets = parseRelationships(relationships, PRESENTATION);
  // The whitespace behind the name keeps out the enclosing "p:sldIdLst". An entry whose id leads
  // nowhere is dropped and takes no number.
  return [...presentation.matchAll(/<p:sldId\s[^<>]*>/g)].flatMap(([tag]) => {
    const target = targets.get(attribute(tag, 'r:id') ?? '');
    return target ? [target.path] : [];
  });
}

function fallbackFilenameOrder({ paths }: OfficeFile): string[] {
  // Other paths give Number(undefined), which is NaN and is filtered out below. Comparing numbers
  // puts slide10 behind slide2, where comparing texts would not.
  const numberOf = (path: string) => Number(/^ppt\/slides\/slide(\d+)\.xml$/.exec(path)?.[1]);
  return paths
    .filter((path) => !Number.isNaN(numberOf(path)))
    .toSorted((a, b) => numberOf(a) - numberOf(b));
}

async function extractSpeakerNotes(file: OfficeFile, slidePath: string): Promise<string> {
  const relationships = await file.read(relationshipsOf(slidePath));
  const targets = parseRelationships(relationships ?? '', slidePath).values();
  const notes = targets.find(({ type }) => /\/notesSlide$/i.test(type));
  const xml = notes && (await file.read(notes.path));
  return extractTextRuns(xml ?? '').join(' ');
}

/** Fields (the number of the slide, the date) are no text of anybody. */
function extractTextRuns(xml: string): string[] {
  // Every piece but the first begins inside a field, so it is cut up to the closing tag. A field
  // that is never closed keeps its text.
  const withoutFields = xml
    .split(/<a:fld(?=[\s>])/)
    .map((part, index) => {
      const end = index > 0 ? part.indexOf('</a:fld>') : -1;
      return end < 0 ? part : part.slice(end);
    })
    .join('');
  // Decoding comes last, so that a "<" written as a reference cannot be taken for a tag.
  return [...between(withoutFields, '<a:t>', '</a:t>')].map(decodeXml).filter(Boolean);
}
