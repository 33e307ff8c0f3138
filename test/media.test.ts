/*
 * Has a scripted model make pictures, clips and sounds in a stand with a studio, and uses them in
 * the page as a person would. The helper chat sets the model's script and opens the page; each
 * test then sends "Go on", which sets off the tool calls it passed in. The closing text "Anything
 * else?" tells that the model has had their results, so tests wait for it before they go on. Where
 * a test needs a picture halfway, it holds the painter at a step.
 */
import type { ModelRequest } from "@velmora/testkit/model-server/model-request";
import { quietSideRequests, type Step } from "@velmora/testkit/model-server/script";
import type { Locator, Page } from "playwright-core";
import { expect, test } from "vitest";
import { inBrowser } from "./stand/in-browser.ts";
import { openWindow } from "./stand/open-window.ts";

const { stand, open } = inBrowser();

/** A chat in which the person asked, and the model does this for it. */
async function chat(...reply: Step[]) {
  const at = await stand({ studio: true });
  // "Go on" gets the test's own steps and "A balloon" gets steps worked out from the request. The
  // last rule has no match and takes what is left, such as the requests that bring back a tool's
  // result.
  at.models.rules.replace([
    ...quietSideRequests,
    { match: { last: "Go on" }, reply },
    { match: { last: "A balloon" }, reply: changeArea },
    { reply: [{ text: "Anything else?" }] },
  ]);
  const { painter } = at.studio ?? {};
  if (!painter) throw new Error("The stand has no studio.");
  const page = await open({ at });
  const send = async (text: string) => {
    const box = page.getByRole("textbox", { name: "Message" });
    await box.fill(text);
    await box.press("Enter");
  };
  return { at, page, painter, send };
}

