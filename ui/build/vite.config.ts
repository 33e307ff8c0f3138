import { resolve } from "node:path";
import tailwind from "@tailwindcss/vite";
import react from "@vitejs/plugin-react";
import { defineConfig, type Plugin } from "vite";
import { colorCss } from "./color-css.ts";

const ui = resolve(import.meta.dirname, "..");

const colorsMark = "/* The variables and classes of `color-tokens.ts` stand here in the build. */";

const colors: Plugin = {
  name: "velmora-colors",
  enforce: "pre",
  transform(code, id) {
    if (!id.split("?")[0]?.endsWith(".css")) return null;
    return code.includes(colorsMark) ? code.replace(colorsMark, colorCss) : null;
  },
};

export default defineConfig({
  root: ui,
  // The same build is served below any path, and from the desktop app's own addresses.
  base: "./",
  plugins: [colors, react(), tailwind()],
  build: {
    outDir: resolve(ui, "../dist/ui"),
    emptyOutDir: true,
    target: "es2023",
    // The content policy forbids to read `data:` addresses, and fonts are files in any case.
    assetsInlineLimit: 0,
    chunkSizeWarningLimit: 4000,
    rolldownOptions: {
      input: {
        main: resolve(ui, "index.html"),
        artifact: resolve(ui, "artifact-runtime/index.html"),
        visual: resolve(ui, "inline-visual.html"),
      },
      output: {
        entryFileNames: "assets/[name]-[hash].js",
        chunkFileNames: "assets/[name]-[hash].js",
        assetFileNames: "assets/[name]-[hash][extname]",
      },
    },
  },
});
