import { stat } from "node:fs/promises";
import { isAbsolute } from "node:path";
import { interpolate } from "../secrets/interpolate.ts";

export interface ProgramLine {
  readonly command: string;
  readonly args: string[];
}

/**
 * The command line that starts a connector's program. References to secrets stay as they are: a
 * command line is there for every process of the computer to read.
 * @param place how people call the computer that runs the program
 */
export async function programLine(
  command: string,
  args: readonly string[],
  env: (name: string) => string | undefined,
  place = "this computer",
): Promise<ProgramLine> {
  const missing = new Set<string>();
  const fill = async (text: string) => {
    const secret = async (id: string) => `\${secret:${id}}`;
    const filled = await interpolate(text, { secret, env });
    for (const name of filled.missing) missing.add(name);
    return filled.value;
  };
  const line = { command: await fill(command), args: [] as string[] };
  for (const argument of args) line.args.push(await fill(argument));

  if (missing.size > 0) {
    throw new Error(`Missing the environment variable ${[...missing].join(", ")} on ${place}.`);
  }
  if (isAbsolute(line.command) && !(await isFile(line.command))) {
    throw new Error(
      `${line.command} isn't on ${place}: install the program it belongs to, or correct the command.`,
    );
  }
  return line;
}

const isFile = (path: string) =>
  stat(path).then(
    (found) => found.isFile(),
    () => false,
  );
