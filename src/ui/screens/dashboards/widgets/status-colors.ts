import type { Tone } from '#shared/dashboards/definition';

export type StatusTone = Tone | 'neutral';

/** The words of each tone, in the order in which they are looked for. A blank may be "_" or "-". */
const TONE_WORDS: readonly (readonly [Tone, string])[] = [
  [
    'danger',
    'red|fail|failed|failure|error|fatal|critical|crit|down|lost|blocked|breach|breached|overdue|rejected|canceled|cancelled|p1|sev1|urgent',
  ],
  [
    'warning',
    'rolled back|rollback|reverted|retrying|orange|yellow|amber|warn|warning|pending|waiting|investigating|at risk|degraded|high|review|on hold|escalated|p2|sev2|todo|to do|open|new',
  ],
  [
    'success',
    'green|done|complete|completed|success|successful|succeeded|ok|healthy|up|won|closed won|resolved|closed|paid|active|passed|delivered|approved',
  ],
  [
    'info',
    'in progress|mitigated|monitoring|running|info|debug|started|qualified|proposal|negotiation|triage|assigned|scheduled|medium|low|normal',
  ],
];

const TONES = TONE_WORDS.map(([tone, list]) => {
  const words = list.replaceAll(' ', '[\\s_-]?');
  return {
    tone,
    within: new RegExp(`\\b(?:${words})\\b`, 'i'),
    alone: new RegExp(`^\\s*(?:${words})\\s*$`, 'i'),
  };
});

/** Several statuses of one tone get its shades in turn. */
const SHADES: Readonly<Record<StatusTone, readonly string[]>> = {
  success: ['#10b981', '#059669', '#34d399', '#047857'],
  info: ['#3b82f6', '#60a5fa', '#2563eb', '#93c5fd'],
  warning: ['#f59e0b', '#fbbf24', '#d97706', '#fcd34d'],
  danger: ['#ef4444', '#b91c1c', '#f87171', '#991b1b'],
  neutral: ['#94a3b8', '#64748b', '#cbd5e1', '#475569'],
};

/** Groups that stand beside the statuses and are none. */
const REST = /^(?:unknown|other|none)?$/i;

/** How good or bad a status is. A whole status counts before a word in it: "On hold" is no "hold". */
export const statusTone = (status: string): StatusTone =>
  (TONES.find(({ alone }) => alone.test(status)) ?? TONES.find(({ within }) => within.test(status)))
    ?.tone ?? 'neutral';

/** "in_progress" as people read it: "In progress". */
export const statusLabel = (status: string): string =>
  status.replaceAll('_', ' ').replace(/^\p{Ll}/u, (letter) => letter.toUpperCase());

export const toneColor = (tone: StatusTone): string => SHADES[tone][0] ?? '';

/** Of what a widget names as its accent; nothing for the colour of the theme. */
export const accentColor = (accent: string | undefined): string | undefined =>
  new Map(Object.entries(SHADES)).get(accent ?? '')?.[0];

/** A colour for each name when they are statuses. "New York" is none, though it has a word of one. */
export function statusColors(names: readonly string[]): string[] | undefined {
  const tones = names.map(statusTone);
  const areStatuses =
    names.some((name) => TONES.some(({ alone }) => alone.test(name))) &&
    names.every((name, index) => tones[index] !== 'neutral' || REST.test(name));
  if (!areStatuses) return undefined;
  return tones.map((tone, index) => {
    const shades = SHADES[tone];
    const earlier = tones.slice(0, index).filter((other) => other === tone).length;
    return shades[earlier % shades.length] ?? '';
  });
}
