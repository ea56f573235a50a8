/**
 * Holds the colour data of the theme presets and the types that describe it. Each preset pairs a
 * dark and a light set, and colorSet builds each of them from a shared group of status colours and
 * the preset's own colours, filling in the rest. The finished list is plain data that other
 * modules look up by id and mode. Fixed colours, fonts and radius are single values that the
 * presets share.
 */
export const themePresetIds = ['default', 'field-glass', 'admiralty', 'fathom'] as const;
/**
 * A new id also needs an entry in themePresets. The compiler checks that an entry's id is listed
 * here, but not that each id has an entry; without one, isThemePreset accepts the name and
 * themePreset returns the first preset.
 */
export type ThemePresetId = (typeof themePresetIds)[number];
/**
 * These names are also the keys of the two sets in ThemePreset, which resolveTheme relies on when
 * it reads preset[mode].
 */
export type ThemeMode = 'dark' | 'light';

/** Colours that carry a meaning: sides, results, warnings. Each is the same in several presets. */
type StatusColors = {
  destructive: string;
  destructiveForeground: string;
  ct: string;
  t: string;
  good: string;
  bad: string;
  warning: string;
  c4: string;
  compare: string;
  pro: string;
  leetify: string;
  success: string;
};

/**
 * What a preset must write out for each mode. Nothing here has a default, so a forgotten colour is
 * a type error.
 */
type OwnColors = {
  background: string;
  foreground: string;
  card: string;
  popover: string;
  /**
   * Also becomes secondary in the finished set.
   */
  surface2: string;
  primary: string;
  primaryForeground: string;
  muted: string;
  mutedForeground: string;
  accent: string;
  border: string;
  input: string;
  scrollbarThumb: string;
  you: string;
  /**
   * The dark set's value is used on a light board too: themePalette takes it there in place of the
   * paler `you`.
   */
  youStrong: string;
};

/** Follow another colour unless a preset sets them. */
type DerivedColors = { wordmarkAccent: string; accentForeground: string; titleBarSymbol: string };

/** Every colour of one mode, as hex text. */
export type ColorSet = StatusColors &
  OwnColors &
  DerivedColors & {
    /**
     * This field and those after it are filled in by colorSet. Its parameter types leave them out,
     * so a preset that names one in its literal doesn't compile.
     */
    cardForeground: string;
    popoverForeground: string;
    secondary: string;
    secondaryForeground: string;
    ring: string;
    /**
     * Goes to the window's title bar through resolveTheme, together with titleBarSymbol, and not
     * into the style sheet.
     */
    titleBarBg: string;
  };

/**
 * Hex text like the other colours, because both the palette and the style sheet pass these through
 * the hex converters.
 */
export type FixedColors = { boardBg: string; fightCard: string; fightCardHover: string; chartWell: string };
/**
 * Written by hand for each mode. In the presets below ringTop equals that mode's primary, so a
 * change of primary has to be repeated there to keep the two equal.
 */
export type LogoColors = { ringTop: string; ringBottom: string; disc: string; reticle: string };

export type ThemePreset = {
  id: ThemePresetId;
  /**
   * Read in light mode as well: themePalette takes the sides and the player's own colour from here
   * for both modes.
   */
  dark: ColorSet;
  light: ColorSet;
  /** The same in both modes: they lie under or over a recording. */
  fixed: FixedColors;
  /**
   * Either stack may be left out. resolveTheme spreads this over its own defaults, so a preset
   * with only `sans` keeps the default `mono`.
   */
  fonts?: { sans?: string; mono?: string };
  /**
   * A CSS length, written into the style sheet unchanged.
   */
  radius: string;
  logo?: { dark: LogoColors; light: LogoColors };
};

/**
 * Joins shared and own colours into a full set. Only the three derived colours can be overridden
 * by a preset; the other filled-in ones follow foreground, surface2, primary or background.
 */
function colorSet(status: StatusColors, own: OwnColors & Partial<DerivedColors>): ColorSet {
  const { background, foreground, surface2, primary } = own;
  // The derived values must come before the spreads, since a later key wins. In admiralty's dark
  // set wordmarkAccent starts as the primary #d5e0e9 and is then replaced by its own #ebbefa,
  // while ring stays #d5e0e9. A key passed as undefined would also replace its default, so leave
  // it out instead.
  return {
    cardForeground: foreground,
    popoverForeground: foreground,
    secondary: surface2,
    secondaryForeground: foreground,
    wordmarkAccent: primary,
    accentForeground: foreground,
    ring: primary,
    titleBarBg: background,
    titleBarSymbol: foreground,
    ...status,
    ...own,
  };
}

