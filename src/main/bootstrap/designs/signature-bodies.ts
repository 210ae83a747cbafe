/*
 * Builds the HTML of eight e-mail signatures as plain strings, once, when the module loads. Small
 * helpers nest into one another, from cell to row to table, while the placeholder helpers mark
 * where form values go and which pieces depend on a value. No personal data is in these strings;
 * they hold placeholders to be filled in later. Because the helpers are constants that the designs
 * call during loading, each helper has to stand above the first design that uses it.
 */
import { accent, given, link, value } from './placeholders';

// Mail programs know tables and styles of single elements, and little else. Some give inner tables no
// styles of outer ones, so that each table has its own.

const INK = '#0f172a';
const SECONDARY = '#475569';
const QUIET = '#64748b';
const MUTED = '#94a3b8';
/**
 * Used for thin borders between and around blocks.
 */
const HAIRLINE = '#e2e8f0';

/**
 * The font strings end without a semicolon, so a caller that adds more writes it first, as in
 * `${ARIAL};color:${INK}`.
 */
const ARIAL = 'font-family:Arial,Helvetica,sans-serif;font-size:13px;line-height:1.5';
/**
 * Font names need single quotes here: the string lands inside a style attribute in double quotes,
 * and a double quote would end that attribute early. The same goes for the other stacks with
 * quoted names.
 */
const SERIF = "font-family:Georgia,'Times New Roman',serif;font-size:13px;line-height:1.5";
const HELVETICA =
  "font-family:'Helvetica Neue',Helvetica,Arial,sans-serif;font-size:12px;line-height:1.55";
/** People write it in lines. */
const NOTICE = `white-space:pre-line;font-size:10px;line-height:1.4;color:${MUTED}`;
const MONO =
  "font-family:SFMono-Regular,Consolas,'Liberation Mono',Menlo,monospace;font-size:12px;line-height:1.6";

/** As wide as what is in it, whatever the page around it says of tables. */
const table = (style: string, ...rows: readonly string[]): string =>
  `<table cellpadding="0" cellspacing="0" border="0" style="width:auto;${style}">\n${rows.join('\n')}\n</table>`;

/**
 * An empty style leaves out the whole attribute, so cell('', 'x') gives <td>x</td>. Text in
 * `attributes` is put directly after "<td" and must therefore begin with a space, as in '
 * width="4"'.
 */
const cell = (style: string, content: string, attributes = ''): string =>
  `<td${attributes}${style && ` style="${style}"`}>${content}</td>`;

/**
 * Cells are joined with nothing between them, so a cell that depends on a missing value leaves no
 * trace in the row.
 */
const row = (...cells: readonly string[]): string => `<tr>${cells.join('')}</tr>`;

/** A row for one value. Without the value, nothing is left of it. */
const line = (key: string, style: string, content = value(key)): string =>
  given(key, row(cell(style, content)));

/**
 * Has no condition around it, unlike `line`, because the form requires fullName. The caller's
 * style follows the colour and can override it.
 */
const name = (style: string): string => row(cell(`color:${INK};${style}`, value('fullName')));

const mail = (style = accent): string => link('mailto:{{ email }}', value('email'), style);
/**
 * One value serves as both the link target and the visible text. The key is a parameter so that
 * 'mobile' can share the code.
 */
const call = (key = 'phone', style = `color:${INK}`): string =>
  link(`tel:${value(key)}`, value(key), style);
const web = (key = 'website'): string => link(value(key), value(key), accent);

/**
 * A row with a single cell, so it suits tables of one column. Designs with more columns write the
 * notice themselves with a colspan.
 */
const notice = (above = 10): string => line('disclaimer', `padding-top:${above}px;${NOTICE}`);

/**
 * A style passed in replaces the default entirely. A caller that still wants the small size or the
 * muted colour has to repeat it.
 */
const address = (style = `font-size:12px;color:${MUTED}`): string => line('addressLine', style);

/** A value after another one, set apart from it. */
const next = (key: string, content = value(key)): string => given(key, ` &middot; ${content}`);

/**
 * Goes inside the content of a `line`, so that the label disappears along with its value.
 */
const label = (text: string): string => `<span style="color:${SECONDARY}">${text}: </span>`;

/**
 * The short accent rule is a table of its own, 56 by 2 pixels, because a cell in the main column
 * would take the column's width. Its size and colour are given both as styles and as attributes,
 * for mail programs that heed only one of them. The zero font size and line height keep the empty
 * cell from growing to the height of a text line.
 */
