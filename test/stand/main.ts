/**
 * Starts the whole system to look around in, with data in it and a model that answers:
 *
 *     npm run stand              the UI's build
 *     npm run stand -- --watch   the UI's sources; each change shows at once
 *     npm run stand -- --empty   a server that nobody has set up
 *     npm run stand -- --sessions 2000     so many conversations more
 */
import { parseArgs } from "node:util";
import { watchedPages } from "./pages.ts";
import { ADMIN, SETUP_TOKEN, startStand } from "./stand.ts";

const { values } = parseArgs({
  options: {
    watch: { type: "boolean", default: false },
    empty: { type: "boolean", default: false },
    sessions: { type: "string" },
    port: { type: "string" },
  },
});

const stand = await startStand({
  empty: values.empty,
  sessions: Number(values.sessions ?? 0),
  ...(values.port && { port: Number(values.port) }),
  ...(values.watch && { pages: watchedPages() }),
});
console.log(
  values.empty
    ? `Set it up at ${stand.origin} with the setup token ${SETUP_TOKEN}.`
    : `Open ${stand.origin} and sign in as ${ADMIN.username} with the password “${ADMIN.password}”.`,
);

for (const signal of ["SIGINT", "SIGTERM"] as const) {
  process.once(signal, async () => {
    await stand.close();
    process.exit(0);
  });
}
