/*
 * Plays whole exchanges between a person and a scripted model: a message the server refuses, an
 * artifact that is clicked in and then revised, and a reply read aloud. Where the real thing would
 * be hard to bring about, the page's surroundings are replaced: its socket in the first test, its
 * speech functions in the last. Such replacements work only for a page loaded after them, so both
 * tests reload before they go on.
 */
import { quietSideRequests, type Rule } from "@velmora/testkit/model-server/script";
import { expect, test } from "vitest";
import { inBrowser } from "./stand/in-browser.ts";

const { stand, open } = inBrowser();
const patient = { timeout: 90_000 };

/**
 * A test's own rules stand between the quiet side requests and a last rule that says "Done." to
 * anything else. That word therefore also marks the end of a turn that began with a tool call.
 */
async function chat(...rules: Rule[]) {
  const at = await stand();
  at.models.rules.replace([...quietSideRequests, ...rules, { reply: [{ text: "Done." }] }]);
  const page = await open({ at });
  const box = page.getByRole("textbox", { name: "Message" });
  const send = async (text: string) => {
    await box.fill(text);
    await box.press("Enter");
  };
  return { at, page, box, send };
}

test(
  "a refused message is the person's again, with its files, and they are told why",
  patient,
  async () => {
    const { page, box, send } = await chat();
    await send("Hello");
    // This first exchange gives the conversation something to show after the reload, which tells
    // the test that the page is ready.
    await page.getByText("Done.").waitFor();
    const refused = "The server is about to restart.";
    await page.routeWebSocket(/.*/, (socket) => {
      const server = socket.connectToServer();
      // Everything the page sends is passed on except the two ways of sending a message. Those get
      // an error under the request's own id, by which the client knows which call failed; the
      // backend never sees them.
      socket.onMessage((text) => {
        const { method, id } = JSON.parse(String(text));
        if (method !== "chat.send" && method !== "chat.queue") server.send(text);
        else
          socket.send(JSON.stringify({ jsonrpc: "2.0", id, error: { code: 1, message: refused } }));
      });
    });
    // Only sockets that are opened from now on are heard.
    await page.reload();
    await page.getByText("Done.").waitFor();
    await page
      .locator('input[type="file"]')
      .first()
      .setInputFiles({
        ...{ name: "notes.txt", mimeType: "text/plain" },
        buffer: Buffer.from("Bread"),
      });
    // The button shows that the file is attached, so the message can't leave without it.
    await page.getByRole("button", { name: "Remove notes.txt" }).waitFor();
    await send("Read this");
    await page.getByText(refused).waitFor();
    // The same button is looked for again after the refusal, now as proof that the file came back
    // along with the text.
    await page.getByRole("button", { name: "Remove notes.txt" }).waitFor();
    expect(await box.inputValue()).toBe("Read this");
  },
);

/**
 * A click posts the pick to the window around the frame, which is how it gets out of the artifact
 * and into the app.
 */
const picker = `<button onclick="window.parent.postMessage({ type: 'velmora-state', state: { bread: 'rye' } }, '*')">Rye</button>`;

test(
  "an artifact is written, picked in, changed and stepped back, and the agent hears of it",
  patient,
  async () => {
    // Both calls carry the same identifier, so the second changes the first artifact and gives it
    // another version.
    const call = (args: object) => ({ call: "artifact", args: { identifier: "bread", ...args } });
    // `Rye<` occurs once in the page, at the end of the button's label, so the update renames the
    // button and leaves the lowercase `rye` in its state alone.
    const { at, page, send } = await chat(
      {
        match: { last: "Let me pick" },
        reply: [
          call({ command: "create", type: "html", title: "Breads", content: picker }),
          // Long enough to be seen on a busy machine.
          { wait: 8000 },
        ],
      },
      {
        match: { last: "Spelt too" },
        reply: [call({ command: "update", old: "Rye<", new: "Spelt<" })],
      },
    );
    await send("Let me pick");
    await page.getByText("Writing…").waitFor();
    await page.getByText("Done.").waitFor();
    await page.getByRole("button", { name: /^Breads/ }).click();
    const shown = page.frameLocator('iframe[title="Artifact preview"]');
    // The pick comes before the next message, because that message is what tells the agent about
    // it.
    await shown.getByText("Rye").click();
    await send("Spelt too");
    await shown.getByText("Spelt").waitFor();
    const told = JSON.stringify(at.models.asked.map(({ body }) => body.messages));
    expect(/bread[^a-z]+rye/.test(told)).toBe(true);
    await page.getByRole("button", { name: "Previous version" }).click();
    await shown.getByText("Rye").waitFor();
  },
);

test("a reply is read aloud with the system's voices", patient, async () => {
  const at = await stand();
  at.models.rules.replace([...quietSideRequests, { reply: [{ text: "The bread is **ready**." }] }]);
  const page = await open({ at });
  // An init script runs before the page's own scripts, but not in a page that has already loaded;
  // hence the reload below.
  await page.addInitScript(() => {
    const voice = { name: "Ada", lang: "en-US", localService: true, default: true };
    const spoken: string[] = [];
    // The list becomes a global of the page, so that the test can read it back by name at the end.
    Object.assign(globalThis, {
      spoken,
      SpeechSynthesisUtterance: class extends EventTarget {
        readonly text: string;
        constructor(text: string) {
          super();
          this.text = text;
        }
      },
    });
    // `speak` notes the text and never reports an end, so the reading goes on until the test stops
    // it. `cancel` reports nothing either, so the button has to change back without an event from
    // the voice.
    const synthesizer = Object.assign(new EventTarget(), {
      getVoices: () => [voice],
      speak: (utterance: { text: string }) => spoken.push(utterance.text),
      cancel: () => {},
    });
    // The browser's own `speechSynthesis` is read-only, and a plain assignment would not replace
    // it.
    Object.defineProperty(globalThis, "speechSynthesis", { value: synthesizer });
  });
  await page.reload();
  const box = page.getByRole("textbox", { name: "Message" });
  await box.fill("Well?");
  await box.press("Enter");
  await page.getByText("The bread is ready.").hover();
  await page.getByRole("button", { name: "Read aloud" }).click();
  await page.getByRole("button", { name: "Stop reading" }).click();
  await page.getByRole("button", { name: "Read aloud" }).waitFor();
  // The asterisks of the bold word must not be read out, so the spoken text differs from what the
  // model wrote.
  expect(await page.evaluate("spoken")).toEqual(["The bread is ready."]);
});