/**
 * Used by the default preset alone, so a change here leaves the other presets as they are.
 */
const vividDark: StatusColors = {
  destructive: '#ef4343',
  destructiveForeground: '#ffffff',
  ct: '#7db8f7',
  t: '#f2c14e',
  good: '#0d9488',
  bad: '#e11d48',
  warning: '#f59e0b',
  c4: '#ef4444',
  compare: '#e24bb8',
  pro: '#fbbf24',
  leetify: '#6366f1',
  success: '#00ff88',
};

/**
 * The sides are darker than in vividDark, as ct goes from #7db8f7 to #2563ab, because in light
 * mode these serve as inks for words. The colours good and bad are the same in both modes.
 */
const vividLight: StatusColors = {
  destructive: '#dc2626',
  destructiveForeground: '#ffffff',
  ct: '#2563ab',
  t: '#b7791f',
  good: '#0d9488',
  bad: '#e11d48',
  warning: '#b45309',
  c4: '#dc2626',
  compare: '#a21caf',
  pro: '#b45309',
  leetify: '#4f46e5',
  success: '#16a34a',
};

/**
 * Shared by field-glass, admiralty and fathom, so one edit changes the dark mode of all three.
 * Here success has the same value as good, unlike in the vivid sets.
 */
const calmDark: StatusColors = {
  destructive: '#e5484d',
  destructiveForeground: '#ffffff',
  ct: '#82a7eb',
  t: '#f1bf55',
  good: '#2c9a52',
  bad: '#f24e76',
  warning: '#ec923f',
  c4: '#fc492b',
  compare: '#e458b5',
  pro: '#e6b285',
  leetify: '#6366f1',
  success: '#2c9a52',
};

/**
 * The light partner of calmDark, shared by the same three presets. A change to good needs the same
 * change to success if they are to stay equal.
 */
const calmLight: StatusColors = {
  destructive: '#cc2d32',
  destructiveForeground: '#ffffff',
  ct: '#2f5ba1',
  t: '#96610a',
  good: '#367b30',
  bad: '#d5305a',
  warning: '#ad5c15',
  c4: '#d2291f',
  compare: '#ad2b96',
  pro: '#845424',
  leetify: '#4f46e5',
  success: '#367b30',
};

/**
 * The presets hold this very object, not copies, so changing a field at run time would change it
 * for all of them. The tests expect this exact boardBg.
 */
const fixed: FixedColors = {
  boardBg: '#0b0e13',
  fightCard: '#0b0b0d',
  fightCardHover: '#16161a',
  chartWell: '#141418',
};
const radius = '0.5rem';
/**
 * The font names carry double quotes, which go into the style text as they are.
 */
const fonts = {
  sans: '"IBM Plex Sans Variable", "Segoe UI", system-ui, sans-serif',
  mono: '"IBM Plex Mono", "Cascadia Mono", "Consolas", ui-monospace, monospace',
};

/**
 * The order matters: themePreset falls back to the first entry for an unknown id, so `default` has
 * to stay first. The preset used when no id is given is chosen by name in theme.ts instead.
 */
