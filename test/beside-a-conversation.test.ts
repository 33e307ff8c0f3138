import { trialFolder } from "@velmora/core/trial-folder";
import { quietSideRequests, type Step } from "@velmora/testkit/model-server/script";
import sharp from "sharp";
import { expect, test } from "vitest";
import { inBrowser } from "./stand/in-browser.ts";
import { openWindow } from "./stand/open-window.ts";

const { stand, open } = inBrowser();

test("people ask beside a chat, close it, and find it again", { timeout: 90_000 }, async () => {
  const at = await stand();
  // A single rule without a match answers whatever is asked, so the reply doesn't depend on how
  // the side chat words its request.
  at.models.rules.replace([{ reply: [{ text: "Rye rises faster." }] }]);
  const window = openWindow(at.backend, { token: at.signIn() });
  const { id } = await window.call("sessions.create", { mode: "chat" });
  const page = await open({ at, route: `/chat/${id}` });
  const message = page.getByRole("textbox", { name: "Message" });
  // The command goes without a question, which opens an empty side chat to type in.
  await message.fill("/btw ");
  await message.press("Enter");
  const beside = page.getByRole("region", { name: "Side chat", exact: true });
  await beside.getByText("It reads, and changes nothing.").waitFor();
  await beside.getByRole("textbox", { name: "Message" }).fill("And with rye?");
  await beside.getByRole("button", { name: "Send" }).click();
  await beside.getByText("Rye rises faster.").waitFor();
  // The side question and its answer must leave the main conversation untouched.
  expect((await window.call("sessions.subscribe", { id })).messages).toEqual([]);

  await page.reload();
  await beside.getByText("Rye rises faster.").waitFor();
  // The lookahead skips a button named exactly "Close Side chat" and takes one that names
  // something else, such as "Close And with rye?".
  await beside.getByRole("button", { name: /^Close (?!Side chat$)/ }).click();
  await beside.waitFor({ state: "detached" });
  // The backend's own list is polled too, because a panel could vanish from the page while the
  // side chat lived on.
  await expect.poll(() => window.call("sideChats.list", { sessionId: id })).toEqual([]);
  window.close();
});

test("a task shows what it plans, sees and makes", { timeout: 90_000 }, async () => {
  // `paper` is declared at the end of the file; that works because the test body runs after the
  // whole module has been evaluated.
  const data = (await sharp({ create: paper }).jpeg().toBuffer()).toString("base64");
  const inbox = { tab: 1, title: "Inbox", url: "https://mail.example/" };
  // Any method but `status` gets the same tab and picture, so the screenshot shows the inbox
  // whatever is asked of it.
  const browser = {
    call: async (method: string) =>
      method === "status"
        ? { connected: true, extensionVersion: "1.0.0" }
        : { ...inbox, data, width: 640, height: 400 },
  };
  const at = await stand({ platform: { browser } });
  // One of the two is completed, which is where the "1 of 2" in the progress panel comes from.
  const todos = [
    { content: "Read the mail", status: "completed" },
    { content: "Answer it", status: "pending" },
  ];
  const question = { question: "Which day?", header: "Day", multiSelect: false, options };
  // Each inner list is one reply of the model. The first calls three tools, the second waits for
  // the person, and the third ends the task.
  const turns: readonly Step[][] = [
    [
      { call: "TodoWrite", args: { todos } },
      { call: "Write", args: { file_path: "mail/answer.md", content: "Dear Charles" } },
      { call: "Browser", args: { action: "screenshot", tab: 1 } },
    ],
    [{ call: "AskUser", args: { questions: [question] } }],
    [{ text: "Sent." }],
  ];
  // Indexes start at 0 and uses at 1, so the reply at index 1, the question, goes to the second
  // chat request.
  at.models.rules.replace([
    ...quietSideRequests,
    ...turns.map((reply, index) => ({ match: { kind: "chat", use: index + 1 } as const, reply })),
  ]);
  const window = openWindow(at.backend, {
    token: at.signIn(),
    client: { clientKind: "desktop" },
  });
  const { id: workspaceId } = await window.call("workspaces.addLocal", { path: trialFolder() });
  // With permissions bypassed, writing the file and taking the screenshot wait for nobody, and the
  // question is the one thing to answer.
  const { id } = await window.call("sessions.create", {
    mode: "chat",
    model: "local/gpt-oss-120b",
    workspaceId,
    permissionMode: "bypassPermissions",
  });
  const page = await open({ at, route: `/chat/${id}` });
  await page.getByRole("textbox", { name: "Message" }).fill("Answer my mail");
  await page.getByRole("button", { name: "Send" }).click();

  const progress = page.getByRole("complementary", { name: "Task progress" });
  const seen = progress.getByRole("region", { name: "Live view" });
  await seen.getByRole("heading", { name: "Inbox" }).waitFor();
  await seen.getByRole("img", { name: "Inbox, as computer use last saw it" }).waitFor();
  await progress.getByText("1 of 2").waitFor();
  // The live view also opens as a page of its own, and it must notice the end of the task without
  // being reloaded.
  const live = await open({ at, route: `/live/${id}?solo=1` });
  await live.getByRole("img", { name: "Inbox, as computer use last saw it" }).waitFor();
  await expect.poll(() => live.title()).toBe("Inbox — Velmora");

  await page.getByText("Monday").click();
  await page.getByRole("button", { name: "Submit" }).click();
  await live.getByText("Finished").waitFor();
  await seen.waitFor({ state: "detached" });
  const made = page.getByRole("region", { name: "Files from this task" });
  await made.getByRole("button", { name: /answer\.md/ }).click();
  const preview = page.getByRole("complementary", { name: "File preview" });
  await preview.getByRole("button", { name: "Copy contents" }).waitFor();
  await preview.getByRole("button", { name: "Close preview" }).click();
  await progress.waitFor();

  // Older servers keep tasks apart from chats.
  await page.routeWebSocket(/.*/, (socket) => {
    const server = socket.connectToServer();
    server.onMessage((text) => socket.send(`${text}`.replace('"unifiedChat":true,', "")));
  });
  await page.goto(`${at.origin}/#/work/${id}`);
  // Going to an address that differs in its hash alone keeps the document and its socket. The
  // reload opens a new socket, which is the one the route above can change.
  await page.reload();
  await progress.getByText("1 of 2").waitFor();
  expect(await page.getByRole("button", { name: /^Permission mode/ }).count()).toBe(0);
  await page.getByRole("textbox", { name: "Message" }).fill("/clear ");
  await page.keyboard.press("Enter");
  // Clearing leaves the task but keeps its workspace, as the query shows.
  await page.waitForURL(`**/#/work?workspace=${workspaceId}`);
  window.close();
});

const paper = { width: 640, height: 400, channels: 3, background: "#e0e8e4" } as const;
const options = [
  { label: "Monday", description: "The first day" },
  { label: "Friday", description: "The last one" },
];
