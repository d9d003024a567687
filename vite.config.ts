import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';

/** The interface: dist/interface, served to the window under its constant origin. */
export default defineConfig({
  root: 'interface',
  plugins: [react()],
  build: { outDir: '../dist/interface', emptyOutDir: true, target: 'chrome120', chunkSizeWarningLimit: 2000 },
});
