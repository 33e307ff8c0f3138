import { parseJson } from "../../loose-values.ts";
import { readLines } from "./line-reader.ts";

const WEB_PAGE = "The server answered with a web page instead of a reply — check the base URL";

/** One JSON value a line. A line that doesn't parse is left out. */
export async function* parseNDJSON(
  body: ReadableStream<Uint8Array>,
  signal?: AbortSignal,
): AsyncGenerator<unknown, void, undefined> {
  for await (const lines of readLines(body, signal)) {
    for (const line of lines) {
      const value = parseJson(line);
      if (value !== undefined) yield value;
      else if (line.trimStart().startsWith("<")) throw new Error(WEB_PAGE);
    }
  }
}
