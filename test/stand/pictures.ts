/**
 * Takes pictures of the named screens, in both themes, wide and narrow:
 *
 *     npm run pictures -- home sign-in        (without a name: all)
 *     npm run pictures -- /settings/general   (any address of the app)
 *
 * They are in the folder that it prints. `--out FOLDER` chooses another,
 * `--desktop` shows windows of the desktop app.
 */
import { mkdirSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { parseArgs } from "node:util";
import { APP } from "@velmora/protocol/app";
import { startBrowser } from "./browser.ts";
import { type Screen, screens } from "./screens.ts";
import { settled } from "./settled.ts";
import { startStand } from "./stand.ts";

const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: {
    desktop: { type: "boolean", default: false },
    out: { type: "string", default: join(tmpdir(), `velmora-pictures-${process.pid}`) },
  },
});
const names = positionals.length > 0 ? positionals : Object.keys(screens);
const chosen = names.map((name): [string, Screen] => {
  const screen = name.startsWith("/") ? { route: name } : screens[name];
  if (!screen) throw new Error(`No screen ${name}. There are ${Object.keys(screens).join(", ")}.`);
  return [name.replaceAll("/", "-").replace(/^-/, ""), screen];
});

const sizes = { wide: { width: 1280, height: 800 }, narrow: { width: 390, height: 800 } };

const [stand, browser] = await Promise.all([
  startStand({ desktop: values.desktop }),
  startBrowser(),
]);
mkdirSync(values.out, { recursive: true });
let problems = 0;
for (const [name, screen] of chosen) {
  for (const colorScheme of ["light", "dark"] as const) {
    for (const [size, viewport] of Object.entries(sizes)) {
      const file = join(values.out, `${name}-${size}-${colorScheme}.png`);
      const context = await browser.newContext({ viewport, colorScheme, reducedMotion: "reduce" });
      context.setDefaultTimeout(15_000);
      if (!screen.signedOut) {
        const cookie = { name: APP.cookie, value: stand.signIn(), url: stand.origin };
        await context.addCookies([cookie]);
      }
      const page = await context.newPage();
      page.on("pageerror", (error) => console.error(`${name}: ${error.message}`));
      page.on("console", (message) => {
        if (message.type() === "error") console.error(`${name}: ${message.text()}`);
      });
      try {
        await page.goto(`${stand.origin}/#${screen.route ?? "/"}`);
        await settled(page);
        await screen.steps?.(page);
        await settled(page);
      } catch (error) {
        problems++;
        console.error(`${name} (${size}, ${colorScheme}): ${(error as Error).message}`);
      }
      // Also of what went wrong, which tells more than the error does.
      await page.screenshot({ path: file });
      await context.close();
    }
  }
}
console.log(`The pictures are in ${values.out}`);
await browser.close();
await stand.close();
process.exit(problems > 0 ? 1 : 0);
