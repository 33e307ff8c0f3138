/*
 * Checks that a request for the person's consent or input shows in two windows at once, can be
 * answered in either and then leaves both. Each entry of the asked list names a tool, its
 * arguments, the card's title and a way to answer. The scripted model turns the message "Use Write
 * now" into a call of Write, and the loop sends one such message per entry, waits for both cards
 * and answers in one window. All entries share one session, so a turn has to end before the next
 * message is sent.
 */
import { ScriptedComputer } from "@velmora/core/tools/computer/scripted-computer";
import { trialFolder } from "@velmora/core/trial-folder";
import type { JsonObject } from "@velmora/testkit/model-server/json";
import { quietSideRequests } from "@velmora/testkit/model-server/script";
import { ToolServer } from "@velmora/testkit/tool-server/tool-server";
import type { Page } from "playwright-core";
import { onTestFinished, test } from "vitest";
import { inBrowser } from "./stand/in-browser.ts";
import { openWindow } from "./stand/open-window.ts";

const { stand, open } = inBrowser();

type Answer = (page: Page) => Promise<void>;

interface Asked {
  readonly tool: string;
  readonly args: JsonObject;
  readonly title: string;
  readonly answer: Answer;
}

/**
 * Both helpers only build an answer; the page comes later, when the loop has picked the window
 * that gives it.
 */
const click =
  (name: string): Answer =>
  (page) =>
    page.getByRole("button", { name, exact: true }).click();
const press =
  (keys: string): Answer =>
  (page) =>
    page.keyboard.press(keys);

const options = ["Monday", "Friday"].map((label) => ({ label, description: "" }));
const day = { question: "Which day?", header: "Day", multiSelect: false, options };

test("whatever the agent asks is answered in any window, and goes from all", async () => {
  const tools = await ToolServer.start();
  onTestFinished(() => tools.close());
  // Calls for computer use go to this scripted computer, so no app on the machine running the test
  // is touched.
  const computer = new ScriptedComputer({ apps: { Notes: { tier: "full" } }, background: false });
  const at = await stand({
    desktop: true,
    platform: {
      computer: {
        available: async () => true,
        call: computer.deps.call,
        // Subscribing gives back a function that unsubscribes, and since no events are sent, it
        // has nothing to do.
        onEvent: () => () => {},
      },
    },
  });
  // The answers mix consent, refusal and typed replies, given by mouse and by keyboard, because a
  // card has to leave both windows whichever way it is settled.
  const asked: readonly Asked[] = [
    {
      tool: "Write",
      args: { file_path: "a.txt", content: "A" },
      title: "Allow Velmora to write a.txt?",
      answer: press("Escape"),
    },
    {
      tool: "AskUser",
      args: { questions: [day] },
      title: "A question for you",
      answer: async (page) => {
        await page.getByRole("radio", { name: "Monday" }).press("Space");
        await page.keyboard.press("Control+Enter");
      },
    },
    {
      tool: "ChangeDirectory",
      args: { path: trialFolder(), reason: "The notes are there." },
      title: "Work in another folder?",
      answer: click("Move here"),
    },
    {
      tool: "AddConnector",
      args: { name: "notes", url: tools.url },
      title: "Add notes to your connectors?",
      answer: press("Control+Enter"),
    },
    {
      tool: "mcp__city__ask",
      args: {},
      title: "city asks for information",
      answer: async (page) => {
        await page.getByRole("textbox", { name: "city" }).fill("Lisbon");
        await page.keyboard.press("Enter");
      },
    },
    {
      tool: "ComputerAccess",
      args: { apps: ["Notes"] },
      title: "Let Velmora use Notes?",
      answer: press("Control+Enter"),
    },
    {
      tool: "FullControl",
      args: { action: "request" },
      title: "Let Velmora take over your mouse and keyboard?",
      answer: click("Keep control"),
    },
    {
      tool: "ExitPlanMode",
      args: { plan: "Bake bread." },
      title: "Velmora proposed a plan",
      answer: async (page) => {
        await page.keyboard.press("Escape");
        await page.getByRole("textbox", { name: "What should change" }).fill("Rye, please");
        await page.getByRole("button", { name: "Send revision" }).click();
      },
    },
  ];
  // The space after the tool's name marks where it ends. When a tool has answered, its result is
  // the last message, which no "Use" rule is meant to match, so the final rule closes the turn
  // with "Understood."
  at.models.rules.replace([
    ...quietSideRequests,
    ...asked.map(({ tool, args }) => ({
      match: { last: `Use ${tool} ` },
      reply: [{ call: tool, args }],
    })),
    { reply: [{ text: "Understood." }] },
  ]);

  const window = openWindow(at.backend, { token: at.signIn() });
  await window.call("settings.set", {
    path: ["mcpServers", "city"],
    value: { type: "http", url: tools.url },
  });
  // Only what its tool asks itself is of interest here.
  await window.call("settings.set", { path: ["permissions", "allow"], value: ["mcp__city__ask"] });
  const { id: workspaceId } = await window.call("workspaces.addLocal", { path: trialFolder() });
  const { id } = await window.call("sessions.create", {
    ...{ mode: "code", model: "local/gpt-oss-120b", workspaceId },
    permissionMode: "default",
  });
  const route = `/code/${id}`;
  const [here, there] = [await open({ at, route }), await open({ at, route })];
  for (const page of [here, there]) {
    await page.getByRole("textbox", { name: "Message" }).waitFor({ timeout: 60_000 });
  }
  for (const [index, { tool, title, answer }] of asked.entries()) {
    // Only this turn needs plan mode, while the earlier ones ask under the default mode. As the
    // entry is the last one, nothing has to switch back.
    if (tool === "ExitPlanMode") {
      await window.call("sessions.update", { id, permissionMode: "plan" });
    }
    const parts = [{ type: "text", text: `Use ${tool} now` } as const];
    await window.call("chat.send", { sessionId: id, parts });
    const cards = [here, there].map((page) => page.getByRole("region", { name: title }));
    // Both cards must be seen before the answer: waiting for a card to be detached succeeds at
    // once if it never appeared.
    for (const card of cards) await card.waitFor();
    // Windows take turns: entry 0 is answered in the first, entry 1 in the second, entry 2 in the
    // first again.
    await answer(index % 2 === 0 ? here : there);
    for (const card of cards) await card.waitFor({ state: "detached" });
    // Each turn adds one "Understood.", so entry 2 waits for the third. That also shows that the
    // agent went on after the answer.
    await here.getByText("Understood.").nth(index).waitFor();
  }
  window.close();
}, 180_000);
