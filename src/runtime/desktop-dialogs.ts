/*
 * Shows file pickers and error messages by running a dialog program of the system and reading the
 * choice from its output. The platform picks a table that turns each question into a command line,
 * and one shared function runs it and interprets the result. Only when the program can't be run
 * does the question go to the other dialogs; a cancelled dialog counts as an answer. On macOS and
 * Windows the commands are small scripts, so texts from outside have to be kept apart from their
 * code.
 */
import { dirname } from "node:path";
import type { Dialogs } from "./dialogs.ts";
import type { RunProgram } from "./run-program.ts";

/** A dialog program: what it is called with, and how it tells the choice. */
interface DialogPrograms {
  /**
   * Each method returns the program first and then its arguments.
   */
  folder(title: string): readonly string[];
  file(title: string, startIn: string | undefined): readonly string[];
  target(proposed: string): readonly string[];
  error(title: string, message: string): readonly string[];
}

/**
 * The dialogs of each system, shown by a program that comes with it. Where there is none, as on Linux
 * desktops without `zenity`, others ask in its place.
 */
export function desktopDialogs(platform: string, run: RunProgram, others: Dialogs): Dialogs {
  const programs = dialogPrograms(platform);
  const ask = async (
    [file = "", ...args]: readonly string[],
    askOtherwise: () => Promise<string | null>,
  ) => {
    // A rejected run is taken to mean that there is no such program, and becomes null.
    const answer = await run(file, args).catch(() => null);
    if (!answer) return await askOtherwise();
    // A failing code or empty output means that nothing was chosen, and gives null. Only one line
    // break is cut from the end, so "/tmp/a b \n" keeps its last space.
    return (answer.code === 0 && answer.stdout.replace(/\r?\n$/, "")) || null;
  };
  return {
    pickFolder: (window, question) =>
      ask(programs.folder(question.title), () => others.pickFolder(window, question)),
    pickFile: (window, question) =>
      ask(programs.file(question.title, question.startIn), () => others.pickFile(window, question)),
    pickTarget: (window, proposed) =>
      ask(programs.target(proposed), () => others.pickTarget(window, proposed)),
    showError: async (title, message) => {
      // An error has no choice to return, so the answer is dropped and the null below only
      // satisfies the type.
      await ask(programs.error(title, message), async () => {
        await others.showError(title, message);
        return null;
      });
    },
  };
}

function dialogPrograms(platform: string): DialogPrograms {
  if (platform === "darwin") return macPrograms;
  // Every system other than macOS and Windows gets the zenity commands.
  return platform === "win32" ? windowsPrograms : linuxPrograms;
}

const linuxPrograms: DialogPrograms = {
  folder: (title) => ["zenity", "--file-selection", "--directory", `--title=${title}`],
  // The slash after startIn makes zenity open that folder, rather than its parent with the
  // folder's name selected.
  file: (title, startIn) => [
    "zenity",
    "--file-selection",
    `--title=${title}`,
    ...(startIn ? [`--filename=${startIn}/`] : []),
  ],
  target: (proposed) => [
    "zenity",
    "--file-selection",
    "--save",
    "--confirm-overwrite",
    `--filename=${proposed}`,
  ],
  // Without --no-markup zenity would read "<" and "&" in the message as markup.
  error: (title, message) => [
    "zenity",
    "--error",
    "--no-markup",
    `--title=${title}`,
    `--text=${message}`,
  ],
};

/** The texts are arguments of the script, so that nothing in them can be read as a part of it. */
const appleScript = (code: string, ...values: readonly string[]) => [
  "/usr/bin/osascript",
  "-e",
  `on run argv\n${code}\nend run`,
  ...values,
];

const macPrograms: DialogPrograms = {
  folder: (title) =>
    appleScript("POSIX path of (choose folder with prompt (item 1 of argv))", title),
  // The default location needs a real path, so a question without one gets a script that doesn't
  // mention it. "With invisibles" lets hidden files be chosen too.
  file: (title, startIn) =>
    startIn
      ? appleScript(
          "POSIX path of (choose file with prompt (item 1 of argv) default location (POSIX file (item 2 of argv)) with invisibles)",
          title,
          startIn,
        )
      : appleScript(
          "POSIX path of (choose file with prompt (item 1 of argv) with invisibles)",
          title,
        ),
  target: (proposed) =>
    appleScript(
      "POSIX path of (choose file name default location (POSIX file (item 1 of argv)) default name (item 2 of argv))",
      dirname(proposed),
      proposed.slice(dirname(proposed).length + 1),
    ),
  error: (title, message) =>
    appleScript(
      "display alert (item 1 of argv) message (item 2 of argv) as critical",
      title,
      message,
    ),
};

/**
 * PowerShell takes curly quotes for straight ones, and any of them would end the string. Doubling
 * keeps them as text: it's becomes 'it''s'. Within single quotes "$" isn't expanded either.
 */
const quoted = (text: string) => `'${text.replaceAll(/['‘’‚‛]/g, "$&$&")}'`;

/**
 * EncodedCommand expects base64 of UTF-16LE, which also spares the script the quoting rules of the
 * command line. Windows Forms dialogs need the single-threaded apartment that -STA gives, and the
 * output encoding keeps letters beyond ASCII intact in the chosen path.
 */
const powerShell = (code: string) => [
  "powershell.exe",
  "-NoProfile",
  "-STA",
  "-EncodedCommand",
  Buffer.from(
    `[Console]::OutputEncoding = [Text.Encoding]::UTF8; Add-Type -AssemblyName System.Windows.Forms; ${code}`,
    "utf16le",
  ).toString("base64"),
];

/**
 * A cancelled dialog prints nothing, which is then read as no choice.
 */
const shown = "if ($d.ShowDialog() -eq 'OK')";

const windowsPrograms: DialogPrograms = {
  folder: (title) =>
    powerShell(
      `$d = New-Object Windows.Forms.FolderBrowserDialog; $d.Description = ${quoted(title)}; ${shown} { $d.SelectedPath }`,
    ),
  file: (title, startIn = "") =>
    powerShell(
      `$d = New-Object Windows.Forms.OpenFileDialog; $d.Title = ${quoted(title)}; $d.InitialDirectory = ${quoted(startIn)}; ${shown} { $d.FileName }`,
    ),
  target: (proposed) => {
    const folder = proposed.slice(
      0,
      Math.max(proposed.lastIndexOf("\\"), proposed.lastIndexOf("/")),
    );
    const name = proposed.slice(folder.length + 1);
    return powerShell(
      `$d = New-Object Windows.Forms.SaveFileDialog; $d.InitialDirectory = ${quoted(folder)}; $d.FileName = ${quoted(name)}; ${shown} { $d.FileName }`,
    );
  },
  // MessageBox.Show takes the text before the caption, so the two change places. The [void] keeps
  // the pressed button out of the output.
  error: (title, message) =>
    powerShell(`[void][Windows.Forms.MessageBox]::Show(${quoted(message)}, ${quoted(title)})`),
};
