/*
 * Turns Mermaid source into SVG markup, configuring the shared library anew before each render so
 * that the theme passed in applies.
 */
import mermaid from "mermaid";
import type { SandboxTheme } from "../../client/sandbox-messages.ts";

export async function drawDiagram(source: string, theme: SandboxTheme): Promise<string> {
  mermaid.initialize({
    startOnLoad: false,
    securityLevel: "strict",
    suppressErrorRendering: true,
    theme: theme === "dark" ? "dark" : "neutral",
  });
  const { svg } = await mermaid.render(`m${Date.now()}`, source);
  return svg;
}