/** Does as the message with the marked picture says. */
function changeArea({ body }: ModelRequest): Step[] {
  // The ids are made while the test runs, so they are read from the message itself. In the JSON
  // text the quotes around them are escaped, and \W+ skips quotes, backslashes and brackets alike:
  // [\"img_a\"] and `mask` \"img_b\" yields img_a and img_b.
  const told = /reference_images` \[\W+(img_\w+)\W+and `mask` \W+(img_\w+)/;
  const [, image, mask] = told.exec(JSON.stringify(body.messages)) ?? [];
  const args = { prompt: "With a balloon", reference_images: [image], mask };
  return [{ call: "GenerateImage", args }];
}

/** Once the control of that name has the focus. */
const focused = (page: Page, name: string) =>
  page.locator(`:focus[aria-label="${name}"]`).waitFor();

test("pictures are watched in the making, seen large, and go along with the next message", async () => {
  const args = { prompt: "A harbour", aspect_ratio: "3:2" };
  const { page, painter, send } = await chat({ call: "GenerateImage", args });
  // Holds the painter at step 5, so that the progress stands still long enough to be seen. Setting
  // it to undefined below lets the picture be finished.
  painter.waitsAt = 5;
  await send("Go on");
  await page.getByText("Step 5 of 20").waitFor();
  await page.getByRole("progressbar", { name: "Making the image" }).waitFor();
  painter.waitsAt = undefined;

  const picture = page.getByRole("button", { name: "Open image: A harbour" });
  await page.getByText("Anything else?").waitFor();
  await picture.press("Enter");
  const viewer = page.getByRole("dialog", { name: "Image" });
  await viewer.getByRole("button", { name: "Details" }).click();
  await viewer.getByText("sd_xl_base_1.0").waitFor();
  await page.keyboard.press("Escape");
  await viewer.waitFor({ state: "hidden" });
  // Closing the viewer must give the focus back to the picture it was opened from, or somebody
  // using keys would lose their place.
  await focused(page, "Open image: A harbour");

  await picture.press("Enter");
  await viewer.getByRole("button", { name: "Use as reference" }).click();
  await focused(page, "Message");
  await send("More like this");
  // The first answer is still on the page, and nth counts from 0, so this waits for the second
  // one.
  await page.getByText("Anything else?").nth(1).waitFor();
  await page.getByRole("button", { name: "Attachment" }).waitFor();
}, 90_000);

test("a picture that is stopped stays as far as it got", async () => {
  const { page, painter, send } = await chat({
    call: "GenerateImage",
    args: { prompt: "A harbour" },
  });
  // The painter isn't let go in this test, so the picture can't be finished before Stop is
  // pressed.
  painter.waitsAt = 5;
  await send("Go on");
  const preview = page.locator("figure img");
  // A preview has to be there before the stop, as the last check is that it stays.
  await preview.first().waitFor();
  await page.getByRole("button", { name: "Stop" }).click();
  await page.getByText("Stopped before it finished.").waitFor();
  expect(await preview.count()).toBeGreaterThan(0);
}, 90_000);

test("an area is painted over by mouse and by keys, and changed", async () => {
  const { page, send } = await chat({ call: "GenerateImage", args: { prompt: "A harbour" } });
  await send("Go on");
  await page.getByText("Anything else?").waitFor();
  await page.getByRole("button", { name: "Open image: A harbour" }).focus();
  await page.getByRole("button", { name: "Change an area" }).click();

  const editor = page.getByRole("dialog", { name: "Change an area" });
  await editor.getByRole("textbox").fill("A balloon");
  const generate = editor.getByRole("button", { name: "Generate" });
  // The prompt is filled in by now, so what keeps the button disabled is that no area has been
  // marked.
  expect(await generate.isDisabled()).toBe(true);
  await editor.locator("canvas").click({ position: { x: 20, y: 20 } });
  const area = editor.getByRole("application");
  // Undo comes last, after marks by mouse and by keys. Something has to be left of them, since the
  // click on Generate waits until the button is enabled.
  for (const key of ["End", "ArrowDown", "Space", "Shift+ArrowRight", "Control+z"]) {
    await area.press(key);
  }
  // Waits for the text to be in the page, not to be visible, as it may be there for screen readers
  // alone.
  await editor.getByText(/^Brush \d+ percent across/).waitFor({ state: "attached" });
  await generate.click();

  await page.getByRole("img", { name: "The image, with the area to change marked" }).waitFor();
  // The name comes from the prompt in changeArea, so the model was asked by way of the message
  // with the marked picture.
  await page.getByRole("button", { name: "Open image: With a balloon" }).waitFor();
}, 90_000);

test("clips and sounds play in the conversation, one sound at a time", async () => {
  const { page, send } = await chat(
    { call: "GenerateVideo", args: { prompt: "Waves", seconds: 4 } },
    { call: "GenerateAudio", args: { kind: "music", prompt: "A harp" } },
    { call: "GenerateAudio", args: { kind: "speech", text: "Welcome", voice: "v1" } },
  );
  await send("Go on");
  const music = page.getByRole("group", { name: "Music: A harp" });
  const speech = page.getByRole("group", { name: "Speech · Aria: Welcome" });
  // Playwright otherwise also takes names that merely contain the word, in upper or lower case.
  const button = (sound: Locator, name: string) => sound.getByRole("button", { name, exact: true });
  await button(music, "Play").click();
  await button(music, "Pause").waitFor();
  await button(speech, "Play").click();
  // The music's button says "Play" again without being pressed: starting the speech has paused it.
  await button(music, "Play").waitFor();
  await button(speech, "Pause").click();
  const position = music.getByRole("slider", { name: "Position" });
  // Some of the music has been played by now. Home goes back to 0:00 whatever the position was,
  // and one step to the right then makes 0:05.
  await position.press("Home");
  await position.press("ArrowRight");
  await music.locator('[aria-valuetext="0:05 of 0:06"]').waitFor();

  await page.getByText("Anything else?").waitFor();
  await page.getByLabel("Waves", { exact: true }).hover();
  await page.getByRole("button", { name: "Use first frame as reference" }).click();
  await focused(page, "Message");
  await page.getByRole("button", { name: "Remove first-frame.png" }).waitFor();
}, 90_000);

test("pictures are found again by their words, begin a new chat, and go with their conversation", async () => {
  const { at, page, send } = await chat(
    { call: "GenerateImage", args: { prompt: "A harbour" } },
    { call: "GenerateAudio", args: { kind: "music", prompt: "A harp" } },
  );
  await send("Go on");
  await page.getByText("Anything else?").waitFor();
  await page.getByRole("link", { name: "Images" }).click();
  const gallery = page.getByRole("list", { name: "Images" });
  const sound = gallery.getByRole("button", { name: "Play music: A harp" });
  await sound.waitFor();
  // Part of a word in capitals must find "A harbour", while "A harp" doesn't contain it and has to
  // go.
  await page.getByRole("searchbox", { name: "Search by prompt" }).fill("HARB");
  await sound.waitFor({ state: "detached" });
  await page.getByRole("button", { name: "Sounds" }).click();
  // The search stays when the kind is switched, so the one sound there is doesn't show up here
  // either.
  await page.getByText("No sounds match “HARB”.").waitFor();
  await page.getByRole("button", { name: "Images", exact: true }).click();
  await gallery.getByRole("button", { name: "A harbour" }).click();
  const viewer = page.getByRole("dialog", { name: "Image" });
  await viewer.getByRole("link").waitFor();
  await viewer.getByRole("button", { name: "Use as reference" }).click();
  await page.getByRole("button", { name: "Remove Image.png" }).waitFor();

  await page.getByRole("link", { name: "Images" }).click();
  // The sound is back, so opening the gallery anew has dropped the search.
  await sound.waitFor();
  const window = openWindow(at.backend, { token: at.signIn() });
  const [session] = await window.call("sessions.list", {});
  await window.call("sessions.delete", { id: session?.id ?? "" });
  // The conversation was deleted over another connection, and the open gallery has to empty itself
  // without a reload.
  await page.getByText("No images yet").waitFor();
  window.close();
}, 90_000);
