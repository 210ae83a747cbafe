/*
 * Puts together six profile pages as template texts, whose placeholders are filled in later with
 * what a person enters. Small helpers build the pieces and tie most of them to their value, so a
 * blank field takes its element, heading or link along with it. Each page then joins a head, its
 * own arrangement of these pieces and inline styles. All of this happens once, while the module
 * loads, so helpers and style constants must be declared above the pages that use them.
 */
import { HEAD } from './page-head';
import { accent, given, link, value } from './placeholders';

/**
 * Goes into the `<style>` block of the head, where the single quotes around a font name do no
 * harm.
 */
const SYSTEM = "-apple-system, BlinkMacSystemFont, 'Segoe UI', Roboto, sans-serif";

/**
 * The style lands between double quotes, so a double quote within it would end the attribute
 * early. The content goes in as it is and may hold markup.
 */
const element = (tag: string, style: string, content: string): string =>
  `<${tag} style="${style}">${content}</${tag}>`;

/** Something that is there only while its value is. */
const part = (key: string, style: string, tag = 'p', content = value(key)): string =>
  given(key, element(tag, style, content));

/**
 * Has no condition, unlike the pieces below: with all else blank, a page still shows the name.
 */
const name = (style: string): string => element('h1', `margin:0;${style}`, value('fullName'));
/**
 * The caller's style comes last and therefore wins: `margin-top:0.5rem` after `margin:0` sets the
 * top margin and leaves the others at zero.
 */
const headline = (style: string): string => part('headline', `margin:0;${accent};${style}`);
const place = (style: string): string => part('location', `margin:0;${style}`);
/**
 * `pre-line` keeps the line breaks people type, which a browser would otherwise turn into spaces.
 */
const about = (style: string): string => part('about', `margin:0;white-space:pre-line;${style}`);

/**
 * Half the size as radius makes a circle: 96 gives 48px. `flex:none` keeps it from being squeezed
 * beside a long name. A border lies inside the size, because the base rules set `border-box`.
 */
const portrait = (size: number, style = ''): string =>
  given(
    'avatarUrl',
    `<img src="{{ avatarUrl }}" alt="{{ fullName }}" width="${size}" height="${size}" style="width:${size}px;height:${size}px;flex:none;border-radius:${size / 2}px;object-fit:cover;${style}">`,
  );

/**
 * The list itself has no condition, so callers wrap it in `given` or `section` for 'skills'.
 * Otherwise an empty `<ul>` with its margins would stay behind.
 */
const chips = (list: string, chip: string): string =>
  `<ul class="chips" style="${list}">{{#each skills}}${element('li', chip, '{{ this }}')}{{/each}}</ul>`;

/**
 * The same key serves as condition and as address, so a link without a target cannot appear.
 */
const web = (key: string, text: string, style = accent): string =>
  given(key, link(value(key), text, style));

/** The ways to a person, with the address of the e-mail or a word for it. */
const contacts = (style = accent, mail = value('email')): string =>
  [
    given('email', link('mailto:{{ email }}', mail, style)),
    web('website', 'Website', style),
    web('linkedin', 'LinkedIn', style),
    web('github', 'GitHub', style),
  ].join('\n');

const ROW = 'display:flex;flex-wrap:wrap;gap:0.5rem 1.25rem';

/**
 * `row` and `summary` are inline styles, whereas `link` is the text people click. With 'Visit →'
 * an entry reads "Ledger Visit →", and without it "Ledger" and the address. Summary and address
 * each vanish alone when blank.
 */
interface WorkLook {
  readonly row: string;
  readonly summary: string;
  /** The address itself when absent. */
  readonly link?: string;
}

/** Selected work. A row without a name is no work yet. */
const work = ({ row, summary, link: text = '{{ this.url }}' }: WorkLook): string =>
  `{{#each projects}}{{#if this.name}}<div style="${row}">
<strong>{{ this.name }}</strong>
{{#if this.summary}}<div style="${summary}">{{ this.summary }}</div>{{/if}}
{{#if this.url}}<div style="overflow-wrap:anywhere">${link('{{ this.url }}', text, accent)}</div>{{/if}}
</div>{{/if}}{{/each}}`;

/**
 * An empty style leaves the attribute out altogether, giving a plain `<body>`.
 */
const page = (head: string, body: string, style = ''): string =>
  `${head}<body${style && ` style="${style}"`}>
${body}
</body>
</html>
`;

/**
 * The condition encloses heading and content together, so no heading is left standing above
 * nothing when the value is blank.
 */
const section = (key: string, style: string, ...content: readonly string[]): string =>
  given(key, `<section style="${style}">\n${content.join('\n')}\n</section>`);

const editorialHeading = (text: string): string =>
  element(
    'h2',
    'margin:0 0 0.75rem;font-size:0.8rem;letter-spacing:0.14em;text-transform:uppercase;color:#9ca3af',
    text,
  );

/**
 * Shows addresses of work in full, as `work` gets no link text here.
 */
