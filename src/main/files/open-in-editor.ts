import type { RunProgram } from "../../runtime/run-program.ts";

export type Editor = "cursor" | "vscode";

const MAC_APPS = { cursor: "Cursor", vscode: "Visual Studio Code" };
const COMMANDS = { cursor: "cursor", vscode: "code" };

/** Whether the editor took the folder. */
export async function openInEditor(
  editor: Editor,
  path: string,
  system: {
    readonly platform: string;
    readonly env: NodeJS.ProcessEnv;
    readonly run: RunProgram;
  },
): Promise<boolean> {
  const { platform, env, run } = system;
  const command = COMMANDS[editor];
  const start = () => {
    if (platform === "darwin") return run("/usr/bin/open", ["-a", MAC_APPS[editor], path], { env });
    if (platform !== "win32") return run(command, [path], { env });
    // Editors are batch files there. What a variable holds isn't read again, and in quotation marks,
    // which no path has itself, it stays one path.
    return run("cmd.exe", ["/d", "/s", "/c", `${command} %VELMORA_FOLDER%`], {
      env: { ...env, VELMORA_FOLDER: `"${path}"` },
    });
  };
  return await start().then(
    ({ code }) => code === 0,
    () => false,
  );
}
