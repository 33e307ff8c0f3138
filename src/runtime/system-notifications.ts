import { spawn } from "node:child_process";
import { APP } from "@velmora/protocol/app";
import type { Notification, Notifications } from "./notifications.ts";

/** Notes of the system's own. Where no program shows them, nothing happens. */
export function systemNotifications(platform: string = process.platform): Notifications {
  return {
    show(notification) {
      const [file, ...args] = noteProgram(platform, notification);
      if (file === undefined) return () => {};
      const program = spawn(file, args, { stdio: ["ignore", "pipe", "ignore"] });
      program.on("error", () => {});
      // On Linux it lasts as long as the note, and says whether the person clicked it.
      program.stdout.once("data", () => notification.clicked?.());
      return () => program.kill();
    },
  };
}

function noteProgram(platform: string, { title, body }: Notification): readonly string[] {
  if (platform === "linux") {
    return ["notify-send", `--app-name=${APP.name}`, "--action=default=Open", "--", title, body];
  }
  if (platform !== "darwin") return [];
  const script = [
    "on run argv",
    "display notification (item 2 of argv) with title (item 1 of argv)",
    "end run",
  ];
  return ["/usr/bin/osascript", ...script.flatMap((line) => ["-e", line]), title, body];
}
