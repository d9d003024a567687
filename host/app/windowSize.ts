export const windowSize = { width: 1440, height: 940, minWidth: 1120, minHeight: 720, background: '#07080d' };
