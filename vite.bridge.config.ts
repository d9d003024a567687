import { defineConfig } from 'vite';

/** The bridge script: dist/bridge/bridge.js, put into the page by the host before the page's own scripts. */
export default defineConfig({
  publicDir: false,
  build: {
    outDir: 'dist/bridge',
    emptyOutDir: true,
    target: 'chrome120',
    lib: {
      entry: 'interface/bridge/main.ts',
      formats: ['iife'],
      name: 'lorewickBridge',
      fileName: () => 'bridge.js',
    },
  },
});