const classicColumn = table(
  `${ARIAL};color:${INK}`,
  name('font-size:16px;font-weight:bold'),
  line('jobTitle', `font-weight:bold;${accent}`),
  line('company', `padding-bottom:10px;color:${SECONDARY}`),
  row(
    cell(
      'padding:2px 0 8px',
      table(
        'font-size:0;line-height:0',
        row(
          cell(
            'width:56px;height:2px;background-color:{{ accentColor }}',
            '',
            ' width="56" height="2" bgcolor="{{ accentColor }}"',
          ),
        ),
      ),
    ),
  ),
  line('phone', '', label('Phone') + call()),
  line('mobile', '', label('Mobile') + call('mobile')),
  line('email', '', label('Email') + mail()),
  line('website', '', label('Web') + web()),
  address(`padding-top:6px;font-size:12px;color:${MUTED}`),
  notice(),
);

/**
 * The coloured bar is an empty cell with a width but no height: it stretches with the row. All
 * text therefore sits in one inner table beside it; as separate outer rows, the lines would each
 * need their own piece of bar.
 */
const accentRule = table(
  `${ARIAL};color:${INK}`,
  row(
    cell(
      'width:4px;background-color:{{ accentColor }};font-size:0;line-height:0',
      '',
      ' width="4" bgcolor="{{ accentColor }}"',
    ),
    cell(
      'padding-left:14px',
      table(
        `${ARIAL};color:${INK}`,
        name('font-size:16px;font-weight:bold'),
        line('jobTitle', `color:${SECONDARY}`),
        line('company', `padding-bottom:9px;font-weight:bold;${accent}`),
        line('phone', '', call()),
        line('email', '', mail()),
        line('website', '', web()),
        address(),
        notice(),
      ),
    ),
  ),
);

/**
 * The condition encloses the whole photo cell with its 16 pixel padding, so without a photo the
 * text starts at the left edge. A radius of 37 is half of 74 and makes the square a circle.
 */
const photoLeft = table(
  `${ARIAL};color:${INK}`,
  row(
    given(
      'photoUrl',
      cell(
        'padding-right:16px;vertical-align:top',
        '<img src="{{ photoUrl }}" alt="{{ fullName }}" width="74" height="74" style="display:block;width:74px;height:74px;border-radius:37px;object-fit:cover">',
      ),
    ),
    cell(
      'vertical-align:top',
      table(
        `${ARIAL};color:${INK}`,
        name('font-size:16px;font-weight:bold'),
        line('jobTitle', accent),
        line('company', `color:${SECONDARY}`),
        line('phone', '', call()),
        line('email', '', mail()),
        line('website', '', web()),
        notice(),
      ),
    ),
  ),
);

/**
 * Rounded corners have no effect on a table with collapsed borders, hence
 * border-collapse:separate. The dividing line belongs to the logo cell and goes when there is no
 * logo. The department is part of the company line, so it shows only together with a company. The
 * notice follows the inner table within the same cell, which lets its top border run below both
 * logo and text.
 */
const executiveCard = table(
  `${SERIF};color:${INK};border:1px solid ${HAIRLINE};border-radius:6px;border-collapse:separate;background-color:#ffffff`,
  row(
    cell(
      'padding:16px 20px',
      table(
        `${SERIF};color:${INK}`,
        row(
          given(
            'logoUrl',
            cell(
              `padding-right:18px;border-right:1px solid ${HAIRLINE}`,
              '<img src="{{ logoUrl }}" alt="{{ company }}" height="40" style="display:block;height:40px">',
            ),
          ),
          cell(
            'padding-left:18px',
            table(
              `${SERIF};color:${INK}`,
              name('font-size:17px;font-weight:bold;letter-spacing:0.2px'),
              line(
                'jobTitle',
                `font-size:12px;letter-spacing:1.2px;text-transform:uppercase;${accent}`,
              ),
              line('company', 'color:#334155', value('company') + next('department')),
              line('phone', 'font-size:12px', `T ${value('phone')}`),
              line('email', 'font-size:12px', mail()),
              line('website', 'font-size:12px', web()),
              address(`font-size:11px;color:${MUTED}`),
            ),
          ),
        ),
      ) +
        given(
          'disclaimer',
          `<div style="margin-top:12px;padding-top:12px;border-top:1px solid #f1f5f9;${NOTICE}">{{ disclaimer }}</div>`,
        ),
    ),
  ),
);

/**
 * The banner is a row that depends on the company as a whole, so no empty coloured strip remains
 * without one. Here the department hangs on the job title, and the phone number is plain text,
 * since `line` falls back to the bare value.
 */
