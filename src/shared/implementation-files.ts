export const IMPLEMENTATION_FILE_RE =
  /\.(?:[cm]?[jt]sx?|json|ya?ml|toml|xml|properties|gradle|kts|java|kt|py|go|rs|cs|php|rb|sql|graphql|proto|html?|css|s[ac]ss|less|vue|svelte|sh|ps1|dockerfile|env|gitignore|c|cc|cpp|cxx|h|hpp|swift|dart|scala|lua|exs?|tf)$/i;
const IMPLEMENTATION_NAMES: readonly string[] = [
  'dockerfile',
  'makefile',
  'gemfile',
  'rakefile',
  'pom.xml',
  'package.json',
  'tsconfig.json',
];

/** Whether people write such a file to implement something, as far as its name tells. */
export function isImplementationFile(path: string): boolean {
  const name = path.slice(path.lastIndexOf('/') + 1).toLowerCase();
  return IMPLEMENTATION_FILE_RE.test(path) || IMPLEMENTATION_NAMES.includes(name);
}
