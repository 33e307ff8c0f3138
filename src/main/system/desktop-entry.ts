import { APP } from "@velmora/protocol/app";

/** A file by which Linux desktops start the app. `command` is the program with its arguments. */
export function desktopEntry(command: readonly string[], ...more: readonly string[]): string {
  const lines = [
    "[Desktop Entry]",
    "Type=Application",
    `Name=${APP.name}`,
    `Exec=${command.map(quoted).join(" ")}`,
    ...more,
  ];
  return `${lines.join("\n")}\n`;
}

/** Stands in a command for the link that is opened. */
export const OPENED_LINK = "%u";

/** As desktop entries quote a program's path, whose backslashes are then escaped once more. */
function quoted(argument: string): string {
  if (argument === OPENED_LINK) return argument;
  const escaped = `"${argument.replaceAll(/["`$\\]/g, String.raw`\$&`)}"`;
  return escaped.replaceAll("\\", String.raw`\\`).replaceAll("%", "%%");
}