const corporateBanner = table(
  `${ARIAL};color:${INK}`,
  given(
    'company',
    row(
      cell(
        'padding:9px 16px;background-color:{{ accentColor }};color:#ffffff;font-weight:bold;letter-spacing:0.6px',
        value('company'),
        ' bgcolor="{{ accentColor }}"',
      ),
    ),
  ),
  row(
    cell(
      'padding:14px 16px 0',
      table(
        `${ARIAL};color:${INK}`,
        name('font-size:16px;font-weight:bold'),
        line(
          'jobTitle',
          `padding-bottom:10px;color:${SECONDARY}`,
          value('jobTitle') + given('department', ', {{ department }}'),
        ),
        line('phone', ''),
        line('email', '', mail()),
        line('website', '', web()),
        address(),
        notice(),
      ),
    ),
  ),
);

/**
 * The spacer and the contact cell share one condition over several keys, so the dividing border
 * goes with them, while each line inside still checks its own key. The notice spans 3 columns:
 * name block, spacer and contacts.
 */
const modernSplit = table(
  `${HELVETICA};color:${INK}`,
  row(
    cell(
      'vertical-align:top',
      table(
        `${HELVETICA};color:${INK}`,
        name('font-size:17px;font-weight:600;letter-spacing:-0.2px'),
        line('jobTitle', `color:${QUIET}`),
        line('company', `font-weight:600;${accent}`),
      ),
    ),
    given(
      'email phone mobile website addressLine',
      cell('width:20px', '', ' width="20"') +
        cell(
          `padding-left:20px;border-left:1px solid ${HAIRLINE};vertical-align:top`,
          table(
            `${HELVETICA};color:${QUIET}`,
            line('email', '', mail(`color:${INK}`)),
            line('phone', ''),
            line('mobile', ''),
            line('website', '', web()),
            address(`padding-top:5px;color:${MUTED}`),
          ),
        ),
    ),
  ),
  given('disclaimer', row(cell(`padding-top:12px;${NOTICE}`, value('disclaimer'), ' colspan="3"'))),
);

/**
 * Flowing text without a table. Each dot comes from `next` together with its value, so a name with
 * only a company reads "Sara Example · Orvane". The line break sits inside the condition for the
 * contact values and leaves no blank line without them.
 */
const oneLine = `<div style="font-family:Arial,Helvetica,sans-serif;font-size:12px;line-height:1.6;color:${SECONDARY}">
<strong style="color:${INK}">{{ fullName }}</strong>${next('jobTitle')}${next('company')}
${given('email phone website', `<br>${given('email', mail())}${next('phone')}${next('website', web())}`)}
${given('disclaimer', `<div style="margin-top:8px;${NOTICE}">{{ disclaimer }}</div>`)}
</div>`;

const across = (style: string, content: string): string =>
  row(cell(style, content, ' colspan="2"'));

/**
 * Title and value are two cells under one condition. Rows that fill the full width have to use
 * `across`, whose colspan of 2 matches this pair.
 */
const entry = (key: string, title: string, content = value(key)): string =>
  given(key, row(cell(`padding-right:10px;color:${MUTED}`, title), cell('', content)));

/**
 * The company is nested in the job title row, giving "Head of Engineering @ Orvane", and appears
 * only when there is a job title.
 */
const technicalMono = table(
  `${MONO};color:#334155`,
  across(`font-size:14px;font-weight:bold;color:${INK}`, value('fullName')),
  given(
    'jobTitle',
    across(`padding-bottom:8px;${accent}`, `{{ jobTitle }}${given('company', ' @ {{ company }}')}`),
  ),
  entry('email', 'email', mail('color:#334155')),
  entry('phone', 'phone'),
  entry('website', 'web', web()),
  entry('github', 'github', web('github')),
  entry('linkedin', 'linkedin', web('linkedin')),
  given('disclaimer', across(`padding-top:10px;${NOTICE}`, value('disclaimer'))),
);

/**
 * The keys serve as design ids elsewhere: the form's default design ends in 'classic-column'.
 * Rename a key only together with the places that name it.
 */
export const SIGNATURE_BODIES = {
  'classic-column': classicColumn,
  'accent-rule': accentRule,
  'photo-left': photoLeft,
  'executive-card': executiveCard,
  'corporate-banner': corporateBanner,
  'modern-split': modernSplit,
  'one-line': oneLine,
  'technical-mono': technicalMono,
};