const editorial = page(
  HEAD("'Iowan Old Style', Georgia, 'Times New Roman', serif", '#ffffff', '#111827'),
  `<main class="wrap">
${portrait(96, 'margin-bottom:1.75rem')}
${name('font-size:2.6rem;line-height:1.15;letter-spacing:-0.02em')}
${headline('margin-top:0.5rem;font-size:1.1rem')}
${place('font-size:0.95rem;color:#6b7280')}
<div style="height:2.25rem"></div>
${about('font-size:1.08rem;color:#374151')}
${section(
  'skills',
  'margin-top:2.25rem',
  editorialHeading('Skills'),
  chips(
    '',
    'padding:0.15rem 0.75rem;border:1px solid #e5e7eb;border-radius:999px;font-size:0.85rem',
  ),
)}
${section(
  'projects',
  'margin-top:2.25rem',
  editorialHeading('Selected work'),
  work({ row: 'padding:0.9rem 0;border-top:1px solid #f3f4f6', summary: 'color:#6b7280' }),
)}
<footer style="${ROW};margin-top:2.5rem;padding-top:1.25rem;border-top:1px solid #f3f4f6">
${contacts()}
</footer>
</main>`,
);

/**
 * The head loads no font, so Inter appears where it is installed and the system fonts elsewhere.
 * Cards of work are at least 220px wide: the column offers 760 less 48 of padding, 712px, enough
 * for three with their gaps. With fewer entries, `auto-fit` stretches them over the row.
 */
const midnight = page(
  HEAD(`Inter, ${SYSTEM}`, '#0b1120', '#e2e8f0'),
  `<main class="wrap">
<header style="display:flex;flex-wrap:wrap;align-items:center;gap:1.25rem">
${portrait(82, 'border:2px solid {{ accentColor }}')}
<div>
${name('font-size:2.1rem;line-height:1.2')}
${headline('font-weight:600')}
${place('color:#64748b')}
</div>
</header>
${about('margin-top:2rem;color:#cbd5e1')}
${given(
  'skills',
  chips(
    'margin-top:1.75rem',
    'padding:0.25rem 0.7rem;border:1px solid #1e293b;border-radius:8px;background:#111c34;font-size:0.85rem;color:#94a3b8',
  ),
)}
${section(
  'projects',
  'margin-top:2.5rem',
  element(
    'h2',
    'margin:0 0 0.9rem;font-size:0.78rem;letter-spacing:0.16em;text-transform:uppercase;color:#475569',
    'Work',
  ),
  element(
    'div',
    'display:grid;grid-template-columns:repeat(auto-fit,minmax(220px,1fr));gap:0.9rem',
    work({
      row: 'padding:1.1rem;border:1px solid #1e293b;border-radius:12px;background:#111c34',
      summary: 'margin:0.25rem 0 0.5rem;color:#94a3b8',
      link: 'Visit →',
    }),
  ),
)}
<footer style="${ROW};margin-top:2.75rem;color:#64748b">
${contacts('color:#64748b')}
</footer>
</main>`,
);

/**
 * The body style centres the card in the window. The card is 420px wide, or less on a narrow
 * screen: 375px leaves 335px. It has no room for work, and the link says "Email" because a long
 * address would not fit well. The row of links is there as soon as one of its four values is.
 */
const businessCard = page(
  HEAD(SYSTEM, '#eef2f7', '#0f172a'),
  `<main style="width:min(420px,calc(100vw - 2.5rem));padding:2.75rem 2.5rem;border-radius:18px;background:#ffffff;box-shadow:0 18px 50px rgba(15,23,42,0.12);text-align:center">
${portrait(104, 'margin:0 auto 1.25rem')}
${name('font-size:1.7rem;line-height:1.25')}
${headline('font-weight:600')}
${place('color:#64748b')}
${about('margin-top:1.1rem;color:#475569')}
${given(
  'skills',
  chips(
    'justify-content:center;margin-top:1.25rem',
    'padding:0.2rem 0.75rem;border-radius:999px;background:#f1f5f9;font-size:0.85rem',
  ),
)}
${given(
  'email website linkedin github',
  element('div', `${ROW};justify-content:center;margin-top:1.5rem`, contacts(accent, 'Email')),
)}
</main>`,
  'display:grid;place-items:center;min-height:100vh',
);

/**
 * The side column takes 34% of the width but at least 260px: 340px of 1000, and still 260px of
 * 700. Its content stays in view while the main part scrolls. `min-width:0` lets the main part
 * shrink below its longest word, and `overflow-wrap` breaks long addresses in the narrow column.
 */
