/*
 * Dictates into the message box of a real page, against a speech server that answers "a word" to
 * whatever sound it gets. The stand is set up over a separate connection before the page opens, so
 * dictation is ready from the start. One page then goes through three endings in turn: the button
 * keeps the words in the box, Escape drops them, and Enter sends them.
 */
import { startMediaServer } from "@velmora/testkit/media-server/media-server";
import { SpeechToText } from "@velmora/testkit/media-server/speech-to-text";
import { quietSideRequests } from "@velmora/testkit/model-server/script";
import { expect, onTestFinished, test } from "vitest";
import { hasBrowser } from "./stand/browser.ts";
import { inBrowser } from "./stand/in-browser.ts";
import { openWindow } from "./stand/open-window.ts";

const { open, stand } = inBrowser();

/** A stand that writes down "a word" for each piece of sound. */
async function listeningStand() {
  const at = await stand();
  const ears = await startMediaServer(new SpeechToText(() => "a word"));
  onTestFinished(() => ears.close());
  const window = openWindow(at.backend, { token: at.signIn() });
  await window.call("imageProviders.save", {
    id: "ears",
    type: "openai-speech",
    preset: "speaches",
    name: "Our ears",
    baseUrl: `${ears.url}/v1`,
    models: ["whisper-1"],
    headers: {},
    enabled: true,
  });
  const { sources } = await window.call("dictation.status", {});
  // The backend names its sources itself, so the id for the setting is looked up by the name the
  // provider was saved under.
  const source = sources.find(({ provider }) => provider === "Our ears");
  await window.call("settings.set", { path: ["dictation", "source"], value: source?.id });
  return { at, window };
}

const speaking = "people speak their messages, by pointer and by key";
test.skipIf(!hasBrowser)(speaking, { timeout: 90_000 }, async () => {
  const { at } = await listeningStand();
  at.models.rules.replace([...quietSideRequests, { reply: [{ text: "I heard you." }] }]);
  const page = await open({ at, permissions: ["microphone"] });
  const box = page.getByRole("textbox", { name: "Message" });
  const listening = page.getByRole("img", { name: "Listening" });

  // The caret goes in front of the question mark, so the words have to land inside the text. Two
  // pieces of sound give "Here is: a word a word ?", which the pattern below accepts.
  await box.fill("Here is: ?");
  await box.press("ArrowLeft");
  await page.getByRole("button", { name: "Dictate" }).click();
  await page.getByText("a word").waitFor();
  await page.getByRole("button", { name: "Stop dictation" }).click();
  await listening.waitFor({ state: "detached" });
  await expect.poll(() => box.inputValue()).toMatch(/^Here is: (a word ?)+ \?$/);

  await box.fill("Kept");
  await page.keyboard.press("Control+Shift+Space");
  await listening.waitFor();
  await page.keyboard.press("Escape");
  // The text is compared after the sign has gone, since words could still arrive while the page
  // listens.
  await listening.waitFor({ state: "detached" });
  expect(await box.inputValue()).toBe("Kept");

  await page.keyboard.press("Control+Shift+Space");
  await page.getByText("a word").waitFor();
  // Pressed while the page still listens: what was typed and what was heard must go out as one
  // message.
  await page.keyboard.press("Enter");
  await page.getByText("I heard you.").waitFor();
  await page.getByText(/^Kept (a word ?)+$/).waitFor();
});
