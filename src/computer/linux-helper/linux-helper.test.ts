/*
 * Runs the real helper, with `xdotool`, against a trial X display and checks what an agent may do
 * there. `trial` sets up two zenity windows' worth of apps: Notes, which is started through its
 * desktop entry, and a vault that is never granted. The test then goes through screenshot,
 * clicking, typing and stopping in one sequence, where each step relies on the windows and grants
 * that the steps before it left.
 */
import { execFileSync, spawn } from "node:child_process";
import { mkdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { systemClock } from "@velmora/core/clock";
import { decode } from "@velmora/core/providers/images/image-raster";
import { trialFolder } from "@velmora/core/trial-folder";
import { hasTrialDisplay, openTrialDisplay } from "@velmora/testkit/trial-display";
import { expect, onTestFinished, test, vi } from "vitest";
import { ComputerController } from "../computer-controller.ts";
import { ComputerHelper } from "../helper/computer-helper.ts";
import { linuxOverlay } from "../overlay/linux-overlay.ts";

const SIZE = { maxWidth: 1280, maxHeight: 1280 };

/** A display with a plain text editor, which writes its text to a file, and an app with a secret. */
async function trial() {
  const folder = trialFolder();
  const display = await openTrialDisplay();
  const written = join(folder, "written.txt");
  const script = join(folder, "notes");
  const zenity = "zenity --text-info --editable --class=notes --title=Notes --width=500";
  // On its OK button zenity prints the edited text to standard output, which the script sends to
  // the file that the test reads at the end.
  await writeFile(script, `#!/bin/sh\n${zenity} > ${written}\n`, { mode: 0o755 });
  // The file's name becomes the id, `org.example.Notes`. The quoted path and the `%F` also try out
  // how commands are read: the quotes go, and `%F` is dropped.
  const entry = `[Desktop Entry]\nType=Application\nName=Notes\nStartupWMClass=notes\nExec="${script}" %F\n`;
  await mkdir(join(folder, "applications"));
  await writeFile(join(folder, "applications/org.example.Notes.desktop"), entry);
  // Programs started from here on inherit this, so it must come before the vault and the first
  // `xdotool`.
  vi.stubEnv("DISPLAY", display.DISPLAY);
  vi.stubEnv("XDG_DATA_HOME", folder);

  const vault = spawn("zenity", ["--info", "--class=vault", "--text=Secret", "--width=300"]);
  const events: unknown[] = [];
  const nothing = async () => {};
  const controller = new ComputerController({
    helper: new ComputerHelper(join(import.meta.dirname, "main.ts"), "1.0.0", systemClock),
    hasHelper: true,
    settingsPath: join(folder, "computer-use.json"),
    overlay: linuxOverlay(),
    windows: {
      hide: nothing,
      restore: nothing,
      moveAway: async () => false,
      moveBack: nothing,
      attention: () => {},
      focus: nothing,
    },
    event: (...event) => events.push(event),
    changed: () => {},
    platform: "linux",
    clock: systemClock,
  });
  onTestFinished(async () => {
    // The controller goes first, while the display that its helper is connected to still exists.
    await controller.dispose();
    vault.kill();
    display.close();
    vi.unstubAllEnvs();
  });
  await controller.settings((settings) => ({ ...settings, enabled: true, unhideOnFinish: false }));
  // Typed as `never`, so that each caller can cast the answer to the shape it expects.
  const ask = (method: string, params: object = {}) =>
    controller.handle("local", "s", method, params) as Promise<never>;
  // The list of apps is kept for a while.
  await vi.waitFor(() => xdotool("search", "--onlyvisible", "--class", "vault"), 20_000);
  return { controller, ask, events, written };
}

const xdotool = (...args: readonly string[]) => execFileSync("xdotool", args).toString();

/** Puts the app with the secret above all others. */
async function moveVault(x: number, y: number): Promise<void> {
  const vault = ["search", "--onlyvisible", "--class", "vault"];
  xdotool(...vault, "windowmove", `${x}`, `${y}`, "windowraise");
  // The window manager moves windows in its own time, so the place is asked for until it fits.
  await vi.waitFor(() => {
    const { X, Y } = placeOf("vault");
    // The window manager's frame is around it.
    expect(Math.max(Math.abs(X - x), Math.abs(Y - y))).toBeLessThan(60);
  });
}

function placeOf(app: string) {
  const window = ["search", "--onlyvisible", "--class", app, "getwindowgeometry", "--shell"];
  // `--shell` prints lines such as `WIDTH=500`, which become the fields of one object.
  const lines = xdotool(...window).matchAll(/^(\w+)=(\d+)$/gm);
  const place = Object.fromEntries([...lines].map(([, name, value]) => [name, Number(value)]));
  return { X: 0, Y: 0, WIDTH: 0, HEIGHT: 0, ...place };
}

test.skipIf(!hasTrialDisplay)(
  "an agent writes in the app that the person allowed, until they hold Esc",
  async () => {
    const { controller, ask, events, written } = await trial();
    const notes = "org.example.Notes";
    const batch = async (...actions: object[]) => {
      const { results } = (await ask("control.batch", { actions, size: SIZE })) as {
        results: { note?: string }[];
      };
      // An action without a note went through. A refusal shows up as its text.
      return results.map(({ note }) => note ?? "done");
    };
    await controller.grant("local", "s", [{ id: notes, tier: "click" }], false);
    await controller.allowControl("local", "s", false);
    await ask("apps.open", { id: notes });
    await vi.waitFor(() => xdotool("search", "--onlyvisible", "--class", "notes"), 20_000);
    expect(await ask("control.request")).toEqual({ granted: true });

    // The app with the secret was put aside, and comes back.
    await vi.waitFor(() => execFileSync("wmctrl", ["-x", "-a", "vault"]));
    await moveVault(0, 0);
    const shot = (await ask("screenshot", { size: SIZE })) as { data: string; mime: string };
    const picture = await decode(Buffer.from(shot.data, "base64"), shot.mime);
    // The first 200 pixels of the top row, four bytes each. The vault lies over this corner, so
    // its colors would show here if it were drawn.
    const corner = picture?.data.subarray(0, 4 * 200);
    // Only the background is left: 0x30 for red, green and blue, and 0xff for alpha.
    expect(new Set(corner)).toEqual(new Set([0x30, 0xff]));

    const { X: x, Y: y, WIDTH: width, HEIGHT: height } = placeOf("notes");
    const field = { action: "left_click", coordinate: [x + 60, y + 60] };
    // Quotation marks, a line break, a percent sign and characters outside ASCII each could get
    // lost on the way through `xdotool`.
    const text = 'Dear "Zoë",\n50 % of it is 3 €.';
    // The "click" tier lets the first action through and stops the second.
    expect(await batch(field, { action: "type", text })).toEqual([
      "done",
      "You may not type in Notes. Ask with ComputerAccess for more: the person can allow it on the card.",
    ]);
    await controller.grant("local", "s", [{ id: notes, tier: "full" }], false);
    expect(await batch(field, { action: "type", text })).toEqual(["done", "done"]);

    // Now the vault covers the very point that was clicked before, so the same click has to be
    // refused.
    await moveVault(x, y);
    expect(await batch(field)).toEqual(["vault is there, which you may not use."]);
    await moveVault(0, 0);
    // The OK button, measured from the window's lower right corner.
    const save = { action: "left_click", coordinate: [x + width - 50, y + height - 30] };
    expect(await batch(save)).toEqual(["done"]);
    await vi.waitFor(async () => expect(await readFile(written, "utf8")).toBe(text), 10_000);

    // The wait keeps the batch running while Esc is held.
    const waiting = batch({ action: "wait", duration: 10 }, field);
    // Started outside the helper's own input, so it counts as the person's key. 1.5 seconds is
    // longer than the one second that a hold takes.
    spawn("xdotool", ["keydown", "Escape", "sleep", "1.5", "keyup", "Escape"]);
    expect((await waiting).at(-1)).toContain("The person took the computer back");
    await vi.waitFor(() => expect(events).toEqual([["local", "s", { type: "stopped" }]]));
  },
  90_000,
);
