import { fileURLToPath } from 'node:url'
import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'
import packageJson from './package.json' with { type: 'json' }

process.env.ORBEL_BUILD_VERSION = packageJson.version

export default defineConfig({
  plugins: [react()],
  resolve: {
    alias: {
      // The markdown language brings the modes for HTML, CSS and scripts along, a third of the editor.
      '@codemirror/lang-html': fileURLToPath(
        new URL('./src/notes/editor/plain-html.ts', import.meta.url),
      ),
      '@': fileURLToPath(new URL('./src', import.meta.url)),
    },
  },
  envPrefix: 'ORBEL_BUILD_',
  build: { target: 'es2022', chunkSizeWarningLimit: 1200 },
})
