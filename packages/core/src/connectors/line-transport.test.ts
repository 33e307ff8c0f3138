/*
 * Tries `LineTransport` in two settings. First it stands alone on a scripted channel, where what
 * it passes on can be compared in order. Then it carries a manager's connection to a real program,
 * to see which protocol is tried first and what is remembered for the next start.
 */
import { expect, test, vi } from "vitest";
import { callTool } from "../tools/trial-call.ts";
import { ScriptedChannel } from "../workspaces/devices/scripted-channel.ts";
import { processChannel } from "../workspaces/line-channel.ts";
import { LineTransport } from "./line-transport.ts";
import { programConnector, trialConnectors } from "./trial-connectors.ts";

test("lines that are no messages are reported, and the connection goes on", async () => {
  const channel = new ScriptedChannel();
  const transport = new LineTransport(channel);
  const heard: unknown[] = [];
  transport.onmessage = (message) => heard.push(message);
  transport.onerror = () => heard.push("error");
  transport.onclose = () => heard.push("end");
  const message = { jsonrpc: "2.0" as const, id: 1, method: "ping" };
  // Said before `start` attaches the listener, yet both lines have to arrive.
  channel.say(message, "Hello!");
  await transport.start();
  await transport.send(message);
  expect(channel.sent).toEqual([JSON.stringify(message)]);
  channel.end();
  // The channel has ended already, and closing as well must not report a second end.
  await transport.close();
  expect(heard).toEqual([message, "error", "end"]);
  await expect(transport.send(message)).rejects.toThrow("The connection closed.");
});

test.each([
  ["modern", undefined, ["server/discover"], "server/discover"],
  ["legacy", "old", ["server/discover"], "initialize"],
  ["legacy", "ends", ["server/discover", "initialize"], "initialize"],
] as const)(
  "a %s program behind a channel (%s) is spoken to as it wants",
  async (era, kind, first, later) => {
    const { command = "", args } = programConnector({}, ...(kind ? [kind] : []));
    /** How each start of the program began. */
    const begun: string[] = [];
    const { manager } = trialConnectors(
      { far: programConnector() },
      {
        ...(kind === "old" && { probeTimeoutMs: 1000 }),
        reach: async ({ log }) => {
          const transport = new LineTransport(processChannel(command, args, { onLog: log }));
          const send = vi.spyOn(transport, "send");
          // Replaces the first `send` of each transport alone. The call inside goes through the
          // spy again and by then reaches the real method.
          send.mockImplementationOnce((message) => {
            begun.push("method" in message ? message.method : "");
            return transport.send(message);
          });
          return { transport };
        },
      },
    );
    expect(await manager.test("far")).toMatchObject({ state: "ready", protocolEra: era });
    // The program that `ends` on the newer request is started a second time and greeted in the
    // older way; the `old` one stays alive and needs one start.
    expect(begun).toEqual(first);
    const tools = await manager.tools([]);
    const said = await callTool(tools, "mcp__far__say", { text: "Hi." });
    expect(said).toEqual({ content: [{ type: "text", text: "Hi." }] });
    await manager.test("far");
    // A new start of a legacy program begins with `initialize` at once, since the manager
    // remembers what the last attempt found.
    expect(begun).toEqual([...first, later]);
  },
);
