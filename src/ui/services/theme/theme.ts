import { Service, inject, signal } from '@angular/core';

import {
  DEFAULT_APPEARANCE,
  FONT_FAMILIES,
  FONT_SIZES,
  type FontFamily,
  type FontSize,
  THEME_MODES,
  type ThemeMode,
  type ThemeName,
  VALID_THEME_NAMES,
} from '#shared/appearance';
import { IPC, IPC_EVENTS } from '#shared/channels';
import { oneOf } from '#shared/one-of';

import { IpcClient } from '../ipc-client';
import { LatestRequest } from '../latest-request';
import { readStored, writeStored } from '../stored-value';
import { drawAppIcon } from './app-icon';
import { fontPixels, fontStacks } from './fonts';
import { palettes } from './palettes';

const looks = VALID_THEME_NAMES.flatMap((theme) =>
  THEME_MODES.map((mode) => ({ theme, mode, className: `qx-theme-${theme}-${mode}` })),
);

/** Every class that may name the theme. The body carries other classes too, which stay. */
const themeClasses = [
  ...looks.map(({ className }) => className),
  'qx-theme-dark',
  'qx-theme-light',
];

/** The settings arrive after the first frame: until then, the window shows the font it had last. */
const FONT_KEY = 'orvane:appearance:font';
/** Tells the other open windows of another theme or mode. */
const LOOK_KEY = 'orvane:appearance:look';

type Saved = Partial<Record<keyof typeof DEFAULT_APPEARANCE, unknown>>;

/** The look of this window: theme, light or dark mode, font and font size. */
@Service()
export class ThemeService {
  private readonly ipc = inject(IpcClient);
  /** The page has its theme before any program of it runs. */
  private readonly first = looks.find(({ className }) =>
    document.body.classList.contains(className),
  );
  private readonly look = {
    theme: signal<ThemeName>(this.first?.theme ?? DEFAULT_APPEARANCE.theme),
    themeMode: signal<ThemeMode>(this.first?.mode ?? DEFAULT_APPEARANCE.themeMode),
    font: signal<FontFamily>(DEFAULT_APPEARANCE.font),
    fontSize: signal<FontSize>(DEFAULT_APPEARANCE.fontSize),
  };
  private readonly changes = new LatestRequest();

  readonly theme = this.look.theme.asReadonly();
  readonly themeMode = this.look.themeMode.asReadonly();
  readonly font = this.look.font.asReadonly();
  readonly fontSize = this.look.fontSize.asReadonly();

  constructor() {
    this.applySavedFont(readStored(FONT_KEY));
    // Another window has changed it.
    addEventListener('storage', ({ key }) => {
      if (key === FONT_KEY) this.applySavedFont(readStored(FONT_KEY));
      if (key === LOOK_KEY) this.applySavedLook(readStored(LOOK_KEY));
    });
  }

  /** Shows the saved look and follows the system's light and dark mode. Never fails. */
  async init(): Promise<void> {
    this.ipc.on(IPC_EVENTS.themeOsSync, (mode) => {
      this.setMode(oneOf(mode, THEME_MODES, DEFAULT_APPEARANCE.themeMode)).catch(reportError);
    });
    const isUntouched = this.changes.begin();
    const settings: unknown = await this.ipc.invoke(IPC.settings.get).catch(() => undefined);
    this.applySavedFont(settings);
    // The user may have chosen another look meanwhile.
    if (isUntouched()) this.applySavedLook(settings);
  }

  async toggleMode(): Promise<void> {
    await this.setMode(this.themeMode() === 'dark' ? 'light' : 'dark');
  }

  /** Shows the theme at once, then saves it; rejects when it can't be saved. */
  async setTheme(theme: ThemeName): Promise<void> {
    const themeMode = this.themeMode();
    this.applyLocal(theme, themeMode);
    await this.ipc.invoke(IPC.settings.update, { theme, themeMode });
  }

  /**
   * Shows the mode at once, then saves it; rejects when it can't be saved. The theme is not saved
   * with it: another window may have changed it since this one opened.
   */
  async setMode(themeMode: ThemeMode): Promise<void> {
    this.applyLocal(this.theme(), themeMode);
    await this.ipc.invoke(IPC.settings.update, { themeMode });
  }

  /** Shows a theme and mode that are already saved. */
  applyLocal(theme: ThemeName, mode: ThemeMode): void {
    this.look.theme.set(theme);
    this.look.themeMode.set(mode);
    const { body } = document;
    // Everything changes in one frame: no colour takes its time.
    body.classList.add('qx-still');
    body.classList.remove(...themeClasses);
    body.classList.add(`qx-theme-${theme}-${mode}`);
    body.getBoundingClientRect();
    body.classList.remove('qx-still');
    writeToAddress(`?theme=${theme}&mode=${mode}`);
    writeStored(LOOK_KEY, { theme, themeMode: mode });
    this.updateAppIcon(theme, mode).catch(reportError);
    // The title bar keeps its colours when it can't follow.
    this.ipc.invoke(IPC.window.updateChrome, { mode }).catch(() => undefined);
  }

  /** Shows a font and size that are already saved. */
  applyFont(font: FontFamily, size: FontSize): void {
    this.look.font.set(font);
    this.look.fontSize.set(size);
    document.documentElement.style.setProperty('--qx-font-sans', fontStacks[font]);
    document.documentElement.style.fontSize = `${fontPixels[size]}px`;
    writeStored(FONT_KEY, { font, fontSize: size });
  }

  private applySavedLook(settings: unknown): void {
    const saved: Saved = Object(settings);
    this.applyLocal(
      oneOf(saved.theme, VALID_THEME_NAMES, DEFAULT_APPEARANCE.theme),
      oneOf(saved.themeMode, THEME_MODES, DEFAULT_APPEARANCE.themeMode),
    );
  }

  private applySavedFont(settings: unknown): void {
    const saved: Saved = Object(settings);
    this.applyFont(
      oneOf(saved.font, FONT_FAMILIES, DEFAULT_APPEARANCE.font),
      oneOf(saved.fontSize, FONT_SIZES, DEFAULT_APPEARANCE.fontSize),
    );
  }

  /** Gives the windows an icon in the theme's colours. Only the latest look's icon is sent. */
  private async updateAppIcon(theme: ThemeName, mode: ThemeMode): Promise<void> {
    const isLatest = this.changes.begin();
    const dataUrl = await drawAppIcon(palettes[theme][mode].icon);
    if (!isLatest()) return;
    // The windows keep their icon when it can't be changed.
    await this.ipc.invoke(IPC.window.updateIcon, { dataUrl }).catch(() => undefined);
  }
}

/** A reload begins in the colours that the address names. Routes are put behind the page's base. */
function writeToAddress(query: string): void {
  document.querySelector('base')?.setAttribute('href', query);
  history.replaceState(history.state, '', query + location.hash);
}
