import type { ArtifactRenderMessage } from "../../client/sandbox-messages.ts";

let unmountComponent: (() => void) | undefined;

/** Draws an artifact in place of the last one. `onError` hears what goes wrong in it later. */
export async function drawArtifact(
  { artifactType, content, theme }: ArtifactRenderMessage,
  onError: (error: unknown) => void,
): Promise<void> {
  document.documentElement.dataset.theme = theme;
  switch (artifactType) {
    case "html":
      replaceDocument(content);
      return;
    case "react":
      await drawComponent(clearedRoot(), content, onError);
      return;
    case "svg":
      clearedRoot("center").innerHTML = content;
      return;
    case "mermaid": {
      const root = clearedRoot("center");
      const { drawDiagram } = await import("./draw-diagram.ts");
      root.innerHTML = await drawDiagram(content, theme);
      return;
    }
    case "markdown":
    case "code": {
      const root = clearedRoot("md");
      const { marked } = await import("marked");
      const markdown = artifactType === "code" ? fenced(content) : content;
      root.innerHTML = await marked.parse(markdown);
    }
  }
}

/** The artifact's markup, styles and scripts run as a page of their own. */
function replaceDocument(content: string): void {
  document.open();
  document.write(content);
  document.close();
}

function clearedRoot(className = ""): HTMLElement {
  unmountComponent?.();
  unmountComponent = undefined;
  const root = document.getElementById("root") ?? document.body;
  root.replaceChildren();
  root.className = className;
  return root;
}

async function drawComponent(
  root: HTMLElement,
  source: string,
  onError: (error: unknown) => void,
): Promise<void> {
  // The second makes styles for whatever utility classes turn up in the page.
  const [{ renderComponent }] = await Promise.all([
    import("./render-component.tsx"),
    import("@tailwindcss/browser"),
  ]);
  unmountComponent = renderComponent(source, root, onError);
}

/** The fence is longer than any within the code, which would end it. */
export function fenced(code: string): string {
  const longest = Math.max(2, ...Array.from(code.matchAll(/`+/g), ([run]) => run.length));
  const fence = "`".repeat(longest + 1);
  return `${fence}\n${code}\n${fence}`;
}
