/** What the "safe" command policy makes of a command. */
export interface CommandVerdict {
  /** It runs, it is refused, or the user decides. */
  readonly verdict: 'safe' | 'unsafe' | 'unknown';
  /** One sentence, for the model and for the user. */
  readonly reason: string;
  /** It is refused only because it never ends, which is what a service in the background does. */
  readonly isServer?: true;
}

export const safe = (reason: string): CommandVerdict => ({ verdict: 'safe', reason });
export const unsafe = (reason: string): CommandVerdict => ({ verdict: 'unsafe', reason });
export const unknown = (reason: string): CommandVerdict => ({ verdict: 'unknown', reason });

const PUBLISH = 'publishes, deploys or releases outside this workspace';
const SERVER =
  'starts a server or watcher that never exits, so the run would hang until it is killed';
const AD_HOC =
  'installs a named package ad hoc — add it to the project manifest with a file edit, then restore dependencies';

export const publishes = (what: string) => unsafe(`${what} ${PUBLISH}.`);
export const installsAdHoc = (what: string) => unsafe(`${what} ${AD_HOC}.`);
export const serves = (what: string): CommandVerdict => ({
  ...unsafe(`${what} ${SERVER}.`),
  isServer: true,
});

const SERVER_NAME_RE =
  /^(?:start|dev|serve|server|watch|preview|storybook|bootrun|run|apprun|up)(?::|$)/i;
const PUBLISH_NAME_RE = /^(?:publish|deploy|release|upload|push)(?:[:a-z]|$)/i;

export const isPublishName = (name: string): boolean => PUBLISH_NAME_RE.test(name);

/**
 * What the name of a script, task or target gives away, if anything: `deploy:prod` publishes, `dev`
 * serves. `called` is how the reason speaks of it.
 */
export function judgeName(name: string, called: string): CommandVerdict | undefined {
  if (isPublishName(name)) return publishes(called);
  return SERVER_NAME_RE.test(name) ? serves(called) : undefined;
}

const VERSION_FLAGS: readonly string[] = ['-v', '--version', '-version', 'version', '-V'];

/** With anything beside the flag, the command may do more than tell its version. */
export const asksVersion = (args: readonly string[]): boolean =>
  args.length === 1 && VERSION_FLAGS.includes(args[0] ?? '');

/** The arguments that are no options, nor values of the options that take one. */
export const words = (
  args: readonly string[],
  optionsWithValue: readonly string[] = [],
): readonly string[] =>
  args.filter(
    (arg, index) =>
      !arg.startsWith('-') && !(index > 0 && optionsWithValue.includes(args[index - 1] ?? '')),
  );
