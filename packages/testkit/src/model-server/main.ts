/**
 * Runs the scripted model services as a program:
 *
 *     node packages/testkit/src/model-server/main.ts --port 4711 --script my-script.ts --root ollama --log
 *
 * The script is a module whose default export is what `startModelServer` takes, or a JSON file of it. Without one,
 * every model says hello. `--log` prints each request as a JSON line when it has ended.
 */
import { resolve } from "node:path";
import { pathToFileURL } from "node:url";
import { parseArgs } from "node:util";
import { type ModelServerOptions, startModelServer } from "./model-server.ts";
import { quietSideRequests } from "./script.ts";

const { values } = parseArgs({
  options: {
    port: { type: "string", default: "0" },
    script: { type: "string" },
    root: { type: "string" },
    log: { type: "boolean", default: false },
  },
});

const server = await startModelServer({
  ...(await readScript(values.script)),
  port: Number(values.port),
  ...(values.root && { root: values.root as ModelServerOptions["root"] }),
  onEnd: (request) => {
    if (values.log) console.log(JSON.stringify(request));
    if (request.complaint) console.error(`${request.service}: ${request.complaint}`);
  },
});
console.log(JSON.stringify({ address: server.address }));

async function readScript(path: string | undefined): Promise<ModelServerOptions> {
  if (!path) return { rules: [...quietSideRequests, { reply: [{ text: "Hello!" }] }] };
  const { href } = pathToFileURL(resolve(path));
  const module = path.endsWith(".json")
    ? await import(href, { with: { type: "json" } })
    : await import(href);
  return module.default;
}
