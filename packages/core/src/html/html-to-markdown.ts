import { inWorker } from "../in-worker.ts";

const CONVERTING_MS = 20_000;

/** The readable content of a page: its main article if there is one, with absolute links. */
export async function htmlToMarkdown(html: string, pageUrl: string): Promise<string> {
  const program = new URL("./html-to-markdown-worker.ts", import.meta.url);
  const markdown = await inWorker(program, { html, pageUrl }, CONVERTING_MS);
  if (typeof markdown !== "string") throw new Error("The page takes too long to read.");
  return markdown;
}
