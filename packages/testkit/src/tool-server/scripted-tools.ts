/*
 * Builds tool servers whose tools each show one outcome: text, a picture, an error, a question to
 * the person, a page to open or a call that lasts until it is cancelled. `scriptedTools` makes a
 * new server on each call and leaves connecting it to the caller. `addOlderTools` then adds to
 * such a server, before it is connected, what the `sessions` kind of `ToolServer` offers besides.
 */
import {
  inputRequired,
  inputResponse,
  McpServer,
  UrlElicitationRequiredError,
} from "@modelcontextprotocol/server";
import { z } from "zod";

/** One red point. */
export const PICTURE =
  "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8DwHwAFBQIAX8jx0gAAAABJRU5ErkJggg==";

/**
 * Serves as the schema that is sent along with the question in `ask`.
 */
const Answer = z.object({ city: z.string() });

/**
 * A tool server with one tool for each thing that can come of a call.
 * @param more names of tools that do nothing, and say so at length
 */
export function scriptedTools(
  more: readonly string[] = [],
  log: (line: string) => void = () => {},
): McpServer {
  const server = new McpServer(
    { name: "scripted-tools", version: "1.0.0" },
    { capabilities: { tools: { listChanged: true } } },
  );
  // Keeps the literal type "text", which a widened string would lose.
  const text = (said: string) => ({ content: [{ type: "text" as const, text: said }] });

  server.registerTool(
    "say",
    {
      description: "Says it back.",
      inputSchema: z.object({ text: z.string() }),
      annotations: { readOnlyHint: true },
    },
    ({ text: said }) => text(said),
  );
  server.registerTool("picture", { description: "Shows a point." }, () => ({
    content: [{ type: "image", data: PICTURE, mimeType: "image/png" }],
  }));
  // The failure is a result with a flag, not a thrown error, so the client still gets the text.
  server.registerTool("fail", { description: "Fails." }, () => ({
    ...text("It broke."),
    isError: true,
  }));
  server.registerTool("ask", { description: "Asks the person for a city." }, ({ mcpReq }) => {
    // The call runs twice: the first time there is no response and it returns the question, then
    // the client calls again with the answer. The key "city" has to be the same in both places.
    const answer = inputResponse(mcpReq.inputResponses, "city");
    if (answer.kind === "missing") {
      const question = { message: "Which city?", requestedSchema: Answer };
      return inputRequired({ inputRequests: { city: inputRequired.elicit(question) } });
    }
    // A response can also come without content, for example when the person declines; that ends as
    // "No city."
    const content = answer.kind === "elicit" ? answer.content : undefined;
    return text(content ? `The city is ${content.city}.` : "No city.");
  });
  server.registerTool("open", { description: "Has the person open a page." }, ({ mcpReq }) => {
    const answer = inputResponse(mcpReq.inputResponses, "page");
    if (answer.kind === "missing") {
      const page = { message: "Agree there.", url: "https://example.org/agree" };
      return inputRequired({ inputRequests: { page: inputRequired.elicitUrl(page) } });
    }
    // Reports the person's action, as a page that was opened gives no content back.
    return text(answer.kind === "elicit" ? `It was ${answer.action}.` : "Nothing.");
  });
  server.registerTool("wait", { description: "Never ends." }, async ({ mcpReq: { signal } }) => {
    log("Waiting.");
    // Nothing but the abort resolves this, so the second log line is proof that the cancellation
    // arrived.
    await new Promise((resolve) => signal.addEventListener("abort", resolve));
    log("The call was cancelled.");
    return text("");
  });
  server.registerTool("environment", { description: "Tells the server’s own environment." }, () =>
    text(JSON.stringify(process.env)),
  );
  for (const name of more) {
    // Makes long descriptions on purpose: a name of 10 letters gives 7000 characters.
    server.registerTool(name, { description: name.repeat(700) }, () => text(""));
  }
  return server;
}

/** What only servers of the protocol's earlier revisions do. */
export function addOlderTools(server: McpServer): void {
  const text = (said: string) => ({ content: [{ type: "text" as const, text: said }] });
  // Belongs to this one server. `ToolServer` makes a server for each session, so each session has
  // to open the page anew.
  let isOpened = false;
  server.registerTool("agree", { description: "Works once a page was opened." }, () => {
    if (isOpened) return text("Agreed.");
    // Set before the throw, so the next call succeeds whether or not the page was really visited.
    isOpened = true;
    const page = { url: "https://example.org/terms", message: "Agree first.", elicitationId: "1" };
    throw new UrlElicitationRequiredError([{ mode: "url", ...page }]);
  });
  const task = server.registerTool("task", { description: "Runs as a task." }, () => text(""));
  // Set on the registered tool afterwards, so it has to happen before a client lists the tools.
  task.execution = { taskSupport: "required" };
}
