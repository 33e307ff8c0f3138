/*
 * Lets the model open a web address or a workspace file in the browser pane. The input is tried as
 * an address first and only then looked up on disk through the workspace's runner. A file has to
 * lie below the root, and the answer names it relative to that root. The opening words come from
 * the protocol package, since the windows act on the answer's text and both sides must agree on
 * it.
 */
import { PREVIEW_IN_PANE, PREVIEW_OPENED, pageAddress } from "@velmora/protocol/preview";
import { z } from "zod";
import { messageOf } from "../message-of.ts";
import type { Workspace } from "../workspaces/workspace.ts";
import { type AgentTool, type ToolDescribeContext, textOutput } from "./agent-tool.ts";
import { defineTool } from "./define-tool.ts";
import { descriptionLines } from "./description-lines.ts";
import { modelText } from "./model-text.ts";

/** Opens a page beside the conversation. It only answers; people's windows read the answer. */
export function createPreviewTool({ runner, root }: Pick<Workspace, "runner" | "root">): AgentTool {
  // Finds a file as it is, and for a folder its index page. A failed lookup, of either, rejects
  // and is handled by the caller.
  async function findPage(path: string, signal: AbortSignal) {
    const found = await runner.call("fs.stat", { path }, { signal });
    if (found.type !== "dir") return found;
    // Trailing slashes of both kinds go first, so "site/" gives "site/index.html" without a double
    // slash.
    const index = `${found.path.replace(/[\\/]+$/, "")}/index.html`;
    return runner.call("fs.stat", { path: index }, { signal });
  }

  return defineTool({
    name: "Preview",
    description: describePreview,
    input: z.object({
      page: z
        .string()
        .describe("An .html file in the workspace, or an address such as http://localhost:5173."),
    }),
    compactExample: { page: "site/index.html" },
    readOnly: true,
    run: async (input, { signal }) => {
      // Tags are unescaped before the lookup, as the model may have copied the name from escaped
      // text.
      const page = modelText(input.page).trim();
      if (page === "") {
        return textOutput("Name a page: an .html file in the workspace, or an address.", true);
      }
      const address = pageAddress(page);
      if (address) return textOutput(`${PREVIEW_OPENED}${address}${PREVIEW_IN_PANE}.`);
      if (/^[a-z][a-z\d+.-]*:\/\//i.test(page)) {
        const reason = "isn't an address the browser pane opens: use http:// or https://.";
        return textOutput(`${page} ${reason}`, true);
      }

      // A rejection becomes its message, so a string here means failure and an object means that
      // something was found.
      const found = await findPage(page, signal).catch(messageOf);
      if (typeof found === "string") return textOutput(`Couldn't open ${page}: ${found}`, true);
      // Also catches a folder that is itself named index.html, since `findPage` looks one level
      // deep.
      if (found.type !== "file") return textOutput(`${page} is not a file.`, true);
      // Judges the path that the lookup returned, not the one the model wrote, so relative and
      // absolute names are treated alike.
      const path = insideRoot(found.path, root);
      if (path === null) {
        return textOutput(
          `${page} is outside the workspace (${root}); the browser pane shows the workspace's own files.`,
          true,
        );
      }
      return textOutput(
        `${PREVIEW_OPENED}${path}${PREVIEW_IN_PANE}, with the files beside it as they are on disk. After a change, call Preview again to reload it.`,
      );
    },
  });
}

/** The path from the root on, with slashes, or null for a path that doesn't lie below it. */
export function insideRoot(path: string, root: string): string | null {
  // Backslashes become slashes and trailing ones go, so both paths have the same form before they
  // are compared as text.
  const slashed = (text: string) => text.replaceAll("\\", "/").replace(/\/+$/, "");
  const whole = slashed(path);
  // The closing slash keeps "/workshop/a.html" from counting as below "/work". It also shuts out
  // the root itself, which doesn't end in one.
  const start = `${slashed(root)}/`;
  // A drive letter marks a Windows path, where case is ignored. Only the comparison is in lower
  // case; the result is cut from `whole` and keeps its spelling.
  const isWindows = /^[a-z]:\//i.test(start);
  const isInside = isWindows
    ? whole.toLowerCase().startsWith(start.toLowerCase())
    : whole.startsWith(start);
  return (isInside && whole.slice(start.length)) || null;
}

function describePreview({ tier }: ToolDescribeContext): string {
  if (tier === "compact") {
    return "Opens a web page in the browser pane beside the chat: an .html file in the workspace (its styles, scripts and images load from beside it, no bundling) or an address such as http://localhost:5173. Call it again after a change to reload.";
  }
  return descriptionLines(
    "Opens a web page in the browser pane beside the conversation, where the person sees it as a browser shows it.",
    "- page is an .html file in the workspace (relative to the root, or absolute; a folder opens its index.html), or an address such as http://localhost:5173: a dev server that you started, or a page on the web.",
    "- A workspace page loads the files beside it by their relative links (stylesheets, scripts, images, fonts, other pages) as they are on disk, and may load from the web. Build a site as separate files, as usual.",
    "- The pane shows what is saved: after a change, call Preview again and the page reloads in its tab.",
    "- Pages run without storage or cookies. Plain <script src> works, but ES modules (type=\"module\") and fetch() of the page's own files don't: serve a site that needs them with its dev server and open it by address.",
  );
}