const splitHero = page(
  HEAD(SYSTEM, '#ffffff', '#0f172a'),
  `<div style="display:flex;min-height:100vh">
<aside style="flex:none;width:34%;min-width:260px;padding:3rem 2rem;background:#0f172a;color:#e2e8f0">
<div style="position:sticky;top:3rem">
${portrait(88, 'margin-bottom:1.25rem')}
${name('font-size:1.9rem;line-height:1.2')}
${headline('margin-top:0.35rem')}
${place('color:#64748b')}
${given(
  'email website linkedin github',
  element(
    'nav',
    'display:grid;gap:0.45rem;margin-top:1.75rem;overflow-wrap:anywhere',
    contacts('color:#cbd5e1'),
  ),
)}
</div>
</aside>
<main style="flex:1;min-width:0;padding:3.5rem 2.5rem">
<div style="max-width:620px">
${about('margin-bottom:2rem;font-size:1.1rem;color:#334155')}
${given(
  'skills',
  chips(
    'margin-bottom:2rem',
    'padding:0.2rem 0.65rem;border-radius:6px;background:#f1f5f9;font-size:0.85rem',
  ),
)}
${given(
  'projects',
  work({
    row: 'margin-bottom:0.9rem;padding:1rem 1.1rem;border:1px solid #e2e8f0;border-radius:12px',
    summary: 'color:#475569',
  }),
)}
</div>
</main>
</div>`,
);

/**
 * Uses `part` for the headline, because `headline` would colour it with the accent, which is also
 * where the gradient behind it starts, and it could not be read. The header stands outside `.wrap`
 * so that its colour reaches both edges, while its inner box has the same 760px as the text below.
 */
const gradientHero = page(
  HEAD(SYSTEM, '#ffffff', '#0f172a'),
  `<header style="background:linear-gradient(135deg,{{ accentColor }},#ec4899);color:#ffffff">
<div style="max-width:760px;margin:0 auto;padding:3.5rem 1.5rem">
${portrait(92, 'margin-bottom:1.25rem;border:3px solid rgba(255,255,255,0.55)')}
${name('font-size:2.4rem;line-height:1.15')}
${part('headline', 'margin:0.35rem 0 0;font-size:1.1rem;opacity:0.92')}
${place('opacity:0.75')}
</div>
</header>
<main class="wrap" style="padding-top:2.5rem">
${about('margin-bottom:1.75rem;color:#334155')}
${given(
  'skills',
  chips(
    'margin-bottom:1.75rem',
    'padding:0.2rem 0.75rem;border-radius:999px;background:#f1f5f9;font-size:0.85rem',
  ),
)}
${given(
  'projects',
  work({ row: 'padding:0.9rem 0;border-bottom:1px solid #f1f5f9', summary: 'color:#475569' }),
)}
<footer style="${ROW};margin-top:2rem">
${contacts()}
</footer>
</main>`,
);

/** On paper, the sheet is the page, and so small that a whole career fits. */
const SHEET = `.sheet { max-width: 780px; margin: 2rem auto; padding: 3rem; background: #ffffff; box-shadow: 0 1px 6px rgba(15, 23, 42, 0.08); }
@page { margin: 12mm; }
@media print {
  html { font-size: 11px; }
  body { background: #ffffff; line-height: 1.45; }
  .sheet { max-width: none; margin: 0; padding: 0; box-shadow: none; }
}`;

/**
 * The same grey as the contact line, so its links do not stand out.
 */
const GREY_LINK = 'color:#6b7280';

/**
 * The title has the accent colour, and the rule above it disappears with the section when the
 * value is blank.
 */
const ruled = (key: string, title: string, content: string): string =>
  section(
    key,
    'margin-top:1.25rem;padding-top:0.9rem;border-top:1px solid #e5e7eb',
    element(
      'h2',
      `margin:0 0 0.4rem;font-size:0.75rem;letter-spacing:0.14em;text-transform:uppercase;${accent}`,
      title,
    ),
    content,
  );

const resumeSheet = page(
  HEAD("'Helvetica Neue', Helvetica, Arial, sans-serif", '#f8fafc', '#111827', SHEET),
  `<main class="sheet">
${name('font-size:1.9rem;line-height:1.2')}
${headline('font-weight:600')}
${given(
  'location email phone website',
  element(
    'p',
    'margin:0.25rem 0 0;font-size:0.9rem;color:#6b7280',
    [
      value('location'),
      given('email', ` &middot; ${link('mailto:{{ email }}', value('email'), GREY_LINK)}`),
      given('phone', ' &middot; {{ phone }}'),
      given('website', ` &middot; ${link(value('website'), value('website'), GREY_LINK)}`),
    ].join(''),
  ),
)}
${ruled('about', 'Profile', about(''))}
${ruled(
  'skills',
  'Skills',
  element(
    'p',
    'margin:0',
    '{{#each skills}}{{#if @index}} &nbsp;&middot;&nbsp; {{/if}}{{ this }}{{/each}}',
  ),
)}
${ruled(
  'projects',
  'Experience &amp; work',
  work({ row: 'margin-bottom:0.7rem;break-inside:avoid', summary: 'color:#374151' }),
)}
</main>`,
);

/**
 * The keys are the ids of the designs, so renaming one here means renaming it wherever the design
 * is listed.
 */
export const PROFILE_BODIES = {
  editorial,
  midnight,
  'business-card': businessCard,
  'split-hero': splitHero,
  'gradient-hero': gradientHero,
  'resume-sheet': resumeSheet,
};
