'use strict';

/** The colours of each theme: bg, g1, g2, text, muted, border, bStrong. */
const THEMES = {
  'orvane-brand-dark': [
    '#070a0f',
    '#f5c518',
    '#c49a0e',
    '#e2e8f0',
    '#94a3b8',
    'rgba(30, 41, 59, 0.6)',
    'rgba(51, 65, 85, 0.5)',
  ],
  'orvane-brand-light': [
    '#f8fafc',
    '#d97706',
    '#b45309',
    '#0f172a',
    '#475569',
    'rgba(226, 232, 240, 0.7)',
    'rgba(203, 213, 225, 0.6)',
  ],
  'orvane-default-dark': [
    '#070a0f',
    '#14b8a6',
    '#06b6d4',
    '#e2e8f0',
    '#94a3b8',
    'rgba(30, 41, 59, 0.6)',
    'rgba(51, 65, 85, 0.5)',
  ],
  'orvane-default-light': [
    '#f8fafc',
    '#0d9488',
    '#0284c7',
    '#0f172a',
    '#475569',
    'rgba(226, 232, 240, 0.7)',
    'rgba(203, 213, 225, 0.6)',
  ],
  'orvane-emerald-dark': [
    '#030f07',
    '#00a650',
    '#d4a017',
    '#e8f5ec',
    '#7fbf9a',
    'rgba(26, 61, 34, 0.65)',
    'rgba(42, 92, 54, 0.5)',
  ],
  'orvane-emerald-light': [
    '#f0faf4',
    '#006b35',
    '#b5860d',
    '#032010',
    '#2d6b45',
    'rgba(200, 230, 212, 0.7)',
    'rgba(168, 213, 187, 0.6)',
  ],
  'orvane-oceanic-dark': [
    '#100807',
    '#d4651a',
    '#d4a017',
    '#faf0ec',
    '#c49988',
    'rgba(61, 36, 32, 0.65)',
    'rgba(92, 54, 48, 0.5)',
  ],
  'orvane-oceanic-light': [
    '#fdf5f0',
    '#b34d10',
    '#a07010',
    '#260f05',
    '#6b3e2d',
    'rgba(230, 205, 190, 0.7)',
    'rgba(213, 174, 153, 0.6)',
  ],
  'orvane-crimson-dark': [
    '#0f0202',
    '#d32f2f',
    '#d4af37',
    '#fcedec',
    '#bf7a7a',
    'rgba(61, 24, 24, 0.65)',
    'rgba(92, 37, 37, 0.5)',
  ],
  'orvane-crimson-light': [
    '#fdf0f0',
    '#d32f2f',
    '#c59b27',
    '#240505',
    '#6b2d2d',
    'rgba(230, 195, 195, 0.7)',
    'rgba(213, 157, 157, 0.6)',
  ],
  'orvane-royal-dark': [
    '#0a0612',
    '#8b5cf6',
    '#c084fc',
    '#f5f3ff',
    '#c084fc',
    'rgba(28, 17, 48, 0.65)',
    'rgba(50, 32, 84, 0.5)',
  ],
  'orvane-royal-light': [
    '#faf5ff',
    '#7c3aed',
    '#a78bfa',
    '#1e1b4b',
    '#6d28d9',
    'rgba(233, 213, 255, 0.7)',
    'rgba(216, 180, 254, 0.6)',
  ],
  'orvane-amber-dark': [
    '#080502',
    '#fbbf24',
    '#d97706',
    '#fef7e0',
    '#f59e0b',
    'rgba(30, 20, 11, 0.65)',
    'rgba(56, 39, 23, 0.5)',
  ],
  'orvane-amber-light': [
    '#fefaf0',
    '#d97706',
    '#fbbf24',
    '#3c2000',
    '#b45309',
    'rgba(247, 218, 158, 0.7)',
    'rgba(245, 207, 130, 0.6)',
  ],
  'orvane-nordic-dark': [
    '#0b0f19',
    '#38bdf8',
    '#0ea5e9',
    '#f0f5ff',
    '#9ab8f5',
    'rgba(27, 37, 63, 0.65)',
    'rgba(46, 61, 102, 0.5)',
  ],
  'orvane-nordic-light': [
    '#f3f7fa',
    '#0284c7',
    '#38bdf8',
    '#102a43',
    '#334e68',
    'rgba(219, 229, 240, 0.7)',
    'rgba(197, 213, 232, 0.6)',
  ],
  'orvane-academy-dark': [
    '#0a0b10',
    '#ffd33d',
    '#e0ad0d',
    '#f8f9fa',
    '#d1d5db',
    'rgba(26, 27, 34, 0.65)',
    'rgba(46, 48, 59, 0.5)',
  ],
  'orvane-academy-light': [
    '#f8f9fa',
    '#16192c',
    '#fcdc4d',
    '#16192c',
    '#687182',
    'rgba(235, 237, 242, 0.7)',
    'rgba(203, 213, 225, 0.6)',
  ],
  'orvane-cobalt-dark': [
    '#0f172a',
    '#2563eb',
    '#3b82f6',
    '#f8fafc',
    '#94a3b8',
    'rgba(30, 41, 59, 0.65)',
    'rgba(51, 65, 85, 0.5)',
  ],
  'orvane-cobalt-light': [
    '#f8fafc',
    '#1d4ed8',
    '#2563eb',
    '#0f172a',
    '#475569',
    'rgba(226, 232, 240, 0.7)',
    'rgba(203, 213, 225, 0.6)',
  ],
  'orvane-graphite-dark': [
    '#0f1115',
    '#475569',
    '#64748b',
    '#f1f5f9',
    '#94a3b8',
    'rgba(30, 34, 42, 0.65)',
    'rgba(42, 48, 60, 0.5)',
  ],
  'orvane-graphite-light': [
    '#f1f5f9',
    '#334155',
    '#475569',
    '#0f172a',
    '#64748b',
    'rgba(203, 213, 225, 0.7)',
    'rgba(148, 163, 184, 0.6)',
  ],
};

