/*
 * Checks how latestLiveFrame turns a turn's messages into a picture, a title and a current action.
 * The texts it parses come from the real computer tools, run on a scripted computer, and from
 * pageText, so a change of wording that the parser can't follow fails here.
 */
import { pageText } from "@velmora/core/tools/browser/page-text";
import { createComputerTools } from "@velmora/core/tools/computer/computer-tools";
import { image, ScriptedComputer } from "@velmora/core/tools/computer/scripted-computer";
import { trialCall } from "@velmora/core/tools/trial-call";
import type { Message, Part, ToolResultPart } from "@velmora/protocol/messages";
import { windowOfApp } from "@velmora/protocol/tool-texts";
import { expect, test } from "vitest";
import { call, text, trialMessage } from "../../conversation/trial-messages.ts";
import { latestLiveFrame } from "./live-frame.ts";

/**
 * Begins the turn in the message lists below, as latestLiveFrame looks at nothing before the last
 * user message.
 */
const asked = trialMessage({ id: "u", role: "user", parts: [text("Write to Ada")] });
const reply = (...parts: Part[]) => trialMessage({ id: "a", parts });
const result = (callId: string, content: ToolResultPart["content"], isError = false): Message =>
  trialMessage({
    id: callId,
    role: "tool",
    parts: [{ type: "tool_result", callId, content, isError }],
  });
const picture = (blob: string) => ({ type: "image", mime: "image/png", blob }) as const;

test("a view is named after the window that the tools say they show", async () => {
  const titleOf = async (display: string) => {
    const computer = new ScriptedComputer({
      apps: { Mail: { tier: "full" } },
      mode: "full",
      methods: { screenshot: () => ({ ...image("x"), display }) },
    });
    // The tool's own output becomes the result of call 1, so the display's name passes through the
    // real wording before it is parsed.
    const shot = await trialCall(createComputerTools(computer.deps), "Screenshot", {});
    return latestLiveFrame([asked, reply(call("1", "Screenshot")), result("1", [...shot.content])])
      ?.title;
  };
  expect(await titleOf(windowOfApp("Mail"))).toBe("Mail");
  // The window's own title has an apostrophe and a comma in it, and still the app's name alone
  // comes out.
  expect(await titleOf(windowOfApp("Mail", "Re: Ada’s window, again"))).toBe("Mail");
  // A whole display names no app, so the title speaks of the person's screen.
  expect(await titleOf("Built-in display")).toBe("Your screen");

  const page = pageText({ tab: 3, title: "Inbox · Mail", url: "https://mail.example/" });
  const seen = result("1", [{ type: "text", text: page }, picture("p")]);
  expect(latestLiveFrame([asked, reply(call("1", "Browser")), seen])).toEqual({
    blob: "p",
    title: "Inbox · Mail",
    doing: null,
  });
});

test("the newest picture of the turn stays, with what the agent does now", () => {
  // The blank summary is skipped and the other one trimmed.
  const actions = [{ summary: "" }, { summary: " Clicked Send " }];
  const messages = [
    asked,
    reply(call("1", "Screenshot"), call("2", "ComputerAction"), call("3", "Read")),
    result("1", [picture("first")]),
    result("2", [picture("failed")], true),
    reply(call("4", "ComputerAction", { actions }), call("5", "Read")),
  ];
  // Call 2 failed, so its picture doesn't replace the first. Calls 3, 4 and 5 have no result yet,
  // and as Read isn't a computer tool, call 4 gives the action. No result carries text, hence no
  // title.
  expect(latestLiveFrame(messages)).toEqual({ blob: "first", title: null, doing: "Clicked Send" });

  const note = { type: "context", text: "It’s noon." } as const;
  const noted = trialMessage({ id: "n", role: "user", kind: "context", parts: [note] });
  // A context message has the user role too, but it doesn't begin a new turn.
  expect(latestLiveFrame([...messages, noted])).not.toBeNull();
  // An ordinary user message does, and its turn has no picture yet.
  expect(latestLiveFrame([...messages, { ...asked, id: "u2" }])).toBeNull();
});
