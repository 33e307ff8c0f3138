/*
 * Checks how Claude Code's plugins are found, switched and read, and which hooks they bring,
 * through a scanned home instead of a real disk. `start` builds the scan from installations, files
 * and Claude Code's switches; the tests then ask the home for its plugins and pass them to
 * `pluginHooks`. Windows paths make sure that the separator comes from the scan and not from the
 * machine that runs the tests.
 */
import type { HomeScan } from "@velmora/protocol/device-request";
import { expect, test } from "vitest";
import { scannedHome } from "../scanned-home.ts";
import { pluginHooks } from "./plugin-hooks.ts";

const HOME = "C:\\Ada";
const hook = (command: string) => ({ Stop: [{ hooks: [{ type: "command", command }] }] });
/**
 * The placeholder as plain text, which `pluginHooks` has to replace with the plugin's folder.
 */
const root = "$" + "{CLAUDE_PLUGIN_ROOT}";

/** A home folder on a Windows computer, with the installations and files of Claude Code's plugins. */
function start(
  plugins: Readonly<Record<string, readonly object[]>>,
  files: Readonly<Record<string, unknown>> = {},
  enabledPlugins: Readonly<Record<string, boolean>> = {},
) {
  const texts = Object.entries(files).map(([path, value]) => [path, JSON.stringify(value)]);
  const scan: HomeScan = {
    home: HOME,
    sep: "\\",
    dirs: {},
    files: {
      [`${HOME}\\.claude\\plugins\\installed_plugins.json`]: JSON.stringify({
        version: 2,
        plugins,
      }),
      ...Object.fromEntries(texts),
    },
    real: {},
    settings: { permissions: { allow: [], ask: [], deny: [] }, enabledPlugins },
  };
  // The device gives nothing, so the scan's own files must be enough.
  return scannedHome(scan, { sameMachine: true, device: null, read: async () => null });
}

test("a plugin is on unless somebody switched it off, and our own switch counts first", async () => {
  const at = (installPath: string) => [{ installPath }];
  const ids = ["new@m", "off@m", "on-again@m", "off-here@m"];
  // `none@m` has no installation at all, so it must be missing from the result.
  const home = start(
    Object.fromEntries([...ids.map((id) => [id, at(id)]), ["none@m", []]]),
    {},
    {
      "off@m": false,
      "on-again@m": false,
    },
  );
  const plugins = await home.plugins({ "on-again@m": true, "off-here@m": false });
  // Without manifests the names come from the ids, and the list is sorted by them. `on-again` is
  // off in Claude Code's settings and on in ours, and ours wins.
  expect(plugins.map(({ name, enabled }) => [name, enabled])).toEqual([
    ["new", true],
    ["off", false],
    ["off-here", false],
    ["on-again", true],
  ]);
});

test("a plugin’s manifest names its folders and hooks; one that can’t be used counts as empty", async () => {
  const manifest = (name: string) => `C:\\p\\${name}\\.claude-plugin\\plugin.json`;
  // The project's installation comes first, so the test would read `C:\other` if the user's
  // weren't preferred.
  const installed = (name: string) => [
    { scope: "project", installPath: "C:\\other" },
    { scope: "user", installPath: `C:\\p\\${name}`, version: "1" },
  ];
  // The folder of `c@m` has a quote in its name, which would break the JSON text if the root were
  // filled in unescaped.
  const home = start(
    { "a@m": installed("a"), "b@m": installed("b"), "c@m": installed('c"'), "d@m": installed("d") },
    {
      [manifest("a")]: {
        ...{ name: "Kit", version: "2", skills: ["./one", "two"] },
        hooks: ["my.json", "./more.json", hook("inline")],
      },
      "C:\\p\\a\\my.json": hook("without its wrapper"),
      "C:\\p\\a\\more.json": { hooks: hook("from a second file") },
      [manifest("b")]: { name: 3, skills: "one" },
      "C:\\p\\b\\hooks\\hooks.json": { hooks: hook("b") },
      [manifest('c"')]: { hooks: { hooks: hook(`${root}\\run`) } },
      [manifest("d")]: { hooks: hook("d") },
    },
  );
  const plugins = await home.plugins({});
  // Sorted by name the order is b, c, d, Kit, so `a@m` comes last under its manifest's name.
  const [b, , , kit] = plugins;
  // The number as a name spoils the whole manifest, so its `skills` don't count either: the
  // default folder and the installed version remain.
  expect(b).toMatchObject({ name: "b", version: "1", dirs: { skills: ["C:\\p\\b\\skills"] } });
  expect(kit).toMatchObject({
    id: "a@m",
    name: "Kit",
    version: "2",
    dirs: { skills: ["C:\\p\\a\\one", "C:\\p\\a\\two"], commands: ["C:\\p\\a\\commands"] },
  });
  // b falls back to `hooks/hooks.json`, c has its root filled in, and d's inline hooks work
  // without a wrapper. Of Kit's three, `my.json` is missing because a file needs the wrapper.
  const hooks = [
    ...[hook("b"), hook('C:\\p\\c"\\run'), hook("d")],
    ...[hook("from a second file"), hook("inline")],
  ];
  expect(await pluginHooks(plugins, home.fs)).toEqual(hooks);
  const disabled = plugins.map((plugin) => ({ ...plugin, enabled: false }));
  expect(await pluginHooks(disabled, home.fs)).toEqual([]);
});
