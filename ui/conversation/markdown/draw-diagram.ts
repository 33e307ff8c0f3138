import mermaid from "mermaid";

export type Drawing = { readonly svg: string } | { readonly error: string };
export type DiagramTheme = "light" | "dark";

/** Every diagram is drawn once for each theme, however often it is shown. */
const drawings = new Map<string, Promise<Drawing>>();
let lastDrawing: Promise<unknown> = Promise.resolve();
let drawn = 0;

export function drawDiagram(source: string, theme: DiagramTheme): Promise<Drawing> {
  const key = `${theme}\0${source}`;
  const known = drawings.get(key);
  if (known) return known;
  // One after another: the renderer is set up for the whole page, not for one drawing.
  const drawing = lastDrawing.then(() => draw(source, theme));
  lastDrawing = drawing;
  drawings.set(key, drawing);
  return drawing;
}

async function draw(source: string, theme: DiagramTheme): Promise<Drawing> {
  try {
    mermaid.initialize({
      startOnLoad: false,
      securityLevel: "strict",
      suppressErrorRendering: true,
      theme: theme === "dark" ? "dark" : "neutral",
      fontFamily: "var(--vm-font-ui)",
    });
    const { svg } = await mermaid.render(`vm-mermaid-${++drawn}`, source);
    return { svg };
  } catch (error) {
    return { error: error instanceof Error ? error.message : String(error) };
  }
}
