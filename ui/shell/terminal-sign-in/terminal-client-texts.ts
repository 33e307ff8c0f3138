/**
 * Turns the platform and device name of a sign-in request into the words shown to the person, so
 * that the question and the outcome name the client alike. The two known browser extensions get
 * texts of their own, and any other platform gets those of the CLI.
 */
export interface TerminalClientTexts {
  /** What asks, with its computer. */
  readonly client: string;
  readonly thing: "browser" | "terminal";
  /** What it will be able to do. */
  readonly description: string;
}

const browsers: ReadonlyMap<string, string> = new Map([
  ["chrome-extension", "Velmora for Chrome"],
  ["firefox-extension", "Velmora for Firefox"],
]);

export function terminalClientTexts(platform: string, deviceName: string): TerminalClientTexts {
  // "chrome-extension" on "Desk" becomes "Velmora for Chrome (Desk)"; an unlisted platform gives
  // undefined and falls to the CLI texts.
  const extension = browsers.get(platform);
  if (extension)
    return {
      client: `${extension} (${deviceName})`,
      thing: "browser",
      description:
        "It will work as you: your chats and models in its side panel, and your sessions on other devices can do web tasks in that browser.",
    };
  return {
    client: `Velmora CLI on ${deviceName}`,
    thing: "terminal",
    description: "It will work as you: your sessions, your models and the folders you open in it.",
  };
}
