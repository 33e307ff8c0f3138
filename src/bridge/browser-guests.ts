/*
 * Turns one browser tab of the shell into an object for the page. Creating a guest waits for the
 * shell's id, and that id then goes out with each command and picks this guest's events out of
 * channels that all guests share. Commands get no answer; reading the selected text does.
 */
import type { BrowserGuest, GuestFrame, GuestState } from "@velmora/protocol/desktop-guest";
import type { ShellLine } from "./shell-line.ts";

/** The tabs of the Browser pane, seen from the window. */
export function createBrowserGuest(shell: ShellLine) {
  return async (url: string): Promise<BrowserGuest> => {
    const id = await shell.ask<number>("guest:create", url);
    const command = (name: string, value?: unknown) =>
      shell.tell("guest:command", { id, name, value });
    const listenTo = <Value>(channel: string) => {
      return (handler: (value: Value) => void) =>
        shell.listen(channel, (guest: number, value: Value) => {
          // With guests 3 and 4 open, a state sent for 4 reaches the handlers of both, and those
          // of 3 drop it here.
          if (guest === id) handler(value);
        });
    };
    const onState = listenTo<GuestState>("guest:state");
    return {
      webContentsId: id,
      load: (address) => command("load", address),
      goBack: () => command("back"),
      reload: () => command("reload"),
      resize: (size) => command("resize", size),
      input: (event) => command("input", event),
      selectedText: () => shell.ask("guest:selection", id),
      onState: (handler) => {
        // The handler is in place before the state is asked for, so the reply can't come too
        // early.
        const stop = onState(handler);
        // Tells how it stands now, too.
        command("state");
        return stop;
      },
      onFrame: listenTo<GuestFrame>("guest:frame"),
      close: () => command("close"),
    };
  };
}
