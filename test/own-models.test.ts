/** Models on people's own computers, used through a server. */
import { trialDevice } from "@velmora/core/workspaces/devices/trial-device";
import type { LocalServer } from "@velmora/protocol/models";
import { startModelServer } from "@velmora/testkit/model-server/model-server";
import { quietSideRequests } from "@velmora/testkit/model-server/script";
import { expect, onTestFinished, test } from "vitest";
import { THIS_COMPUTER } from "./stand/desktop/this-computer.ts";
import { inBrowser } from "./stand/in-browser.ts";

const { stand, open } = inBrowser();

test("a model server of somebody's own computer answers through the server, which is lent no other", {
  timeout: 90_000,
}, async () => {
  const mine = await startModelServer({
    rules: [...quietSideRequests, { reply: [{ text: "Greetings from your laptop." }] }],
  });
  onTestFinished(() => mine.close());
  // What the laptop says it has found when it is asked to look for model servers.
  const found = {
    type: "openai-compatible",
    baseUrl: mine.url("openai-compatible"),
    label: "LM Studio",
  } satisfies LocalServer;
  // The backend acts as a server on the web, while the page runs in a desktop shell: that is how a
  // person's own computer comes into play.
  const here = await stand({ desktop: true, platform: { surface: "web" } });
  const laptop = trialDevice(
    (socket) => {
      // Links the laptop to the backend as the signed-in person. Without a link there is nothing
      // to lend through, so the test stops here with a plain message.
      const link = here.backend.linkDevice(socket, here.signIn(), THIS_COMPUTER);
      if (!link) throw new Error("The laptop may not lend anything.");
      return link;
    },
    { hello: { services: ["http"] }, answers: { "providers.detect": () => [found] } },
  );
  // Passes on to the laptop what the shell is told to lend. It is set before the page opens, so
  // the change made by adding a server isn't missed.
  here.shell.onLending = (lending) => laptop.lend(lending);

  const page = await open({ at: here, person: null, route: "/?settings=personal-models" });
  await page.getByRole("button", { name: "Add LM Studio" }).click();
  await page.getByText("On Ada’s laptop (this computer)").waitFor();
  const lent = here.shell.lending.http;
  // For arrays, the lengths have to match as well: exactly one server is lent, the one that was
  // added.
  expect(lent).toMatchObject([{ baseUrl: found.baseUrl }]);

  await page.getByRole("button", { name: "Add model server" }).click();
  await page.getByLabel("Address").fill("http://127.0.0.1:9/");
  await page.getByRole("button", { name: "Add", exact: true }).click();
  await page.getByRole("dialog").getByRole("alert").waitFor();
  // The address that was turned down must not have been added to what the laptop lends, not even
  // for the attempt's sake once it is over.
  expect(here.shell.lending.http).toEqual(lent);
  await page.getByRole("button", { name: "Cancel" }).click();
  // Cancel leaves the form and Escape the settings around it, which would otherwise cover the
  // chat.
  await page.keyboard.press("Escape");

  await page.getByRole("button", { name: "gpt-oss-120b" }).click();
  // The model comes from the laptop's server, so the greeting below has made its way through the
  // backend and the link.
  await page.getByRole("menuitemradio", { name: /scripted/ }).click();
  await page.getByRole("textbox", { name: "Message" }).fill("Hello?");
  await page.keyboard.press("Enter");
  await page.getByText("Greetings from your laptop.").waitFor();
});
