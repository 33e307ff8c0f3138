/**
 * Starts the whole system to look around in, with data in it and a model that answers:
 *
 *     npm run stand              the UI's build
 *     npm run stand -- --watch   the UI's sources; each change shows at once
 *     npm run stand -- --desktop the desktop app's windows with its own backend, in a browser
 *     npm run stand -- --empty   nobody has set it up
 *     npm run stand -- --sessions 2000     so many conversations more
 */
import { parseArgs } from "node:util";
import { watchedPages } from "./pages.ts";
import { ADMIN, SETUP_TOKEN, startStand } from "./stand.ts";

const { values } = parseArgs({
  options: {
    watch: { type: "boolean", default: false },
    desktop: { type: "boolean", default: false },
    empty: { type: "boolean", default: false },
    sessions: { type: "string" },
    port: { type: "string" },
  },
});

const stand = await startStand({
  past: values.empty ? "new" : "full",
  sessions: Number(values.sessions ?? 0),
  desktop: values.desktop,
  port: Number(values.port ?? 0),
  ...(values.watch && { pages: watchedPages }),
});
// Slow enough to watch.
if (stand.studio) {
  stand.studio.painter.stepMs = 250;
  stand.studio.soundMs = 6000;
}
const how = values.desktop
  ? "."
  : values.empty
    ? ` and set it up with the token “${SETUP_TOKEN}”.`
    : ` and sign in as “${ADMIN.username}” with the password “${ADMIN.password}”.`;
console.log(`Open ${stand.origin}${how}`);

for (const signal of ["SIGINT", "SIGTERM"] as const) {
  process.once(signal, async () => {
    await stand.close();
    process.exit(0);
  });
}
