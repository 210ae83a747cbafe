import { isLongWord, wordsIn } from '#shared/text/words';

interface Described {
  readonly name: string;
  readonly description: string;
}

/** How many skills are loaded for a request without being asked for. */
const MAX_AUTO_SKILLS = 2;
const MIN_HITS = 2;
const MIN_SCORE = 4;
/** Skills that fit less well than this part of the best one are left out. */
const NEAR_BEST = 0.75;

const words = (list: string): ReadonlySet<string> => new Set(list.trim().split(/\s+/));

const RANKING_STOP_WORDS = words(
  'the and for with this that use when from into your you are can will all any how what',
);
/** Words that say nothing of what a request is about. */
export const COMMON_WORDS = words(`
  the and for with this that use used using when from into your you are can will all any how what
  not but its our out one more than also each every please make need want help about which them they
  then there here should would could have has had been being does did done get got let like just only
  orvane
`);
const ENDINGS = ['ations', 'ation', 'ings', 'ing', 'ers', 'er', 'ies', 'es', 'ed', 's'];
const SHORTEST_STEM = 4;

/** Of languages other than English, whose endings are many: "отчёты" and "отчётов" begin alike. */
const LETTERS_OF_OTHERS = 5;

const wordsOf = (text: string, stopWords: ReadonlySet<string>): string[] =>
  [...wordsIn(text)]
    .filter((word) => isLongWord(word, 3) && !stopWords.has(word))
    .map((word) => (/^[a-z0-9]+$/.test(word) ? word : word.slice(0, LETTERS_OF_OTHERS)));

function stem(word: string): string {
  const ending = ENDINGS.find(
    (each) => word.endsWith(each) && word.length - each.length >= SHORTEST_STEM,
  );
  if (!ending) return word;
  return word.slice(0, -ending.length) + (ending === 'ies' ? 'y' : '');
}

/** The same skills, those that the request is most likely about first. */
export function rankSkillsForRequest<Skill extends Described>(
  skills: readonly Skill[],
  request: string,
): Skill[] {
  const asked = new Set(wordsOf(request, RANKING_STOP_WORDS));
  const isAsked = (word: string) => asked.has(word);
  const scoreOf = ({ name, description }: Skill) =>
    3 * wordsOf(name, RANKING_STOP_WORDS).filter(isAsked).length +
    new Set(wordsOf(description, RANKING_STOP_WORDS).filter(isAsked)).size;
  return skills
    .map((skill) => ({ skill, score: scoreOf(skill) }))
    .sort((one, other) => other.score - one.score)
    .map(({ skill }) => skill);
}

/** The skills that a request plainly needs: those that it names, and those that share rare words with it. */
export function matchSkillsForRequest<Skill extends Described>(
  skills: readonly Skill[],
  request: string,
): Skill[] {
  const stems = (given: string) => new Set(wordsOf(given, COMMON_WORDS).map(stem));
  const known = skills.map((skill) => ({
    skill,
    name: stems(skill.name),
    description: stems(skill.description),
  }));
  const weightOf = (word: string) => {
    const users = known.filter(({ name, description }) => name.has(word) || description.has(word));
    return 1 + Math.log(skills.length / Math.max(1, users.length));
  };
  const asked = [...stems(request)].map((word) => ({ word, weight: weightOf(word) }));
  const fitting = known
    .map(({ skill, name, description }) => {
      const hits = asked.filter(({ word }) => name.has(word) || description.has(word));
      const score = hits.reduce(
        (sum, { word, weight }) => sum + weight * (name.has(word) ? 2 : 1),
        0,
      );
      return { skill, score, hits: hits.length };
    })
    .filter(({ score, hits }) => hits >= MIN_HITS && score >= MIN_SCORE)
    .sort((one, other) => other.score - one.score);
  const best = fitting[0]?.score ?? 0;
  // A name may go on, as in "invoices", but begins no later than a word: "git" is no part of "digital".
  const inWords = (text: string) => ` ${[...wordsIn(text)].join(' ')}`;
  const text = inWords(request);
  const named = skills.filter(({ name }) => text.includes(inWords(name)));
  const near = fitting.filter(({ score }) => score >= best * NEAR_BEST).map(({ skill }) => skill);
  return text.trim() ? [...new Set([...named, ...near])].slice(0, MAX_AUTO_SKILLS) : [];
}
