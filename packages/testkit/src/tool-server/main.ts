/**
 * The scripted tools as a program that speaks over its standard streams:
 *
 *     node packages/testkit/src/tool-server/main.ts [old | ends]
 *
 * An `old` program knows only the first way to begin and answers nothing else; one that `ends` gives
 * up when it is asked in another way.
 */
import { StdioServerTransport, serveStdio } from "@modelcontextprotocol/server/stdio";
import { scriptedTools } from "./scripted-tools.ts";

const [kind] = process.argv.slice(2);

console.error(`Started with the key ${process.env.KEY}.`);
if (kind === "old" || kind === "ends") {
  const transport = new StdioServerTransport();
  await scriptedTools([], console.error).connect(transport);
  const { onmessage } = transport;
  let isBegun = false;
  transport.onmessage = (message) => {
    isBegun ||= "method" in message && message.method === "initialize";
    if (isBegun) onmessage?.(message);
    else if (kind === "ends") process.exit(1);
  };
} else {
  serveStdio(() => scriptedTools([], console.error));
}
