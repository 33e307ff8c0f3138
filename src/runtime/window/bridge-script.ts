import { join } from "node:path";
import { build } from "esbuild";
import type { PageConfig } from "../../bridge/page-config.ts";

/** Makes the script that runs before each page of a window, with what that page should know. */
export async function bridgeScript(): Promise<(config: PageConfig) => string> {
  const { outputFiles } = await build({
    entryPoints: [join(import.meta.dirname, "../../bridge/main.ts")],
    bundle: true,
    write: false,
    format: "iife",
    target: "es2024",
    logLevel: "silent",
  });
  const code = outputFiles[0]?.text ?? "";
  return (config) => `{ const pageConfig = ${JSON.stringify(config)}; ${code} }`;
}