/**
 * Matched to the palettes by position: the third name, '--g-end', takes the third colour of a
 * theme. A change of order or length here has to be made in every palette as well.
 */
const PROPERTIES = [
  '--bg',
  '--g-start',
  '--g-end',
  '--text',
  '--text-muted',
  '--border',
  '--b-strong',
];

/**
 * Shown in turn and then from the start again; the first tick of the timer shows the second entry.
 */
const MESSAGES = [
  'Initializing secure workspace',
  'Loading AI providers',
  'Preparing workflow engine',
  'Connecting background services',
  'Applying your settings',
  'Almost ready',
];

/** Recolours the card. The main process calls it once it knows the theme that the user chose. */
function applyTheme(name, mode) {
  // 'orvane-royal' and 'dark' give the key 'orvane-royal-dark'. A name or mode that makes no known
  // key falls back to a brand palette: a mode of null gives 'orvane-royal-null' and so
  // 'orvane-brand-dark'.
  const chosen = `${name}-${mode}`;
  // A light window must not begin dark.
  const standard = mode === 'light' ? 'orvane-brand-light' : 'orvane-brand-dark';
  const key = Object.hasOwn(THEMES, chosen) ? chosen : standard;
  const palette = THEMES[key];
  const primary = palette[1];
  // Read from the key that was really used, so the opacities fit the palette shown even after a
  // fallback.
  const light = key.endsWith('light');
  // These two dark themes get a slightly weaker soft tint, 0.13 instead of 0.14.
  const quiet = key === 'orvane-brand-dark' || key === 'orvane-default-dark';

  const { style } = document.documentElement;
  // Inline properties on the root element win over ordinary stylesheet rules for it. Each call
  // sets the full set, so nothing of an earlier theme is left behind.
  PROPERTIES.forEach((property, index) => style.setProperty(property, palette[index]));
  style.setProperty('--primary', primary);
  style.setProperty('--p-glow', withOpacity(primary, light ? 0.35 : 0.45));
  style.setProperty('--p-soft', withOpacity(primary, light ? 0.1 : quiet ? 0.13 : 0.14));
}

/**
 * Takes only the form '#rrggbb': the starts 1, 3 and 5 skip the hash and read two digits each.
 * '#f5c518' with 0.45 becomes 'rgba(245, 197, 24, 0.45)'. The border colours of a palette are
 * already rgba() and would not parse here.
 */
function withOpacity(color, opacity) {
  const channels = [1, 3, 5].map((start) => Number.parseInt(color.slice(start, start + 2), 16));
  return `rgba(${channels.join(', ')}, ${opacity})`;
}

/**
 * Index of the line on show. It moves on inside the timeout, together with the text.
 */
let message = 0;

/** Replaces the status line by the next one. */
function cycleStatus() {
  const status = document.getElementById('statusText');
  // Without the status element there is nothing to cycle, and the index stays where it is.
  if (!status) return;
  status.classList.add('leaving');
  // The old text keeps the 'leaving' class for 340 ms before it is replaced, which leaves time for
  // a transition. The remainder takes the index from 5, the last line, back to 0.
  setTimeout(() => {
    message = (message + 1) % MESSAGES.length;
    status.textContent = MESSAGES[message];
    status.classList.remove('leaving');
  }, 340);
}

// The address names the look of the last start, so that the first picture has it.
const wanted = new URLSearchParams(location.search);
// Without a theme in the address, the colours of the stylesheet stay until applyTheme is called. A
// missing mode arrives as null.
if (wanted.has('theme')) applyTheme(wanted.get('theme'), wanted.get('mode'));

/**
 * The interval is longer than the 340 ms of a change, so one change ends before the next begins.
 * All six lines take 14.4 seconds.
 */
const timer = setInterval(cycleStatus, 2400);
// Stops the cycle when the page is left.
addEventListener('pagehide', () => clearInterval(timer));
// Makes the function reachable by name for code that is run in this page from outside.
globalThis.applyTheme = applyTheme;