export const themePresets: readonly ThemePreset[] = [
  {
    id: 'default',
    dark: colorSet(vividDark, {
      background: '#131316',
      foreground: '#e2e3e5',
      card: '#19191c',
      popover: '#232326',
      surface2: '#28282c',
      primary: '#bcaef9',
      primaryForeground: '#120f1e',
      muted: '#202023',
      mutedForeground: '#a9a9ad',
      accent: '#313136',
      border: '#2c2c31',
      input: '#6f6f75',
      scrollbarThumb: '#4c4c52',
      you: '#d9c6ff',
      youStrong: '#703dc6',
      accentForeground: '#eeeef0',
      titleBarSymbol: '#bdbdc1',
    }),
    light: colorSet(vividLight, {
      background: '#ededf1',
      foreground: '#1d1d24',
      card: '#fafafc',
      popover: '#ffffff',
      surface2: '#e6e6ea',
      primary: '#573bab',
      primaryForeground: '#ffffff',
      muted: '#eaeaee',
      mutedForeground: '#56565c',
      accent: '#dbdce2',
      border: '#d3d3d8',
      input: '#7f8085',
      scrollbarThumb: '#aaaab0',
      you: '#7a3fd0',
      youStrong: '#5925a7',
    }),
    logo: {
      dark: { ringTop: '#bcaef9', ringBottom: '#534e6b', disc: '#060607', reticle: '#e2e3e5' },
      light: { ringTop: '#573bab', ringBottom: '#35226d', disc: '#18181e', reticle: '#ffffff' },
    },
    fixed,
    fonts,
    radius,
  },
  {
    id: 'field-glass',
    dark: colorSet(calmDark, {
      background: '#14140f',
      foreground: '#e3e3df',
      card: '#1a1b15',
      popover: '#23241e',
      surface2: '#292a23',
      primary: '#bece7e',
      primaryForeground: '#151808',
      muted: '#21211b',
      mutedForeground: '#a9aaa2',
      accent: '#32332b',
      border: '#2d2e27',
      input: '#707168',
      scrollbarThumb: '#4d4e45',
      you: '#e3f38f',
      youStrong: '#4f6015',
      accentForeground: '#eeefec',
      titleBarSymbol: '#bebeb7',
    }),
    light: colorSet(calmLight, {
      background: '#eeefe1',
      foreground: '#1e1f16',
      card: '#fafbf4',
      popover: '#ffffff',
      surface2: '#e6e8d6',
      primary: '#465321',
      primaryForeground: '#ffffff',
      muted: '#eaecdd',
      mutedForeground: '#57584e',
      accent: '#dcdfc5',
      border: '#d4d6bf',
      input: '#808178',
      scrollbarThumb: '#abad96',
      you: '#566e14',
      youStrong: '#3e4f0e',
    }),
    logo: {
      dark: { ringTop: '#bece7e', ringBottom: '#545a3a', disc: '#060604', reticle: '#e3e3df' },
      light: { ringTop: '#465321', ringBottom: '#2a3211', disc: '#191912', reticle: '#ffffff' },
    },
    fixed,
    fonts,
    radius,
  },
  {
    id: 'admiralty',
    dark: colorSet(calmDark, {
      background: '#13181d',
      foreground: '#dfe3e8',
      card: '#191e24',
      popover: '#22282f',
      surface2: '#272e35',
      primary: '#d5e0e9',
      primaryForeground: '#111b28',
      muted: '#1f252c',
      mutedForeground: '#a2aab3',
      accent: '#2e3741',
      border: '#2b323a',
      input: '#68717c',
      scrollbarThumb: '#464e58',
      you: '#ebbefa',
      youStrong: '#803197',
      wordmarkAccent: '#ebbefa',
      accentForeground: '#eceff2',
      titleBarSymbol: '#b7bec7',
    }),
    light: colorSet(calmLight, {
      background: '#ebeef2',
      foreground: '#161f28',
      card: '#f8fafc',
      popover: '#ffffff',
      surface2: '#e2e7ec',
      primary: '#1a2e49',
      primaryForeground: '#ffffff',
      muted: '#e7ebf0',
      mutedForeground: '#4e5862',
      accent: '#d6dde5',
      border: '#ced4db',
      input: '#79818b',
      scrollbarThumb: '#a5abb2',
      you: '#923ab0',
      youStrong: '#6e2488',
      wordmarkAccent: '#6e2488',
    }),
    logo: {
      dark: { ringTop: '#d5e0e9', ringBottom: '#5c646b', disc: '#06080b', reticle: '#dfe3e8' },
      light: { ringTop: '#1a2e49', ringBottom: '#0d1a2c', disc: '#121921', reticle: '#ffffff' },
    },
    fixed,
    fonts,
    radius,
  },
  {
    id: 'fathom',
    dark: colorSet(calmDark, {
      background: '#0c121b',
      foreground: '#dee3eb',
      card: '#121821',
      popover: '#1a222c',
      surface2: '#1f2733',
      primary: '#7bd3cf',
      primaryForeground: '#031a1e',
      muted: '#171f29',
      mutedForeground: '#a0aab9',
      accent: '#263040',
      border: '#232b38',
      input: '#657182',
      scrollbarThumb: '#434e5d',
      you: '#8ef7eb',
      youStrong: '#036b6c',
      accentForeground: '#ebeff4',
      titleBarSymbol: '#b5bfcc',
    }),
    light: colorSet(calmLight, {
      background: '#e9eef6',
      foreground: '#141f2e',
      card: '#f8fafe',
      popover: '#ffffff',
      surface2: '#e0e7f0',
      primary: '#0b5e65',
      primaryForeground: '#ffffff',
      muted: '#e5ebf3',
      mutedForeground: '#4c5868',
      accent: '#d3ddeb',
      border: '#ccd4e0',
      input: '#768191',
      scrollbarThumb: '#a3acb8',
      you: '#037c7b',
      youStrong: '#02595a',
    }),
    logo: {
      dark: { ringTop: '#7bd3cf', ringBottom: '#375b60', disc: '#03050a', reticle: '#dee3eb' },
      light: { ringTop: '#0b5e65', ringBottom: '#043a3e', disc: '#101927', reticle: '#ffffff' },
    },
    fixed,
    fonts,
    radius,
  },
];
