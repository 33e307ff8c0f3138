// biome-ignore-all lint/suspicious/noTemplateCurlyInString: references look like that.
import { expect, test } from "vitest";
import { programLine } from "./program-line.ts";

/**
 * The path of the running Node is absolute and a real file, so it passes the check that the
 * program exists.
 */
const env: Record<string, string> = { NODE: process.execPath, PORT: "80" };
const line = (command: string, ...args: string[]) =>
  programLine(command, args, (name) => env[name], "Ada’s laptop");

test("variables are filled in, and secrets never stand in a command line", async () => {
  expect(await line("${NODE}", "--port=${PORT}", "${secret:key}", "${HOST:-here}")).toEqual({
    command: process.execPath,
    args: ["--port=80", "${secret:key}", "here"],
  });
  expect(await line("npx")).toEqual({ command: "npx", args: [] });
});

test.each([
  ["${TOOLS}/bin/server", "Missing the environment variable TOOLS, B on Ada’s laptop."],
  [
    "${TOOLS:-/opt}/bin/none",
    "/opt/bin/none isn't on Ada’s laptop: install the program it belongs to, or correct the command.",
  ],
  ["/", "/ isn't on Ada’s laptop"],
])("%s can't be started", async (command, message) => {
  // Missing names are reported before the file is looked for, so only the first case gets an
  // argument. It repeats TOOLS, which the message still lists once, ahead of B. "/" exists but is
  // a directory, so it fails too.
  const args = command.includes(":-") || command === "/" ? [] : ["${TOOLS}${B}"];
  await expect(line(command, ...args)).rejects.toThrow(message);
});
