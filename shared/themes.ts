/** The colour themes, in the order of the theme list. Their colours are in interface/ui/theme/themes.css. */
const catalogue = [
  { value: 'system', label: 'System', description: 'Match your OS appearance' },
  { value: 'dark', label: 'Midnight', description: 'Deep violet dark mode' },
  { value: 'light', label: 'Daylight', description: 'Bright paper-like workspace' },
  { value: 'atlantic', label: 'Atlantic', description: 'Ink navy, warm paper, and restrained blue accents' },
  { value: 'aegean', label: 'Aegean', description: 'Deep sea blue, limestone text, and soft cyan accents' },
  {
    value: 'goldleaf',
    label: 'Ravudedu',
    description: 'Charcoal workspace with golden accents',
    unlockable: true,
  },
  {
    value: 'midnightWriter',
    label: 'Midnight Writer',
    description: 'Premium blue-violet night workspace for late-night authors',
    unlockable: true,
  },
  {
    value: 'ancientManuscript',
    label: 'Ancient Manuscript',
    description: 'Candlelit walnut tones with illuminated gold accents',
    unlockable: true,
  },
  {
    value: 'coffeeLover',
    label: 'Coffee Lover',
    description: 'Rich espresso browns with caramel highlights',
    unlockable: true,
  },
  {
    value: 'deepSpace',
    label: 'Deep Space',
    description: 'Midnight navy with luminous violet accents',
    unlockable: true,
  },
  {
    value: 'vintageTypewriter',
    label: 'Vintage Typewriter',
    description: 'Clean warm paper with bronze accents',
    unlockable: true,
  },
  {
    value: 'modernTypewriter',
    label: 'Modern Typewriter',
    description: 'Crisp light workspace with ink-black accents',
    unlockable: true,
  },
  {
    value: 'nordLight',
    label: 'Nord Snow',
    description: 'Soft arctic daylight with frost-blue accents',
    unlockable: true,
  },
  {
    value: 'nordDark',
    label: 'Nord Polar',
    description: 'Cool polar night with arctic frost highlights',
    unlockable: true,
  },
  {
    value: 'catppuccin',
    label: 'Catppuccin',
    description: 'Pastel mocha tones with soft lavender accents',
    unlockable: true,
  },
  {
    value: 'dracula',
    label: 'Dracula',
    description: 'Gothic purple night with vivid magenta highlights',
    unlockable: true,
  },
  {
    value: 'tokyoNight',
    label: 'Tokyo Night',
    description: 'Cyberpunk midnight with neon blue glow',
    unlockable: true,
  },
  {
    value: 'gruvbox',
    label: 'Gruvbox',
    description: 'Retro warm dark with golden ochre accents',
    unlockable: true,
  },
  {
    value: 'wendimoorLight',
    label: 'Wendimoor Light',
    description: 'Warm paper and bronze accents',
    community: true,
  },
  {
    value: 'wendimoorDark',
    label: 'Wendimoor Dark',
    description: 'Warm walnut and amber highlights',
    community: true,
  },
] as const;

export type AppThemeMode = (typeof catalogue)[number]['value'];

export interface ThemeOption {
  value: AppThemeMode;
  label: string;
  description: string;
  /** The author unlocks the theme by writing. */
  unlockable?: true;
  /** Contributed by the community. Listed in a group of its own. */
  community?: true;
}

export const themeOptions: readonly ThemeOption[] = catalogue;

export const DEFAULT_THEME: AppThemeMode = 'dark';

export const isAppThemeMode = (value: unknown): value is AppThemeMode =>
  themeOptions.some((option) => option.value === value);

/** Themes with a light background. "system" isn't one of them, because it follows the operating system. */
export const LIGHT_APPEARANCE_THEMES: readonly AppThemeMode[] = [
  'light',
  'vintageTypewriter',
  'modernTypewriter',
  'nordLight',
  'wendimoorLight',
];
