/*
 * Checks the parts of toolServices where the person, the surface or the folder changes the
 * outcome: connectors, lent tools, remembered rules and references in settings. Connectors and
 * lent tools are replaced by stubs whose tool names spell out the arguments they got, so comparing
 * names shows whose tools were asked for and what was switched off.
 */
import { expect, test } from "vitest";
import type { CoopParticipant } from "../../agent/ports.ts";
import { type AgentTool, textOutput } from "../../tools/agent-tool.ts";
import { toolServices } from "./tool-services.ts";
import { trialSessions } from "./trial-sessions.ts";

const tool = (name: string): AgentTool => ({
  name,
  description: "",
  inputSchema: {},
  readOnly: true,
  run: async () => textOutput(""),
});

test("a turn’s connectors are the system’s, and on a server those of whoever acts", async () => {
  const connectorsOn = async (surface: "desktop" | "web") => {
    const { services, session, userId } = await trialSessions({ surface });
    // Object.assign changes the service itself and returns it, so its other members stay as they
    // were.
    const connectors = Object.assign(services.connectors, {
      tools: async (off: readonly string[]) => [tool(`shared without ${off}`)],
    });
    const personalConnectors = Object.assign(services.personalConnectors, {
      tools: async (owner: string, off: readonly string[]) => [
        tool(`${owner === userId ? "ada" : owner}’s without ${off}`),
      ],
    });
    const { mcpTools } = toolServices({ ...services, connectors, personalConnectors });
    const main = await session({ overrides: { connectorsOff: ["mail"] } });
    // Mail is switched off in the parent alone, yet the child is asked: its tools must follow the
    // parent's choice.
    const child = await session({ parentSessionId: main.id });
    const names = async (options?: Parameters<typeof mcpTools>[1]) =>
      (await mcpTools(child, options)).map(({ name }) => name);
    return [
      await names(),
      await names({ owner: "bob" }),
      await names({ owner: null }),
      await names({ owner: null, peer: true }),
    ];
  };
  const shared = "shared without mail";
  expect(await connectorsOn("desktop")).toEqual([[shared], [shared], [shared], [shared]]);
  // Without options the session's own person acts, an owner takes their place, and null leaves the
  // shared connectors alone. A peer gets none at all here, though on the desktop it gets the
  // shared ones.
  expect(await connectorsOn("web")).toEqual([
    [shared, "ada’s without mail"],
    [shared, "bob’s without mail"],
    [shared],
    [],
  ]);
});

test("only guests from other computers lend tools, by their key", async () => {
  const { services } = await trialSessions();
  // For peer:bobs-key the stub gets bobs-key. An account's id holds no key, so account:bob yields
  // an empty list.
  const lentByKey = async (keyId: string) => [tool(keyId)];
  const { lentTools } = toolServices({ ...services, lentTools: lentByKey });
  const lentBy = async (id: string) => {
    const participant: CoopParticipant = {
      id,
      kind: "peer",
      userId: null,
      peerKey: null,
      role: "editor",
      models: "own",
      model: null,
      trusted: false,
      name: "Bob",
    };
    return (await lentTools(participant)).map(({ name }) => name);
  };
  expect(await lentBy("peer:bobs-key")).toEqual(["bobs-key"]);
  expect(await lentBy("account:bob")).toEqual([]);
});

test("a rule is remembered once, and a folder that can’t keep one stops nothing", async () => {
  const { services, session, userId, heard, errors } = await trialSessions();
  const { rememberRule, rememberProjectRule } = toolServices(services);
  rememberRule(userId, "Bash(npm test *)");
  // Repeated on purpose: the second call must neither add a duplicate nor send another event.
  rememberRule(userId, "Bash(npm test *)");
  expect(services.prefs.get(userId).permissions.allow).toEqual(["Bash(npm test *)"]);
  expect(heard()).toEqual(["prefs.changed"]);
  // A session without a folder has nowhere to keep the rule, which is no error.
  await rememberProjectRule(await session(), "Read");
  expect(errors).toEqual([]);
  // Here there is a workspace id but saving fails; the failure is logged and the promise still
  // resolves.
  await rememberProjectRule(await session({ workspaceId: "gone" }), "Read");
  expect(errors).toEqual([expect.stringMatching(/^saving a project permission rule failed: /)]);
});

test("settings refer to secrets and to the backend’s environment", async () => {
  const { services } = await trialSessions({ env: { SEARCH_HOST: "search.local" } });
  await services.secrets.set({ id: "search", label: "Search", kind: "token", value: "s3cret" });
  // One text mixes both kinds of reference: the host comes from the platform's environment, the
  // token from the stored secret with the id search.
  const { resolveRefs } = toolServices(services);
  // biome-ignore lint/suspicious/noTemplateCurlyInString: these are the settings' own references
  expect(await resolveRefs("${SEARCH_HOST}/${secret:search}")).toBe("search.local/s3cret");
});
