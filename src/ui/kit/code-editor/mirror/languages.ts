/*
 * Picks the CodeMirror language for a file by its extension and imports its package only on
 * demand.
 */
import { LanguageDescription, type LanguageSupport } from '@codemirror/language';

type Load = () => Promise<LanguageSupport>;

const html: Load = async () => (await import('@codemirror/lang-html')).html();
const css: Load = async () => (await import('@codemirror/lang-css')).css();
const json: Load = async () => (await import('@codemirror/lang-json')).json();
const python: Load = async () => (await import('@codemirror/lang-python')).python();
const script =
  (typescript: boolean): Load =>
  async () =>
    (await import('@codemirror/lang-javascript')).javascript({ jsx: true, typescript });
/**
 * Code blocks inside Markdown are read with the same list. It is declared further down, which
 * works because this function runs only after the module has been evaluated.
 */
const markdown: Load = async () => {
  const language = await import('@codemirror/lang-markdown');
  return language.markdown({ base: language.markdownLanguage, codeLanguages: languages });
};

const languages = [
  describe('HTML', ['html', 'htm', 'vue', 'svelte'], html),
  describe('CSS', ['css', 'scss', 'sass', 'less'], css),
  describe('JavaScript', ['js', 'mjs', 'cjs', 'jsx'], script(false)),
  describe('TypeScript', ['ts', 'tsx'], script(true)),
  describe('JSON', ['json'], json),
  describe('Markdown', ['md', 'markdown'], markdown),
  describe('Python', ['py'], python),
];

function describe(name: string, extensions: readonly string[], load: Load): LanguageDescription {
  // The extensions serve as aliases too, so a code block marked `ts` finds TypeScript.
  return LanguageDescription.of({ name, alias: extensions, extensions, load });
}

/** How to read a file with this name; undefined for plain text. Each language loads when it is needed. */
export async function languageOf(path: string): Promise<LanguageSupport | undefined> {
  // Extensions are compared exactly, hence the lower case: `README.MD` would otherwise count as
  // plain text.
  return LanguageDescription.matchFilename(languages, path.toLowerCase())?.load();
}
