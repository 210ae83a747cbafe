/** What lets a line do more than run one program. */
const SHELL_SIGN_RE = /[;&|$(){}<>`\n\r]/;

export const hasShellSigns = (line: string): boolean => SHELL_SIGN_RE.test(line);

/** No shell reads these signs as anything but themselves. */
const PLAIN_WORD_RE = /^(?:[\w./:=,@+-]|(?<=\w)[~#])+$/;

export const isPlainWord = (word: string): boolean => PLAIN_WORD_RE.test(word);

/** The words of a line as every shell sees them; undefined when it might see others. */
export function plainWords(line: string): readonly string[] | undefined {
  const words = line.split(/[ \t]+/).filter(Boolean);
  return words.every(isPlainWord) ? words : undefined;
}

/** Whether a path, or a value with a path in it, names nothing outside the folder. */
export const staysInside = (value: string): boolean =>
  !/^[/~]|[=:,]\//.test(value) && !value.split(/[/=:,]/).includes('..');
