declare const __PACKAGED__: boolean | undefined;

/** Set when the build is made for shipping (vite.host.config.ts). */
export const packaged = typeof __PACKAGED__ === 'undefined' ? false : __PACKAGED__;

const sourceSwitch = (name: string): string | null => (packaged ? null : process.env[name] || null);

/** Environment variables for tests and development, which the packaged application ignores. */
export const switches = {
  headless: sourceSwitch('LOREWICK_HEADLESS') === '1',
  devtoolsPort: sourceSwitch('LOREWICK_DEVTOOLS_PORT'),
  standIn: sourceSwitch('LOREWICK_STAND_IN'),
  developmentUrl: sourceSwitch('LOREWICK_DEVELOPMENT_URL'),
};
