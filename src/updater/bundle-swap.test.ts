import { execFile } from "node:child_process";
import { existsSync } from "node:fs";
import { chmod, mkdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { promisify } from "node:util";
import { trialFolder } from "@velmora/core/trial-folder";
import { expect, test } from "vitest";
import { createBundleSwap, SWAP_SCRIPT, targetOf } from "./bundle-swap.ts";

const app = "/Applications/Velmora.app";

// The second value is the one path that counts as read-only. Both the app and the folder around it
// must be writable, because the swap renames the app within that folder.
test.each<[executable: string, readOnly: string | null, target: string | null]>([
  [`${app}/Contents/MacOS/Velmora`, null, app],
  [`${app}/Contents/MacOS/Velmora`, app, null],
  [`${app}/Contents/MacOS/Velmora`, "/Applications", null],
  ["/opt/velmora/bin/x/velmora", null, null],
  ["/private/var/AppTranslocation/1/d/Velmora.app/Contents/MacOS/Velmora", null, null],
  ["/Volumes/Velmora/Velmora.app/Contents/MacOS/Velmora", null, null],
])("whether the app of %s can be replaced where %s is read-only", async (exe, readOnly, target) => {
  expect(await targetOf(exe, async (path) => path !== readOnly)).toBe(target);
});

test("only an archive with the same app in it is taken", async () => {
  const staging = trialFolder();
  const commands: string[] = [];
  let holds = "Velmora.app";
  let identifier = "dev.velmora.app";
  const swap = await createBundleSwap(`${app}/Contents/MacOS/Velmora`, staging, {
    run: async (program, args) => {
      commands.push([program, ...args].join(" "));
      // Unpacking reads the destination from the disk, so the pretended ditto has to make a real
      // folder there.
      if (program.endsWith("ditto"))
        await mkdir(join(args.at(-1) ?? "", holds), { recursive: true });
      // The last argument is the path of the Info.plist, which tells the running app from the new
      // one. The line end is there because plutil's output gets trimmed.
      return args.at(-1)?.startsWith(app) ? "dev.velmora.app\n" : `${identifier}\n`;
    },
    startDetached: () => {},
    isWritable: async () => true,
  });
  const folder = join(staging, "1.2.3");
  expect(await swap.unpack("/a.zip", folder)).toBe(join(folder, "Velmora.app"));
  expect(commands).toEqual([
    `/bin/rm -rf ${folder}`,
    `/usr/bin/ditto -x -k /a.zip ${folder}`,
    `/usr/bin/plutil -extract CFBundleIdentifier raw -o - ${folder}/Velmora.app/Contents/Info.plist`,
    `/usr/bin/plutil -extract CFBundleIdentifier raw -o - ${app}/Contents/Info.plist`,
  ]);
  identifier = "com.example.other";
  await expect(swap.unpack("/a.zip", folder)).rejects.toThrow("the update is another app");
  holds = "readme";
  // Another folder, since the pretended rm deletes nothing and 1.2.3 still holds Velmora.app.
  await expect(swap.unpack("/a.zip", join(staging, "2.0.0"))).rejects.toThrow(
    "the update has no app in it",
  );
});

test("the swap leaves the new app, or the old one when the new one can't take its place", async () => {
  const folder = trialFolder();
  const [bundle, staged, opened] = ["Velmora.app", "staged.app", "opened"].map((name) =>
    join(folder, name),
  ) as [string, string, string];
  await mkdir(bundle);
  await mkdir(staged);
  await writeFile(join(bundle, "version"), "old");
  await writeFile(join(staged, "version"), "new");
  // The system's program for opening an app, which only macOS has.
  await writeFile(join(folder, "open"), `#!/bin/sh\necho "$1" >> ${opened}\n`);
  await chmod(join(folder, "open"), 0o755);
  const swap = async (reopen: string) => {
    // Plays the running app: the script must wait until this process is gone.
    const app = execFile("sleep", ["0.2"]);
    // The word after the script becomes $0, so the process id is $1 and the choice to reopen is
    // $4.
    const args = ["-c", SWAP_SCRIPT, "swap", String(app.pid), bundle, staged, reopen];
    const env = { PATH: `${folder}:${process.env.PATH}` };
    const done = promisify(execFile)("/bin/sh", args, { env });
    // In the first swap the old version must still be in place while the process lives. In the
    // second, nothing is staged and the check passes as false.
    expect(existsSync(staged) && (await readFile(join(bundle, "version"), "utf8"))).not.toBe("new");
    await done;
    expect(existsSync(`${bundle}.previous`)).toBe(false);
    return await readFile(join(bundle, "version"), "utf8");
  };
  expect(await swap("0")).toBe("new");
  expect(existsSync(opened)).toBe(false);
  // Nothing is staged any more.
  expect(await swap("1")).toBe("new");
  // One line, so only the second swap opened the app, and it did so although the move had failed
  // and the backup came back.
  expect(await readFile(opened, "utf8")).toBe(`${bundle}\n`);
});
